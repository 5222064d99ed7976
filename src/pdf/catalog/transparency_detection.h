// Whether resources may use transparency, found without reading any content: all that they offer counts, used or not.
// CPage::UsesTransparency asks this of a whole page.
#pragma once

#include <unordered_set>

#include "pdf/object/object.h"

namespace PDF {

// Whether a graphics state parameter dictionary sets a blend mode that looks at what lies under the paint.
bool SetsBlendMode(const CObjectPtr& state);

// The numbers of the objects that are known to be opaque, so that what is shared is looked at once.
using CTransparencyMemo = std::unordered_set<int>;

// Forms within forms are followed to any depth.
bool ResourcesUseTransparency(CTransparencyMemo& memo, const CObjectPtr& resources);
bool FormUsesTransparency(CTransparencyMemo& memo, const CObjectPtr& form);
// A mask that has only fully opaque and fully clear samples does not count.
bool ImageHasSoftMask(CTransparencyMemo& memo, const CObjectPtr& image);

}  // namespace PDF
