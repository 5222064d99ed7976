// Functions, shadings, soft masks, groups, and the XObjects that need no image file.
#include "bse/stream/memory_stream.h"
#include "edit/creator/creator.h"
#include "pdf/color/color_array.h"
#include "pdf/object/make.h"
#include "pdf/object/optional_entries.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// Writes a lower and an upper bound for each of `count` values. Without bounds, two values give 0
// 1 0 1.
CObjectPtr MakeIntervals(unsigned count, const double* bounds) {
  CObjectPtr array = MakeArray();
  for (size_t i = 0; i < 2 * size_t(count); ++i) array->Add(MakeReal(bounds ? bounds[i] : i % 2));
  return array;
}

}  // namespace

// The data is taken now: the caller's stream need not last until the object is written.
CObjectPtr CCreator::CreateStream(CEntries entries, BSE::IStream* data) {
  // Rewinding makes the whole stream count, wherever the caller left its position.
  if (!BSE::IsValidStream(data) || !data->Rewind()) return nullptr;
  const CObjectPtr object = AddEntries(CreateObject(), entries);
  return StoreDeflated(object, *data) ? object : nullptr;
}

// `size` holds the number of samples along each input. Two inputs of sizes 2 and 3 with 4 outputs
// need 2 * 3 * 4 = 24 samples, which is 24 bytes at 8 bits. The first input varies fastest.
CObjectPtr CCreator::CreateSampledFunction(unsigned inputs, unsigned outputs, const double* domain, const double* range,
                                           const unsigned* size, unsigned bitsPerSample, BSE::IStream* samples) {
  const CObjectPtr sizes = MakeArray();
  for (unsigned i = 0; i < inputs; ++i) sizes->Add(MakeInteger(size[i]));
  CObjectPtr function = CreateStream({{"Type", MakeName("Function")},
                                      {"FunctionType", MakeInteger(0)},
                                      {"Domain", MakeIntervals(inputs, domain)},
                                      {"Range", MakeIntervals(outputs, range)},
                                      {"Size", sizes},
                                      {"BitsPerSample", MakeInteger(bitsPerSample)}},
                                     samples);
  function->Flush(true);  // if it fails the function stays in memory, and saving tells
  return function;
}

// The code is a PostScript calculator function, braces included. PDF clips inputs to the domain
// and results to the range, so results beyond 0 to 1, such as Lab components, need a range of
// their own.
CObjectPtr CCreator::CreatePostScriptFunction(unsigned inputs, unsigned outputs, const double* domain,
                                              const double* range, BSE::IStream* code) {
  CObjectPtr function = CreateStream({{"Type", MakeName("Function")},
                                      {"FunctionType", MakeInteger(4)},
                                      {"Domain", MakeIntervals(inputs, domain)},
                                      {"Range", MakeIntervals(outputs, range)}},
                                     code);
  function->Flush(true);
  return function;
}

// The mask comes from the opacity of the group or from the brightness of its colours. For the
// latter the group should have a colour space, as CreateTransparencyGroup writes with CS.
CObjectPtr CCreator::CreateSoftMask(bool alpha, const CObjectPtr& group) {
  return MakeDictionary({{"Type", MakeName("Mask")}, {"S", MakeName(alpha ? "Alpha" : "Luminosity")}, {"G", group}});
}

CObjectPtr CCreator::CreateFunctionShading(const BSE::CRect& box, CColorSpace* space, const DOC::CColor& background,
                                           const CObjectPtr& function) {
  // Type 1 computes a colour from x and y. As neither Domain nor Matrix is written, the function
  // covers the unit square; the box just clips and does not stretch it.
  return MakeDictionary({{"Type", MakeName("Shading")},
                         {"ShadingType", MakeInteger(1)},
                         {"ColorSpace", GetDefinition(space)},
                         {"Background", Entry::Color(background)},
                         {"BBox", CreateRectArray(box)},
                         {"Function", function}});
}

CObjectPtr CCreator::CreateTransparencyGroup(CColorSpace* space, bool isolated, bool knockout) {
  // With a null space there is no CS, and the group takes its colour space from what it is painted
  // on.
  return MakeDictionary({{"Type", MakeName("Group")},
                         {"S", MakeName("Transparency")},
                         {"CS", GetDefinition(space)},
                         {"I", MakeBoolean(isolated)},
                         {"K", MakeBoolean(knockout)}});
}

CObjectPtr CCreator::CreateAlternateImage(bool defaultForPrinting, const CObjectPtr& image,
                                          const CObjectPtr& optionalContent) {
  // Meant for the Alternates array of a base image, where at most one alternate may be the default
  // for printing.
  return MakeDictionary(
      {{"Image", image}, {"DefaultForPrinting", Entry::Flag(defaultForPrinting)}, {"OC", optionalContent}});
}

CObjectPtr CCreator::CreateOPI(const char* fileName, unsigned width, unsigned height, const double (&position)[8]) {
  // The outer key is the OPI version, and the result belongs under OPI in an image or form. The
  // crop covers the whole picture: 600 by 400 gives 0 0 600 400. The position is four corner
  // points, as x and y in turn.
  return MakeDictionary({{"1.3", MakeDictionary({{"Type", MakeName("OPI")},
                                                 {"Version", MakeReal(1.3)},
                                                 {"F", MakeTextString(fileName)},
                                                 {"Size", MakeIntegerArray({width, height})},
                                                 {"CropRect", MakeIntegerArray({0, 0, width, height})},
                                                 {"Position", MakeRealArray(position)}})}});
}

CObjectPtr CCreator::CreateReferenceXObject(const BSE::CRect& box, const CObjectPtr& fileSpecification, int page) {
  return AddEntries(CreateFormXObject(box),
                    {{"Ref", MakeDictionary({{"F", fileSpecification}, {"Page", MakeInteger(page)}})}});
}

CObjectPtr CCreator::CreatePostScriptXObject(const BSE::CRect& box, BSE::IStream* code, const CObjectPtr& level1,
                                             bool asForm) {
  // PDF knows two spellings: an XObject of subtype PS, or a form whose Subtype2 is PS. `level1` is
  // the stream to use on PostScript Level 1 devices and may be null.
  return CreateStream({{"Type", MakeName("XObject")},
                       {"Subtype", MakeName(asForm ? "Form" : "PS")},
                       {"Subtype2", asForm ? MakeName("PS") : nullptr},
                       {"FormType", MakeInteger(1)},
                       {"BBox", CreateRectArray(box)},
                       {"Level1", level1}},
                      code);
}

CObjectPtr CCreator::CreateExternalFormXObject(const BSE::CRect& box, const CObjectPtr& fileSpecification,
                                               const char* filter, const CObjectPtr& decodeParameters) {
  // With F, the stream's data lie in the external file, so the filter and its parameters go into
  // FFilter and FDecodeParms; Filter and DecodeParms would describe data inside this file.
  return AddEntries(
      CreateFormXObject(box),
      {{"F", fileSpecification}, {"FFilter", filter ? MakeName(filter) : nullptr}, {"FDecodeParms", decodeParameters}});
}

}  // namespace PDF
