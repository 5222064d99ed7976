// The entries that a document states twice, in Info and in XMP.
#include <algorithm>

#include "meta/pdf/metadata.h"
#include "meta/xmp/error_codes.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

// One row ties an Info key to its XMP property. The arrays hold 12 characters and a terminator,
// which "CreationDate" fills exactly, so a longer name needs larger ones.
struct CMetadata::SEntry {
  struct SName {
    XMP::ENamespace ns;
    char16_t name[13];
  };

  char key[13];
  EInfoKind kind;
  SName property;
  SName formerly[2];  // deprecated properties of the same meaning; an empty name is none
};

// The rows must stay in the order of EEntry, because Entries[which] is indexed with it and
// SetInfoEntry turns a row's position back into an EEntry.
constexpr CMetadata::SEntry CMetadata::Entries[] = {
    {"Title",
     EInfoKind::LanguageAlternative,
     {XMP::DublinCore, u"title"},
     {{XMP::Basic, u"Title"}, {XMP::Pdf, u"Title"}}},
    {"Author", EInfoKind::FirstItem, {XMP::DublinCore, u"creator"}, {{XMP::Basic, u"Author"}, {XMP::Pdf, u"Author"}}},
    {"Subject",
     EInfoKind::LanguageAlternative,
     {XMP::DublinCore, u"description"},
     {{XMP::Basic, u"Description"}, {XMP::Pdf, u"Subject"}}},
    {"Creator", EInfoKind::Text, {XMP::Basic, u"CreatorTool"}, {{XMP::Pdf, u"Creator"}}},
    {"CreationDate", EInfoKind::Date, {XMP::Basic, u"CreateDate"}, {{XMP::Pdf, u"CreationDate"}}},
    {"Keywords", EInfoKind::Text, {XMP::Pdf, u"Keywords"}, {}},
    {"ModDate", EInfoKind::Date, {XMP::Basic, u"ModifyDate"}, {{XMP::Pdf, u"ModDate"}}},
    {"Producer", EInfoKind::Text, {XMP::Pdf, u"Producer"}, {}}};

namespace {

// Empty for anything but a string.
std::u16string GetEntryText(const CObjectPtr& entry) {
  return entry->IsString() ? XML::CTextRef(CTextString(entry->GetStringValue()).GetUnicode()).ToString() : u"";
}

// Null stays null, which SetInInfo takes as an order to delete the entry.
CObjectPtr MakeTextEntry(XML::CTextRef text) {
  const BSE::WChar* units = text;
  return units ? MakeTextString(units) : nullptr;
}

BSE::CString ToInfoKey(XML::CTextRef key) { return BSE::WideToUtf8(key.GetView()); }

// One space does not separate, so "open source" stays a single keyword. The text must not be
// empty, since its first character is read.
bool StartsWithSeparator(std::u16string_view text) {
  return text.starts_with(u"  ") || std::u16string_view(u",;\t\n\r").find(text.front()) != text.npos;
}

// Leaves the closing quote or the separator in the text.
std::u16string_view TakeKeyword(std::u16string_view& text) {
  // Inside quotes separators are plain text: "a, b" in quotes is one keyword.
  if (XML::Take(text, u"\"")) return XML::TakeUntil(text, u"\"");
  size_t length = 0;
  while (length < text.size() && !StartsWithSeparator(text.substr(length))) ++length;
  std::u16string_view keyword = text.substr(0, length);
  text.remove_prefix(length);
  // At most one space can trail here, as two would have ended the keyword earlier. In "a ;b" the
  // scan stops at the semicolon with "a " and this makes it "a".
  if (keyword.ends_with(u' ')) keyword.remove_suffix(1);
  return keyword;
}

// A language alternative becomes an Alt with one default item, and a FirstItem a Seq with one
// item. Dates must not come here, since they would be wrapped in a Seq; callers make literals of
// them instead.
XMP::CNode* CreateTextValue(XMP::CMeta& root, EInfoKind kind, XML::CTextRef text) {
  if (kind == EInfoKind::Text) return root.CreateLiteral(text);
  const bool byLanguage = kind == EInfoKind::LanguageAlternative;
  XMP::CArray* array = root.CreateArray(byLanguage ? XMP::AltKind : XMP::SeqKind);
  array->Append(root.CreateLiteral(text, byLanguage ? XMP::DefaultLanguage : nullptr));
  return array;
}

// The first text serves as the default.
void ProvideDefaultItem(XMP::CAlt& alternatives) {
  const XMP::CNode* first = alternatives.GetFirst();
  if (!first || alternatives.FindByLanguage(XMP::DefaultLanguage)) return;
  XMP::CLiteral* plain = alternatives.FindByLanguage(u"");
  // A leading item without a language is just relabelled. Otherwise the first text is copied to
  // the front: "Report" (en), "Bericht" (de) becomes "Report" (x-default), "Report" (en),
  // "Bericht" (de).
  if (plain && plain == alternatives.GetAt(0))
    plain->SetLanguage(XMP::DefaultLanguage);
  else
    alternatives.InsertAt(0, alternatives.GetMeta()->CreateLiteral(first->GetValue(), XMP::DefaultLanguage));
}

// Some programs write places for texts that they do not have. Those count as absent.
bool SaysSomething(const XMP::CNode* value) {
  // An array counts if one of its items does, so an empty one is absent. A structure counts as
  // soon as it is not empty, even if its fields are blank.
  if (const auto* array = dynamic_cast<const XMP::CArray*>(value))
    return std::ranges::any_of(array->GetItems(), [](const XMP::CNode* item) { return SaysSomething(item); });
  if (const auto* structure = dynamic_cast<const XMP::CStructure*>(value)) return !structure->IsEmpty();
  return !std::ranges::all_of(XMP::GetValue(value).GetView(), XML::IsWhiteSpace);
}

}  // namespace

XML::CTextRef GetInfoText(const XMP::CNode* value, EInfoKind kind) {
  const auto* array = dynamic_cast<const XMP::CArray*>(value);
  if (array && kind == EInfoKind::FirstItem) return XMP::GetValue(array->GetFirst());
  if (array && kind == EInfoKind::LanguageAlternative && array->GetKind() == XMP::AltKind)
    return array->GetValueByLanguage(XMP::DefaultLanguage);
  return XMP::GetValue(value);
}

// For a;"b, c";d the items are a, then b, c as one, then d. After the closing quote is dropped,
// the next semicolon yields an empty item, which is skipped.
void SplitKeywords(XML::CTextRef keywords, XMP::CArray* array) {
  std::u16string_view text = keywords.GetView();
  while (!text.empty()) {
    if (XML::Take(text, u" ")) continue;
    const std::u16string_view item = TakeKeyword(text);
    // Drops the separator or closing quote that TakeKeyword left. Without this the loop would not
    // advance at a leading comma, where the keyword is empty.
    if (!text.empty()) text.remove_prefix(1);
    if (!item.empty()) array->Append(array->GetMeta()->CreateLiteral(std::u16string(item)));
  }
}

void CMetadata::SyncInfo() {
  XMP::CMeta* root = GetRoot();
  if (!m_info || !root) return;
  Invalidate();
  for (const SEntry& entry : Entries) SyncEntry(entry);
  // GetTrapped asks XMP first and Info second; SetTrapped then writes the answer to whichever
  // sides the document's version permits.
  if (bool isTrapped; GetTrapped(isTrapped)) SetTrapped(isTrapped);
  // Read only after the loop, because SyncEntry may just have made this property from Info.
  // Keyword items that already say something are left alone.
  const CTextRef keywords = XMP::GetValue(root->GetProperty(XMP::Pdf, u"Keywords"));
  if (!keywords.IsEmpty() && !SaysSomething(root->GetProperty(XMP::DublinCore, u"subject"))) SetKeywordItems(keywords);
  for (XMP::ENamespace ns : {XMP::Basic, XMP::Pdf, XMP::DublinCore}) root->UseNamespace(ns);
}

// Info is written from XMP also where XMP has just been made from it, so that both have the same form.
void CMetadata::SyncEntry(const SEntry& entry) {
  XMP::CMeta* root = GetRoot();
  XML::CUri* ns = root->GetNamespace(entry.property.ns);
  XMP::CNode* value = root->GetProperty(ns, entry.property.name);
  // An invalid date is removed first, so that the date in Info can take its place below.
  if (value && entry.kind == EInfoKind::Date) value = RemoveUnlessDate(value);
  if (!SaysSomething(value)) value = root->SetProperty(ns, entry.property.name, CreateFromInfo(entry));
  const bool isWanted = entry.kind == EInfoKind::Date || !PrefersXmp();
  const CString text = value && isWanted ? ReadForInfo(entry, value) : CString();
  if (value && isWanted && text.IsEmpty() && !GetVersion().IsPdfA()) return;  // only XMP can say it: Info keeps its own
  // An empty text deletes the entry. This happens when neither side gave a usable value, and for
  // entries other than dates where PrefersXmp holds.
  SetInInfo(entry.key, text.IsEmpty() ? nullptr : MakeString(text), false, false);
}

XMP::CNode* CMetadata::CreateFromInfo(const SEntry& entry) {
  std::u16string text = GetEntryText(m_info[entry.key]);
  // From level U on nothing is carried over from Info, and SyncEntry then deletes the entry there.
  if (text.empty() || GetVersion().GetLevel() >= CConformance::LevelU) return nullptr;
  // XML cannot hold these control characters, so each becomes a space and the rest of the text
  // survives.
  std::ranges::replace_if(text, XML::IsForbiddenControl, u' ');
  if (entry.kind != EInfoKind::Date) return CreateTextValue(*GetRoot(), entry.kind, text);
  BSE::CDate date;
  return date.Parse(CTextRef(text), BSE::eDateFormatPDF) && date.IsSet() ? GetRoot()->CreateLiteral(date) : nullptr;
}

XMP::CNode* CMetadata::RemoveUnlessDate(XMP::CNode* value) {
  if (BSE::CDate date; value->GetValueAsDate(date)) return value;
  m_isChanged = true;
  // The finding is reported through the value itself, so this must come before the removal.
  value->ReportFinding(XMP::Code::ValueRemoved, "cause", "because it is invalid");
  GetRoot()->RemovePropertyByKey(GetRoot()->FindKey(value));
  return nullptr;
}

// May change the packet: an Alt without a default item is given one, since GetInfoText asks an Alt
// for its default-language text.
CString CMetadata::ReadForInfo(const SEntry& entry, XMP::CNode* value) {
  if (BSE::CDate date; entry.kind == EInfoKind::Date) return value->GetValueAsDate(date) ? FormatDate(date) : CString();
  if (auto* alternatives = dynamic_cast<XMP::CAlt*>(value);
      alternatives && entry.kind == EInfoKind::LanguageAlternative)
    ProvideDefaultItem(*alternatives);
  return MakeTextEntry(GetInfoText(value, entry.kind))->GetStringValue();
}

const XMP::CNode* CMetadata::FindProperty(const SEntry& entry) const {
  XMP::CMeta* root = GetRoot();
  if (!root) return nullptr;
  const XMP::CNode* value = root->GetProperty(entry.property.ns, entry.property.name);
  // Deprecated properties are tried in order only while nothing useful was found, and not at all
  // for PDF/A. For a blank dc:title, Title in the Basic namespace comes next, then Title in the
  // Pdf one.
  for (const auto& [ns, name] : entry.formerly)
    if (!SaysSomething(value) && *name && !GetVersion().IsPdfA()) value = root->GetProperty(ns, name);
  return SaysSomething(value) ? value : nullptr;
}

// From its second part on, PDF/A has readers ignore Info.
CObjectPtr CMetadata::FindInInfo(const char* key) const { return GetVersion().GetPart() < 2 ? m_info[key] : nullptr; }

std::optional<std::u16string> CMetadata::GetText(EEntry which) const {
  if (const XMP::CNode* value = FindProperty(Entries[which])) {
    const CTextRef text = GetInfoText(value, Entries[which].kind);
    // A property that says something settles the matter: if it has no text for its kind, Info is
    // not asked.
    return text ? std::optional(text.ToString()) : std::nullopt;
  }
  const std::u16string text = GetEntryText(FindInInfo(Entries[which].key));
  return text.empty() ? std::nullopt : std::optional(text);
}

size_t CMetadata::CopyText(EEntry which, BSE::WChar* buffer, size_t size) const {
  const auto text = GetText(which);
  return text ? CTextRef(*text).CopyTo(buffer, size) : 0;
}

size_t CMetadata::GetInfoEntry(CTextRef key, BSE::WChar* buffer, size_t size) const {
  // Reads m_info directly and not through FindInInfo, so the entry is also returned for later
  // parts of PDF/A.
  const std::u16string text = GetEntryText(m_info[ToInfoKey(key).GetData()]);
  return text.empty() ? 0 : CTextRef(text).CopyTo(buffer, size);
}

bool CMetadata::GetDate(EEntry which, BSE::CDate& date) const {
  const auto text = GetText(which);
  // The text does not tell where it came from, so FindProperty is asked again: XMP and Info write
  // dates in different formats.
  return text && date.Parse(CTextRef(*text), FindProperty(Entries[which]) ? BSE::eDateFormatXMP : BSE::eDateFormatPDF);
}

bool CMetadata::GetTrapped(bool& isTrapped) const {
  XMP::CMeta* root = GetRoot();
  const CTextRef text = root ? XMP::GetValue(root->GetProperty(XMP::Pdf, u"Trapped")) : nullptr;
  // Other values, such as "Unknown", fall through to Info.
  if (text == u"True" || text == u"False") {
    isTrapped = text == u"True";
    return true;
  }
  const CObjectPtr name = FindInInfo("Trapped");
  // Trapped is a name in Info and not a string, so GetEntryText would find nothing. When false is
  // returned, isTrapped is untouched.
  if (!EqualsName(name, "True") && !EqualsName(name, "False")) return false;
  isTrapped = EqualsName(name, "True");
  return true;
}

XMP::CMeta* CMetadata::GetRootForSetter(unsigned flags) {
  // A document whose version is not set gets a packet too, as if it wanted one.
  return GetRootToChange(flags & ForceXmp || !GetVersion().IsSet() || NeedsPacket());
}

void CMetadata::SetProperty(const SEntry& entry, XMP::CNode* value) {
  XMP::CMeta* root = GetRoot();
  if (value)
    root->SetProperty(root->UseNamespace(entry.property.ns), entry.property.name, value);
  else
    root->RemoveProperty(entry.property.ns, entry.property.name);
  // The deprecated properties go with every change. Otherwise, after a removal, FindProperty would
  // fall back on one of them and the old value would reappear.
  for (const auto& [ns, name] : entry.formerly)
    if (*name) root->RemoveProperty(ns, name);
}

void CMetadata::SetKeywordItems(CTextRef keywords) {
  XMP::CMeta* root = GetRoot();
  if (!keywords) {
    root->RemoveProperty(XMP::DublinCore, u"subject");
    return;
  }
  const BSE::CObjectPtr<XMP::CArray> items = root->CreateBag();
  SplitKeywords(keywords, items);
  root->SetProperty(root->UseNamespace(XMP::DublinCore), u"subject", items);
}

// Info is created only for a value, never for a removal. With keepOut a value is not written and
// an existing entry is deleted.
void CMetadata::SetInInfo(const char* key, const CObjectPtr& value, bool create, bool keepOut) {
  const CObjectPtr info = GetInfo(value && create);
  if (info && value && !keepOut)
    info->AddEntry(key, value);
  else if (info->GetIndex(key) >= 0)
    info->DeleteEntry(key);
}

void CMetadata::SetText(EEntry which, CTextRef text, unsigned flags) {
  const std::u16string copy = text.ToString();  // it may be what is replaced
  // Null must stay null, because it means removal; the copy would turn it into an empty text.
  if (text) text = copy;
  const SEntry& entry = Entries[which];
  if (XMP::CMeta* root = GetRootForSetter(flags)) {
    SetProperty(entry, text ? CreateTextValue(*root, entry.kind, text) : nullptr);
    // Keywords lie in XMP twice, as one string and as separate items, and both must change
    // together.
    if (which == Keywords) SetKeywordItems(text);
  }
  // Runs after GetRootForSetter, so m_packet includes a packet just made. Where XMP is preferred,
  // ForceInfo lets an entry into Info, except Author, which is kept out even then.
  SetInInfo(entry.key, MakeTextEntry(text), flags & ForceInfo || !m_packet,
            PrefersXmp() && (!(flags & ForceInfo) || which == Author));
}

void CMetadata::SetDate(EEntry which, const BSE::CDate* date, unsigned flags) {
  if (XMP::CMeta* root = GetRootForSetter(flags))
    SetProperty(Entries[which], date ? root->CreateLiteral(*date) : nullptr);
  // Dates are never kept out, since PDF 2.0 still has them in Info.
  SetInInfo(Entries[which].key, date ? CreateDateString(*date) : nullptr, flags & ForceInfo || !m_packet, false);
}

// The schemas of PDF/A have no such property.
void CMetadata::SetTrapped(std::optional<bool> isTrapped, unsigned flags) {
  // Not a row of Entries, because SyncEntry and SetText write strings and this entry is a name in
  // Info. It exists here so that SetProperty can be used.
  static constexpr SEntry Trapped = {"Trapped", EInfoKind::Text, {XMP::Pdf, u"Trapped"}, {}};
  const CConformance version = GetVersion();
  // PDF/A alone is no reason to make a packet here, as the property is only removed from it; Info
  // is then created if need be.
  if (XMP::CMeta* root = GetRootToChange(flags & ForceXmp || !version.IsSet() || PrefersXmp()))
    SetProperty(Trapped, isTrapped && !version.IsPdfA() ? root->CreateLiteral(*isTrapped) : nullptr);
  SetInInfo(Trapped.key, isTrapped ? MakeName(*isTrapped ? "True" : "False") : nullptr,
            flags & ForceInfo || version.IsPdfA() || !m_packet, PrefersXmp() && !(flags & ForceInfo));
}

bool CMetadata::SetInfoEntry(CTextRef wideKey, CTextRef value) {
  const BSE::CString key = ToInfoKey(wideKey);
  // An unknown key gives EntryCount: "Producer" is at 7, while a key that is in no row gives 8.
  const auto which = EEntry(std::ranges::find(Entries, key.GetView(), &SEntry::key) - Entries);
  if (key == "Trapped" && (!value || value == u"Unknown")) {
    SetTrapped(std::nullopt);
  } else if (key == "Trapped") {
    if (value != u"True" && value != u"False") return false;
    SetTrapped(value == u"True", ForceInfo);
  } else if (which == EntryCount) {
    // Keys without a counterpart live in Info alone, which is created if needed.
    SetInInfo(key, MakeTextEntry(value), true, false);
  } else if (Entries[which].kind != EInfoKind::Date) {
    SetText(which, value, ForceInfo);
  } else {
    BSE::CDate date;
    // Parsed before anything is changed, so a refused date leaves both sides as they were.
    if (value && !date.Parse(value, BSE::eDateFormatPDF)) return false;
    SetDate(which, value ? &date : nullptr, ForceInfo);
  }
  return true;
}

}  // namespace PDF
