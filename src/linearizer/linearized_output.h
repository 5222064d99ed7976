// Writes a linearized file in the order that a PDLInput has found. The file is measured first, by writing it without
// storing a byte, so that all that its head says of the rest is known when the head is written.
#pragma once

#include <map>

#include "linearizer/hint_stream.h"
#include "linearizer/linearizer_input.h"

class PDLOutput : public PDFile {
public:
  // After opening and before any password, whose keys depend on it.
  void TakeIdentifier(const PDFile& input);
  // With `keepsEncryption`, an output without a password of its own is encrypted exactly as the input is. True only
  // when every object has been written without an error; the output must still be closed.
  bool Linearize(PDLInput& input, bool keepsEncryption);

  // Of input or output numbers, as the last pass found them.
  int64_t GetObjectOffset(int64_t number) { return GetExtent(number).start; }
  int64_t GetObjectLength(int64_t number) { return GetExtent(number).end - GetExtent(number).start; }

protected:
  bool CopyObject(int64_t number);
  virtual bool WriteObjectValue(PDObj& object, PDLInput::Kind kind, int page);

  // The four items of every group; the extended form adds its shared identifiers.
  void FillGenericTable(PDHintStream::Table table, PDLInput::Group group);
  void FillExtendedGenericTable(PDHintStream::Table table, PDLInput::Group group);

  // Closing adds nothing.
  void PrepareClose(Mode) override {}
  bool WriteContents() override { return true; }
  bool WriteXrefAndTrailer() override { return true; }

private:
  using Numbers = PDLInput::Numbers;
  struct Extent {
    int64_t start = 0, end = 0;
  };
  // Positions in the finished file. Those behind the hint stream are 0 while it is measured.
  struct Layout {
    int64_t firstXref = 0, firstXrefEnd = 0, hintStart = 0, hintLength = 0;
    int64_t firstPageEnd = 0, mainXref = 0, mainTableMark = 0, length = 0;
  };

  int64_t GetPrinted(int64_t number) { return MapObjectNumber(number) % PDOutputBase; }
  Extent& GetExtent(int64_t number) { return m_extents[GetPrinted(number)]; }
  Numbers GetOwnObjects(int64_t page) const;
  Numbers GetDocumentObjects() const;
  void AssignObjectNumbers();

  bool Measure();
  bool WriteFile();
  bool WriteHead();
  bool WriteLinearizationDict();
  bool WriteFirstPageXref();
  bool WriteHintStream();
  bool WriteBody();
  bool WriteMainXref();
  bool PadTo(int64_t position);
  bool WriteMeasured(int64_t number, const std::function<bool()>& write);

  bool Compress(PDObj& object);
  void DropMissingReferences(PDValue& value) const;

  void FillPageOffsetTable();
  void FillSharedObjectTable();

  PDLInput* m_input = nullptr;
  int64_t m_dictionaryNumber = 0, m_hintNumber = 0;
  Layout m_layout;
  PDNumberTable<Extent> m_extents;  // by printed numbers
  std::vector<int64_t> m_pageLengths;
  PDHintStream m_hints;
  std::map<int64_t, PDString> m_deflated;  // kept from the first pass for the second; empty where it gains nothing
  int64_t m_deflatedBytes = 0;
};
