#include "pdf/crypt/security_handler.h"
#include "pdf/document/document_test_tools.h"

namespace PDF {
namespace {

// Has its key without a password.
class CKeyedHandler : public CSecurityHandler {
public:
  CKeyedHandler(const char* method, int keyLength) {
    m_keyLength = keyLength;
    m_stringAlgorithm = CCryptAlgorithm::Create(method);
    m_streamAlgorithm = CCryptAlgorithm::Create(method);
  }
  bool Authenticate(const CTextString&) override { return true; }
  CObjectPtr CreateEncryptDictionary(CFile*) const override { return nullptr; }
};

std::string ReadInPieces(BSE::IStream& stream, size_t piece) {
  std::string all, buffer(piece, 0);
  while (size_t read = stream.Read(reinterpret_cast<unsigned char*>(buffer.data()), piece)) all.append(buffer, 0, read);
  return all;
}

TEST(CryptFilters, GiveBackWhatWasWrittenInPiecesOfAnySize) {
  CTestDocument document(MakeFileWith({}));
  for (auto [method, keyLength] : {std::pair{"V2", 5}, {"AESV2", 16}, {"AESV3", 32}})
    for (size_t length : {0, 15, 16, 17, 65520, 65535, 65536, 65552, 140000}) {
      SCOPED_TRACE(testing::Message() << method << ", " << length << " bytes");
      std::string plain;
      for (size_t i = 0; i < length; ++i) plain += static_cast<char>(i % 251);
      CKeyedHandler handler(method, keyLength);
      CStreamPtr stored(new BSE::CMemoryStream), writer = handler.CreateEncryptFilter(stored, document[3]);
      for (size_t at = 0; at < length; at += 1001)
        ASSERT_TRUE(
            writer->WriteAll(reinterpret_cast<unsigned char*>(&plain[at]), std::min<size_t>(1001, length - at)));
      ASSERT_TRUE(writer->Finish());
      EXPECT_EQ(stored->GetLength(), handler.GetEncryptedStreamLength(length));

      stored->Rewind();
      CStreamPtr reader = handler.CreateDecryptFilter(stored, 3, 0);
      EXPECT_TRUE(ReadInPieces(*reader, 77) == plain);
      reader->Rewind();
      EXPECT_TRUE(ReadInPieces(*reader, 100000) == plain);
      EXPECT_TRUE(handler.DecryptString(handler.EncryptString(CString(plain))).GetView() == plain);
    }
}

TEST(CryptFilters, DataThatEndsWithinABlockLosesThatBlockOnly) {
  CKeyedHandler handler("AESV3", 32);
  const std::string encrypted(handler.EncryptString(std::string_view("sixteen bytes ... and more")).GetView());
  for (auto [length, plain] : {std::pair{10, ""}, {16, ""}, {20, ""}, {40, "sixteen bytes .."}})
    EXPECT_EQ(ReadAll(handler.CreateDecryptFilter(MakeInput(encrypted.substr(0, length)), 1, 0)), plain);
  EXPECT_TRUE(handler.DecryptString(std::string_view(encrypted).substr(0, 20)).IsEmpty());
}

}  // namespace
}  // namespace PDF
