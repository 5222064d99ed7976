#include "pdf/document/joined_contents.h"

#include <utility>

#include "bse/limits.h"
#include "bse/work_limit.h"

namespace PDF {

namespace {

// The decoded data of a stream object: opened by the first read, and let go of at its end.
class CContentsPart final : public BSE::CObject, public BSE::IStream {
public:
  explicit CContentsPart(const CObjectPtr& object) : m_object(object) {}

  bool IsValid() const override { return true; }
  int64_t GetLength() override { return -1; }
  bool IsSeekable() override { return false; }
  bool Skip(int64_t count) override { return count == 0; }
  int64_t Tell() override { return m_data ? m_data->Tell() : 0; }
  bool Seek(int64_t position) override { return position == 0 && Rewind(); }
  size_t GetBufferSize() override { return BSE::AnyBufferSize; }
  size_t Write(const unsigned char*, size_t) override { return 0; }

  bool Rewind() override {
    m_data = nullptr;
    m_isDue = true;
    return true;
  }

  size_t Read(unsigned char* buffer, size_t count) override {
    if (std::exchange(m_isDue, false)) Open();
    const size_t read = m_data ? m_data->Read(buffer, count) : 0;
    if (read == 0) m_data = nullptr;
    return read;
  }

private:
  void Open() {
    constexpr int OpeningWork = 2000;
    if (BSE::CWorkLimit::Spend(OpeningWork)) m_data = m_object->OnGetDecodedStream();
    if (!BSE::IsValidStream(m_data.Get()) || !m_data->Rewind()) m_data = nullptr;
  }

  CObjectPtr m_object;
  CStreamPtr m_data;
  bool m_isDue = true;
};

}  // namespace

CJoinedContents::CJoinedContents(const CObjectPtr& array) : CCompoundStream(" ") {
  CMetObjects entered;
  AddParts(array, entered, 0);
}

// An array within the array counts once: a few that hold each other many times would never end.
void CJoinedContents::AddParts(const CObjectPtr& array, CMetObjects& entered, int depth) {
  if (depth > BSE::MaxNesting || !entered.IsNew(array)) return;
  for (int i = 0; i < array->GetSize(); ++i) {
    const CObjectPtr element = array[i];
    if (element->IsArray())
      AddParts(element, entered, depth + 1);
    else if (element->IsStream())
      AddStream(BSE::MakeObject<CContentsPart>(element));
  }
}

}  // namespace PDF
