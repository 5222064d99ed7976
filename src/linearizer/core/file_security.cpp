// The standard security handler of a PDFile.
#include <algorithm>

#include "bse/text/digits.h"
#include "linearizer/core/file.h"
#include "pdf/object/string.h"

namespace {

constexpr int32_t SettablePermissions = 0xF3F;
constexpr int32_t ExtendedPermissions = 0xF00;  // known from revision 3 on
constexpr int LevelRC4With40 = 4, LevelRC4With128 = 5;

PDF::CTextString AsTextString(std::string_view bytes) { return PDF::CString(bytes); }

}  // namespace

// Permissions.

void PDFile::SetPermissions(int32_t bits) {
  GetPermissions() = bits | ~SettablePermissions;
  if (~bits & ExtendedPermissions) SetSecurityLevel(LevelRC4With128);
}

void PDFile::SetPermission(PDPermission permission, bool isAllowed) {
  const int32_t bit = static_cast<int32_t>(permission);
  GetPermissions() = isAllowed ? GetPermissions() | bit : GetPermissions() & ~bit;
}

void PDFile::SetPermissionText(std::string_view text) {
  constexpr std::string_view LetterOfBit = "..PCSAX.IEDQ";
  uint32_t bits = ~3u;
  bool wants128 = false, wants256 = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i], capital = c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c;
    if (c == 'H') {
      for (bits = 0; i + 1 < text.size() && BSE::GetHexDigit(text[i + 1]) >= 0;)
        bits = bits << 4 | BSE::GetHexDigit(text[++i]);
    } else if (const size_t bit = LetterOfBit.find(capital); c != '.' && bit != LetterOfBit.npos) {
      bits &= ~(1u << bit);
    }
    wants128 |= c == '5';
    wants256 |= c == '6';
  }
  GetPermissions() = static_cast<int32_t>(bits);
  if (wants128 || (~bits & ExtendedPermissions)) SetSecurityLevel(LevelRC4With128);
  if (wants256) SetSecurityLevel(256);
}

// Keys.

void PDFile::SetSecurityLevel(int code) {
  auto select = [&](int revision, int version, int keyLength) {
    m_security.keys.revision = revision;
    m_security.keys.keyLength = keyLength;
    m_security.version = version;
    m_security.usesAES = revision >= 4;
  };
  if (code == LevelRC4With128)
    select(3, 2, PDF::Key128);
  else if (code <= LevelRC4With40 || (code > 10 && code <= 40))
    select(2, 1, PDF::Key40);
  else if (code <= 7 || (code > 40 && code <= 128))
    select(4, 4, PDF::Key128);
  else
    select(6, 5, PDF::Key256);
  m_security.isEncrypting = false;
  m_cipher = nullptr;
}

bool PDFile::SetUserPassword(const PDString& password) {
  m_security.userPassword = password;
  if (m_security.ownerPassword.empty()) m_security.ownerPassword = password;
  return ComputeEncryptEntries() && PrepareKeys();
}

bool PDFile::SetOwnerPassword(const PDString& password) {
  m_security.ownerPassword = password;
  return ComputeEncryptEntries() && (m_mode == Reading ? TryPassword(password, true) : PrepareKeys());
}

bool PDFile::SetPassword(const PDString& password) {
  m_security.ownerPassword.clear();
  return SetUserPassword(password) || SetOwnerPassword(password);
}

int PDFile::Authenticate(const PDString& password) {
  if (m_mode != Reading || !ReadEncryptDict()) return 0;
  if (m_security.keys.revision >= 5 && TryPassword(password, true)) return 2;
  return TryPassword(password, false) ? 1 : TryPassword(password, true) ? 2 : 0;
}

bool PDFile::TryPassword(const PDString& password, bool asOwner) {
  PDF::CPasswordKeys& keys = m_security.keys;
  m_objectStreams.clear();
  return m_security.isEncrypting = std::ranges::any_of(
             PDF::GetPasswordForms(AsTextString(password), keys.revision),
             [&](auto& form) { return asOwner ? keys.TryOwnerPassword(form) : keys.TryUserPassword(form); });
}

bool PDFile::ComputeEncryptEntries() {
  if (!ReadEncryptDict()) return false;
  if (m_mode == Reading) return true;
  PDF::CPasswordKeys& keys = m_security.keys;
  keys.id = m_id[0];
  keys.Create(AsTextString(m_security.userPassword), AsTextString(m_security.ownerPassword));
  return true;
}

bool PDFile::PrepareKeys() {
  if (m_mode == Reading) return ReadEncryptDict() && TryPassword(m_security.userPassword, false);
  return m_security.isEncrypting = m_security.keys.HasSoundStrings() || ComputeEncryptEntries();
}

const unsigned char* PDFile::GetEncryption() const { return IsEncrypting() ? m_security.keys.key : nullptr; }

PDF::CCryptAlgorithm& PDFile::GetCipher() {
  const char* aes = m_security.keys.keyLength == PDF::Key256 ? "AESV3" : "AESV2";
  if (!m_cipher) m_cipher = PDF::CCryptAlgorithm::Create(m_security.usesAES ? aes : "V2");
  return *m_cipher;
}

int64_t PDFile::GetStoredLength(int64_t length) {
  return IsEncrypting() ? GetCipher().GetEncryptedLength(length) : length;
}

bool PDFile::EncryptsStream(const PDValue& dictionary) const {
  if (!IsEncrypting() || m_security.hasPlainStreams || dictionary[PDSlot::Type].Is("/XRef")) return false;
  auto first = [](const PDValue& value) -> auto& { return value.FirstElement() ? *value.FirstElement() : value; };
  if (first(dictionary[PDSlot::Filter]).Is("/Crypt")) {
    const PDValue& name = first(dictionary["/DecodeParms"])[PDSlot::Name];
    return !name.IsNone() && !name.Is("/Identity");
  }
  return m_security.keys.encryptsMetadata || !dictionary[PDSlot::Type].Is("/Metadata");
}

// The Encrypt dictionary.

bool PDFile::ReadEncryptDict() {
  if (m_mode != Reading) {
    if (!m_security.version) SetSecurityLevel(LevelRC4With40);
    return true;
  }
  m_security.isEncrypting = false;
  m_cipher = nullptr;
  const PDResolved encrypt = Resolve(PDValue::OrNone(m_encryptEntry.get()));
  if (!encrypt->IsDictionary()) return false;
  auto get = [&](const char* key) { return Resolve((*encrypt)[key]); };
  auto getSmall = [&](const char* key) {
    return static_cast<int>(std::clamp<int64_t>(get(key)->GetInteger(), 0, 999));
  };
  PDF::CPasswordKeys& keys = m_security.keys;
  const int version = m_security.version = getSmall("/V"), length = getSmall("/Length");
  keys.revision = std::max(getSmall("/R"), 2);
  keys.statedKeyLength =
      version < 2 ? PDF::Key40 : std::clamp(length <= PDF::Key128 ? length : length / 8, PDF::Key40, PDF::Key128);
  keys.keyLength = keys.revision >= 5 ? PDF::Key256 : version >= 4 ? PDF::Key128 : keys.statedKeyLength;
  keys.p = static_cast<int32_t>(get("/P")->GetInteger());
  keys.encryptsMetadata = keys.revision < 4 || get("/EncryptMetadata")->IsNone() || get("/EncryptMetadata")->Is("true");
  keys.id = m_id[0];
  keys.o = get("/O")->GetBytes();
  keys.u = get("/U")->GetBytes();
  keys.oe = get("/OE")->GetBytes();
  keys.ue = get("/UE")->GetBytes();
  keys.perms = get("/Perms")->GetBytes();
  if (version >= 4) ReadCryptFilters(*encrypt);
  return true;
}

void PDFile::ReadCryptFilters(const PDValue& encrypt) {
  const PDResolved filters = Resolve(encrypt["/CF"]);
  auto getMethod = [&](const char* key) -> PDString {
    const PDString name = Resolve(encrypt[key])->GetText();
    const PDString method = Resolve((*Resolve((*filters)[name]))["/CFM"])->GetText();
    return name.empty() || name == "/Identity" || method == "/None" ? PDString() : method;
  };
  const PDString strings = getMethod("/StrF"), streams = getMethod("/StmF");
  m_security.hasPlainStrings = strings.empty();
  m_security.hasPlainStreams = streams.empty();
  m_security.usesAES = (streams.empty() ? strings : streams).starts_with("/AESV");
  m_security.isUniform =
      !streams.empty() && strings == streams && (!encrypt.Lookup("/EFF") || getMethod("/EFF") == streams);
}

std::string_view PDFile::GetLeastVersion() const {
  if (!IsEncrypting() || m_security.version < 2) return "1.0";
  return m_security.version >= 5 ? "1.7" : m_security.version == 4 ? "1.6" : "1.4";
}

bool PDFile::WriteEncryptDict() {
  if (m_encrypt || !IsEncrypting()) return true;
  m_encrypt = NewObjectNumber();
  return WriteEncryptObject();
}

bool PDFile::WriteEncryptObject() {
  return BeginObject(m_encrypt) && WriteLine({"<<"}) && WriteEncryptEntries() && WriteToken(">>") && WriteEndObj();
}

bool PDFile::WriteEncryptEntries() {
  const PDF::CPasswordKeys& keys = m_security.keys;
  const int keyLength = keys.revision < 5 ? keys.statedKeyLength : keys.keyLength;
  auto writeBytes = [&](const char* key, std::string_view bytes) {
    return WriteLine({key, PDValue::EncodeString(bytes, PDStringForm::Hexadecimal)});
  };
  auto writeLines = [&](std::initializer_list<std::string_view> lines) {
    return std::ranges::all_of(lines, [&](std::string_view line) { return WriteLine({line}); });
  };
  if (!(WriteLine({"/Filter /Standard"}) && WriteEntry("/V", m_security.version) && WriteEntry("/R", keys.revision) &&
        WriteEntry("/Length", keyLength * 8) && writeBytes("/O", keys.o) && writeBytes("/U", keys.u) &&
        WriteEntry("/P", keys.p)))
    return false;
  if (m_security.version < 4) return true;
  const std::string method = std::string("/CFM /") + GetCipher().GetName();
  if (!((keys.encryptsMetadata || WriteLine({"/EncryptMetadata false"})) &&
        writeLines({"/CF", "<<", "/StdCF", "<<", "/Type /CryptFilter", method, "/AuthEvent /DocOpen"}) &&
        WriteEntry("/Length", keyLength) && writeLines({">>", ">>", "/StrF /StdCF", "/StmF /StdCF"})))
    return false;
  return keys.revision < 5 ||
         (writeBytes("/OE", keys.oe) && writeBytes("/UE", keys.ue) && writeBytes("/Perms", keys.perms));
}
