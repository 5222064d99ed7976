// A link: an area that leads to a destination or runs an action, never both. Its appearance is a frame or an underline,
// black unless the file names a colour.
#pragma once

#include "interactive/annotations/annotation.h"
#include "pdf/catalog/destination.h"

namespace PDF {

class CLinkAnnotation final : public CAnnotation {
public:
  CLinkAnnotation() : CAnnotation(Link) {}

  // Where a file has both, the destination goes into a "GoTo" action and takes the place of any other.
  CObjectPtr GetAction() const override;
  void SetAction(const CObjectPtr& action) override;  // one that is not null removes the destination
  CDestination GetRawDestination() const;             // its own or that of a "GoTo" action; it may be a name
  CDestination GetDestination(CDocument& document) const;
  void SetDestination(const CDestination& destination);  // an empty one removes only its own
  // The action that it had on the web.
  CObjectPtr GetURIAction() const { return GetEntry("PA"); }
  void SetURIAction(const CObjectPtr& action) { Change("PA", action); }

  std::vector<double> GetQuadPoints() const override;  // without any, the corners of the rectangle
  bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) override;

private:
  DOC::CColor GetUsualColor() const override { return {0, 0, 0}; }
  bool SaveEntries() override;
};

}  // namespace PDF
