// The arithmetic of encryption by password, apart from any file: from passwords to the entries of the Encrypt
// dictionary, from a password and those entries to the file's key, and from there to the key of an object.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "pdf/crypt/crypt_algorithm.h"

namespace PDF {

class CTextString;

// Which bytes a password stands for was never settled. These are all forms in use.
std::vector<std::string> GetPasswordForms(const CTextString& password, int revision);

// Returns the length of the object's key. A file key of 256 bits serves all objects as it is.
int ComputeObjectKey(const unsigned char* fileKey, int keyLength, int number, int generation, bool aes,
                     unsigned char objectKey[Key256]);

// A password that is tried is one of the forms above.
class CPasswordKeys {
public:
  int revision = 0;
  int keyLength = 0;  // bytes; Key40 to Key128 below revision 5
  // Some writers of "V" 4 derive only as many bytes of the key as "Length" says, and fill up with zeros. If this is
  // less than keyLength it is tried too, and it is kept only if it proves right.
  int statedKeyLength = Key256;
  int p = 0;
  bool encryptsMetadata = true;
  std::string id;                   // the first part of the file's identifier
  std::string o, u, oe, ue, perms;  // the entries of these names
  unsigned char key[Key256] = {};   // the file's; valid after Create, and after a Try that answered true

  bool HasSoundStrings() const;  // they are long enough for the revision; if not, no password opens
  bool TryUserPassword(std::string_view password);
  bool TryOwnerPassword(std::string_view password);

  // Makes the entries and the key. Without an owner's password the user's serves.
  void Create(const CTextString& user, const CTextString& owner);

private:
  bool HasSoundKeyLength() const { return revision >= 5 || (keyLength >= Key40 && keyLength <= Key128); }
  // Revisions 2 to 4.
  bool TryAtEitherLength(std::string_view password, bool isOwner);
  bool Opens(std::string_view password, bool isOwner);
  void Stretch(unsigned char digest[Key128]) const;
  void ComputeFileKey(std::string_view user);
  std::string ComputeUserEntry() const;
  std::string CryptWithOwner(std::string_view owner, std::string bytes) const;
  // Revisions 5 and 6.
  std::string Hash256(std::string_view password, std::string_view salt, std::string_view userEntry) const;
  bool Try256(std::string_view password, std::string_view entry, std::string_view userEntry, std::string_view locked);
  void Lock256(std::string_view password, std::string_view userEntry, std::string& entry, std::string& locked) const;
  void Create256(std::string_view user, std::string_view owner);
};

}  // namespace PDF
