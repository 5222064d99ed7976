// An annotation that is added to a page of an output (PDPage::AddAnnot). The output writes it when it is closed, so it
// may lead to pages that come later.
#pragma once

#include "linearizer/annotations/annot_data.h"

class PDPage;

class PDStoredObj {
public:
  virtual ~PDStoredObj() = default;
  virtual void Write(PDFile& output) = 0;  // a failure is in the output's error
};

class PDAnnot : public PDStoredObj {
public:
  explicit PDAnnot(std::unique_ptr<PDAnnotData> data) : m_data(std::move(data)) {}
  // Links. Pages are indexes; with `isObject` they are written as references to the output's pages.
  PDAnnot(const PDRect& rect, const Border& border, std::shared_ptr<PDAction> action);
  PDAnnot(const PDRect& rect, const Border& border, int64_t page, const PDRect& fitRect, bool isObject);
  PDAnnot(const PDRect& rect, const Border& border, int64_t page, int left, int top, bool isObject);
  PDAnnot(const PDRect& rect, const Border& border, const PDString& file, int64_t page, const PDRect& fitRect);
  PDAnnot(const PDRect& rect, const Border& border, const PDString& file, int64_t page, int left, int top);
  PDAnnot(const PDRect& rect, const Border& border, const PDString& target);  // a web address, or a file to launch
  // A note.
  PDAnnot(const PDRect& rect, const PDString& title, const PDString& contents);

  PDAnnotData& GetData() const { return *m_data; }
  void SetFlags(int32_t flags) { m_flags = flags; }
  int64_t GetNumber() const { return m_number; }
  void SetNumber(int64_t number) { m_number = number; }
  virtual bool SetPage(PDPage& page);
  void Write(PDFile& output) override;

private:
  int32_t m_flags = 0;
  int64_t m_number = 0, m_page = 0;
  std::unique_ptr<PDAnnotData> m_data;
};
