#include "pdf/catalog/action.h"

#include "bse/stream/memory_stream.h"
#include "pdf/catalog/pdf_doc_decode_reader.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

constexpr char ActionNames[size_t(EAction::Count)][11] = {
    "GoTo",  "GoToR", "GoToE", "Launch",     "Thread",    "URI",        "Sound",
    "Movie", "Hide",  "Named", "SubmitForm", "ResetForm", "ImportData", "JavaScript"};

template <size_t Kind = 0>
std::unique_ptr<CAction> CreateHandleFrom(const CObjectPtr& action) {
  if constexpr (Kind == std::size(ActionNames))
    return nullptr;
  else if (EqualsName(action["S"], ActionNames[Kind]))
    return std::make_unique<CActionOfKind<EAction(Kind)>>(action);
  else
    return CreateHandleFrom<Kind + 1>(action);
}

CStreamPtr OpenScript(const CObjectPtr& script) {
  if (script->IsStream()) return script->OnGetDecodedStream();
  if (!script->IsString()) return nullptr;
  return new BSE::CMemoryStream(script->GetStringValue().GetData(), script->GetLength());
}

bool BeginsWithUtf16Mark(BSE::IStream& source) {
  unsigned char mark[2] = {};
  source.Rewind();
  source.ReadBlock(mark, sizeof mark);
  source.Rewind();
  return (mark[0] == 0xFE && mark[1] == 0xFF) || (mark[0] == 0xFF && mark[1] == 0xFE);
}

// The quoted argument of app.launchURL, or nothing.
CTextString FindLaunchedAddress(const BSE::WChar* firstLine) {
  constexpr std::u16string_view Call = u"app.launchURL(";
  const std::u16string_view line = firstLine;
  const size_t call = line.find(Call), quote = call + Call.size();
  if (call == line.npos || quote == line.size()) return {};
  const size_t end = line.find(line[quote], quote + 1);
  return end == line.npos ? CTextString() : CTextString(BSE::CWString(firstLine + quote + 1, end - quote - 1));
}

CGoToEAction CreateGoToChild(CEntries target) {
  const CObjectPtr firstPage = MakeArray({MakeInteger(0), MakeName("XYZ")});
  firstPage->SetSize(5);  // position and zoom stay as they are
  return MakeDictionary(
      {{"S", MakeName("GoToE")}, {"D", firstPage}, {"T", AddEntries(MakeDictionary({{"R", MakeName("C")}}), target)}});
}

}  // namespace

bool CAction::GetNewWindow(bool& newWindow) const {
  const CObjectPtr value = Get("NewWindow");
  if (value->IsBoolean()) newWindow = value->GetBooleanValue();
  return value->IsBoolean();
}

void CAction::SetNewWindow(bool newWindow) {
  if (*this) (*this)->AddEntry("NewWindow", MakeBoolean(newWindow));
}

void CAction::RemoveNewWindow() {
  if (*this) (*this)->DeleteEntry("NewWindow");
}

std::unique_ptr<CAction> CreateActionHandle(const CObjectPtr& action) { return CreateHandleFrom(action); }

BSE::CObjectPtr<BSE::CTextInputStream> GetJavaScriptReader(const CObjectPtr& action) {
  const CStreamPtr source = OpenScript(action["JS"]);
  if (!source) return nullptr;
  if (BeginsWithUtf16Mark(*source)) return new BSE::CTextInputStream(source);
  const auto characters = BSE::MakeObject<CPdfDocDecodeReader>(source.Get(), nullptr);
  const auto utf8 = BSE::MakeObject<BSE::CUtf8EncodeReader>(characters.Get(), nullptr);
  return new BSE::CTextInputStream(utf8, BSE::Utf8Text);
}

CTextString GetActionURI(const CAction& action) {
  if (action["URI"]->IsString()) return action["URI"]->GetStringValue();
  const auto script = EqualsName(action["S"], "JavaScript") ? GetJavaScriptReader(action) : nullptr;
  const BSE::WChar* line = script && script->IsValid() ? script->ReadLine() : nullptr;
  return line ? FindLaunchedAddress(line) : CTextString();
}

CGoToAction CreateGoToAction(const CObjectPtr& destination) {
  return MakeDictionary({{"S", MakeName("GoTo")}, {"D", destination}});
}

CGoToEAction CreateGoToEAction(int pageIndex, int annotationIndex) {
  return CreateGoToChild({{"P", MakeInteger(pageIndex)}, {"A", MakeInteger(annotationIndex)}});
}

CGoToEAction CreateGoToEAction(const BSE::WChar* name) { return CreateGoToChild({{"N", MakeTextString(name)}}); }

CURIAction CreateURIAction(const BSE::WChar* address) {
  return MakeDictionary({{"S", MakeName("URI")}, {"URI", MakeTextString(address)}});
}

}  // namespace PDF
