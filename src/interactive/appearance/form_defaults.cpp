/*
 * Fills the gaps in a form's defaults so that fields without an appearance of their own can still
 * be drawn.
 */
#include "interactive/appearance/form_defaults.h"

#include "font/pdf/font.h"
#include "pdf/document/document.h"
#include "pdf/object/make.h"

namespace PDF {

void ProvideFormDefaults(CDocument& document, const CObjectPtr& form) {
  const bool hasAppearance = form["DA"]->IsString(), hasFont = form["DR"]["Font"]["Helv"];
  if (hasAppearance && hasFont) return;
  // A form that is no object of its own is stored within the catalog, so the catalog must be
  // marked as changed.
  if (!form->IsIndirect()) document.GetCatalog()->SetDirty(true);
  if (!hasAppearance) form->AddEntry("DA", MakeString(UsualDefaultAppearance));
  if (hasFont) return;
  const CObjectPtr fonts = ProvideDictionary(ProvideDictionary(form, "DR"), "Font");
  if (const CFont* font = document.GetDefaultFont()) fonts->AddEntry("Helv", font->GetObject());
}

}  // namespace PDF
