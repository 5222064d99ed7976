// Joins the linearizer to the saving of a PDF::CFile.
#include "bse/error_context.h"
#include "bse/shield.h"
#include "bse/stream/buffered_stream.h"
#include "linearizer/core/io.h"
#include "linearizer/linearizer.h"
#include "pdf/write/linearization.h"

namespace {

// The stream stays open.
class PDStreamIO final : public PDFIO {
public:
  explicit PDStreamIO(BSE::IStream& stream) : m_stream(stream) {}

  int64_t Read(char* buffer, int64_t count) override {
    return m_stream.ReadBlock(reinterpret_cast<unsigned char*>(buffer), count);
  }
  int64_t Write(const char* bytes, int64_t count) override {
    m_wasWritten = true;
    return m_stream.WriteAll(reinterpret_cast<const unsigned char*>(bytes), count) ? count : 0;
  }
  int Close() override { return !m_wasWritten || m_stream.Finish() ? 0 : EIO; }
  bool AtEnd() override { return Tell() >= GetLength(); }
  int64_t Tell() override { return m_stream.Tell(); }
  int Seek(int64_t offset, int origin) override {
    const int64_t position = offset + (origin == SEEK_SET ? 0 : origin == SEEK_CUR ? Tell() : GetLength());
    return position >= 0 && position <= GetLength() && m_stream.Seek(position) ? 0 : -1;
  }

  bool WasWritten() const { return m_wasWritten; }

private:
  int64_t GetLength() {
    if (m_length < 0 || m_wasWritten) m_length = m_stream.GetLength();
    return m_length;
  }

  BSE::IStream& m_stream;
  int64_t m_length = -1;
  bool m_wasWritten = false;
};

}  // namespace

PDF::ELinearized PDF::RunLinearizer(BSE::IStream& saved, BSE::IStream& result, const CTextString& password) {
  constexpr size_t Block = 64 << 10;
  const auto buffered = BSE::MakeObject<BSE::CBufferedOutputStream>(&result, Block);
  PDStreamIO input(saved), output(*buffered);
  const ELinearized outcome = BSE::ShieldAndReport(nullptr, ELinearized::Failed, [&] {
    return LinearizeChannel(input, output, {.user = std::string(password.GetView()), .owner = {}});
  });
  return outcome == ELinearized::Failed && output.WasWritten() ? ELinearized::CannotCreate : outcome;
}
