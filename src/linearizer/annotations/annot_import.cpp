// Turns the annotations of an input into data from which they can be written anew.
#include <algorithm>

#include "linearizer/annotations/annot_iterator.h"
#include "linearizer/annotations/attachment.h"
#include "linearizer/pages/pdf_input.h"

namespace {

using PDAnnotDataPtr = std::unique_ptr<PDAnnotData>;

struct SPDDash {
  uint32_t on = 0, off = 0;  // a digit each
  bool isGiven = false;
};

uint32_t MakeBorderStyle(int32_t width, const PDColor& color, const SPDDash& dash) {
  if (width == 0) return UINT32_MAX;
  const uint32_t base = static_cast<uint32_t>(width) << 24;
  const auto [red, green, blue] = color;
  auto isPure = [](float full, float second, float third) { return full > 0.9f && std::max(second, third) < 0.1f; };
  if (std::max({red, green, blue}) < 0.01f) return base;
  if (isPure(red, green, blue)) return base + (dash.isGiven ? Border::DashedRed : Border::SolidRed);
  if (isPure(green, red, blue)) return base + (dash.isGiven ? Border::DashedGreen : Border::SolidGreen);
  if (isPure(blue, red, green)) return base + (dash.isGiven ? Border::DashedBlue : Border::SolidBlue);
  auto digit = [](float component) { return static_cast<uint32_t>(9 * component + 0.5f); };
  return base + 100000 + 10000 * dash.off + 1000 * dash.on + 100 * digit(blue) + 10 * digit(green) + digit(red);
}

class PDAnnotReader {
public:
  PDAnnotReader(const PDObj& annotation, PDFile& file) : m_object(annotation), m_file(file) {
    const PDObjRef rect = Get(m_value, "/Rect");
    if (rect->GetCount() < 4) PDTrace::Printf("illegal annotation rectangle\n");
    m_rect = ReadRect(*rect, &file);
    ReadBorder();
  }

  // Null when it yields nothing.
  PDAnnotDataPtr Read() {
    const PDObjRef subtype = Get(m_value, "/Subtype");
    if (subtype->IsNone()) return Refuse("/Subtype key not found\n");
    if (subtype->Is("/Text")) return std::make_unique<PDTextData>(m_rect, GetWideText("/T"), GetWideText("/Contents"));
    if (subtype->Is("/Link")) return ReadLink();
    if (subtype->Is("/Widget")) return ReadWidget();
    if (subtype->Is("/FileAttachment")) return ReadAttachment();
    auto other = std::make_unique<PDAnnotData>(PDAnnotData::Other, m_rect);
    other->subtype = subtype->GetText();
    return other;
  }

private:
  PDObjRef Get(const PDValue& dictionary, std::string_view key) { return {&m_file, dictionary[key]}; }
  PDString GetWideText(std::string_view key) { return ReadDecodedText(&m_file, m_value[key], true); }

  static PDAnnotDataPtr Refuse(std::string_view trace) {
    PDTrace::Printf(trace);
    return nullptr;
  }

  void ReadBorder() {
    const PDObjRef border = Get(m_value, "/Border");
    if (!border->IsNone() && border->GetCount() < 3) PDTrace::Printf("illegal annotation border\n");
    const PDValue* element = border->FirstElement();
    for (int32_t* field : {&m_border.horizontalRadius, &m_border.verticalRadius, &m_border.width}) {
      if (!element) break;
      *field = static_cast<int32_t>(std::clamp<int64_t>(element->GetInteger(), INT32_MIN, INT32_MAX));
      element = element->Next();
    }
    auto length = [&](int i) {
      const PDValue* given = element->GetElement(i);
      return given ? static_cast<uint32_t>(std::clamp<int64_t>(given->GetInteger(), 0, 9)) : 1;
    };
    const SPDDash dash = element ? SPDDash{length(0), length(1), true} : SPDDash();
    m_border.style = MakeBorderStyle(m_border.width, PDColor::Read(m_value["/C"], &m_file), dash);
  }

  PDAnnotDataPtr ReadWidget() {
    const bool inherits = !m_value.Lookup("/T") && !m_value.Lookup("/V");
    const PDObjRef holder(&m_file, inherits ? m_value[PDSlot::Parent] : m_value);
    return std::make_unique<PDWidgetData>(m_rect, PDFInput::GetFullFieldName(m_object, m_file),
                                          ReadDecodedText(&m_file, (*holder)["/V"]));
  }

  PDAnnotDataPtr ReadAttachment() {
    auto data = std::make_unique<PDFileAttachmentData>(m_rect);
    data->fileName = ReadFileName(m_value["/FS"]);
    data->title = GetWideText("/T");
    data->subject = GetWideText("/Subj");
    data->iconName = Get(m_value, "/Name")->GetText();
    data->color = PDColor::Read(m_value["/C"], &m_file).Pack(255.4f, 0);
    if (const PDObjRef opacity = Get(m_value, "/CA"); !opacity->IsNone())
      data->opacity = static_cast<int32_t>(std::clamp(opacity->GetReal(), 0.f, 1.f) * 100.1f);
    data->fileSpec = m_value["/FS"].IsReference() ? m_value["/FS"].GetReference() : m_object.GetNumber();
    return data;
  }

  PDString ReadFileName(const PDValue& entry) {
    const PDObjRef specification(&m_file, entry);
    return ReadDecodedText(&m_file, specification->IsDictionary() ? (*specification)["/F"] : *specification);
  }

  PDAnnotDataPtr MakeUnresolvedLink(PDString name) {
    auto link = std::make_unique<PDLinkData>(m_rect, m_border, 0, false);
    link->name = std::move(name);
    return link;
  }

  PDAnnotDataPtr ReadLink() {
    const PDValue* target = m_value.At(PDSlot::Dest);
    if (!target) return m_value.Lookup("/A") ? ReadActionLink(*Get(m_value, "/A")) : MakeUnresolvedLink("unknown");
    if (target->IsArray()) return ReadExplicitLink(*target);
    if (!target->IsString()) return Refuse("cannot parse /Dest annotation\n");
    PDDest dest;
    if (!PDFInput::ReadDest(dest, target, m_file, true, false)) return MakeUnresolvedLink(target->GetText());
    return std::make_unique<PDLinkData>(m_rect, m_border, dest.page, true);
  }

  PDAnnotDataPtr ReadExplicitLink(const PDValue& target) {
    auto element = [&](int i) -> const PDValue& { return PDValue::OrNone(target.GetElement(i)); };
    auto link = std::make_unique<PDLinkData>(m_rect, m_border, PDFInput::GetDestPage(element(0), m_file), true);
    const PDValue& fit = element(1);
    bool isParsed = fit.Is("/XYZ") || fit.Is("/Fit");
    if (fit.Is("/FitR")) {
      link->fitRect = {element(2).GetReal(), element(3).GetReal(), element(4).GetReal(), element(5).GetReal()};
      isParsed = target.GetCount() >= 6;
    } else if (fit.Is("/FitH") && element(2).IsInteger()) {
      link->fitRect.y0 = element(2).GetReal();
      isParsed = true;
    }
    if (!isParsed) PDTrace::Printf("could not parse annotation's link destination\n");
    return link;
  }

  PDAnnotDataPtr ReadActionLink(const PDValue& action) {
    const PDValue& kind = action["/S"];
    if (kind.IsNone()) return Refuse("no /S key found in action annotation\n");
    const PDString file = ReadFileName(action["/F"]);
    if (kind.Is("/Launch")) return std::make_unique<PDLaunchData>(m_rect, m_border, file);
    if (kind.Is("/GoTo") || kind.Is("/GoToR")) return ReadGoTo(*Get(action, "/D"), file, kind.Is("/GoToR"));
    if (!kind.Is("/URI")) return MakeUnresolvedLink("unknown");
    return std::make_unique<PDWeblinkData>(m_rect, m_border, ReadDecodedText(&m_file, action["/URI"]));
  }

  PDAnnotDataPtr ReadGoTo(const PDValue& target, const PDString& file, bool isRemote) {
    const bool isName = target.GetText().starts_with('/');
    const PDString name = ReadDecodedText(&m_file, target, true);
    if (target.IsString() || (isRemote && (isName || target.IsNone()))) {
      const std::shared_ptr<PDGoToAction> action =
          isRemote ? std::make_shared<PDGoToRAction>(file, name) : std::make_shared<PDGoToAction>(name);
      return std::make_unique<PDAnnotData>(PDAnnotData::Action, m_rect, m_border, action);
    }
    if (!isName && !target.IsArray()) return Refuse("cannot decode action\n");
    PDFInput* input = PDFInput::From(&m_file);
    const PDValuePtr named = isName && input ? input->LookupNamedDest(name) : nullptr;
    PDDest dest;
    if (PDFInput::ReadDest(dest, isName ? named.get() : &target, m_file, true, isRemote))
      return std::make_unique<PDGoToData>(m_rect, m_border, file, dest.page, dest);
    return isName ? nullptr : Refuse("no valid destination for action GoTo(R).");
  }

  const PDObj& m_object;
  const PDValue& m_value = m_object.Value();
  PDFile& m_file;
  PDRect m_rect;
  Border m_border;
};

}  // namespace

std::unique_ptr<PDAnnotData> PDAnnotIterator::NextAnnotData() {
  while (Next())
    if (PDAnnotDataPtr data = PDAnnotReader(*m_annotation.GetObject(), m_file).Read()) return data;
  return nullptr;
}
