// Every object of a PDFInput: a page, a node of the page tree, or anything else. It knows its place in the tree, and
// the output that it is copied to. Changes are made in memory and show in the copies that follow.
#pragma once

#include "linearizer/core/obj.h"
#include "linearizer/pages/rect.h"

class PDAnnot;
class PDFInput;
class PDFOutput;
class PDPage;
using PDPagePtr = std::shared_ptr<PDPage>;

class PDPage : public PDObj, public std::enable_shared_from_this<PDPage> {
public:
  PDPage(PDFInput* input, PDFile* output, PDValuePtr value);
  explicit PDPage(PDValuePtr value) : PDPage(nullptr, nullptr, std::move(value)) {}

  PDObjPtr Create(PDValuePtr value) const override;
  PDPagePtr Clone();  // under the same number; it can be changed without changing the input

  PDFInput* GetInput() const { return m_input; }
  PDFile* GetOutput() const;  // that of the input, where it has one
  void SetOutput(PDFile* output) { m_output = output; }

  // The tree.
  bool IsPage() const { return GetKind() == PDObjKind::Page; }
  bool IsInPageTree() const { return IsPage() || GetKind() == PDObjKind::Pages; }
  PDPage* GetParent() const;  // the node through which a walk came here, while that lives; else by "Parent"
  void SetParent(PDPage* node);
  // This object or the nearest above it that passes the test; null for none.
  PDPage* FindUpward(const std::function<bool(PDPage&)>& isWanted);
  PDValue* GetCountValue();  // "Count", made direct; null unless it is an integer
  int64_t GetPagesBelow();   // by the count; 1 for a page, and without a count
  PDValue* GetFirstKid() const;
  // Takes a kid of so many pages from this node and from the counts above. Nodes that become empty go too, but the top.
  void RemoveKidPages(int64_t kid, int64_t pageCount);
  void PushDownInherited();  // copies into a page what it inherits

  // Boxes and attributes. What is missing of a box is 0.
  PDPage* FindMediaBoxHolder();
  PDRect GetMediaBox() const;  // not inherited: ask the holder
  PDRect GetCropBox();         // the nearest crop or media box
  PDRect GetTrimBox() { return GetBoxOrCropBox("/TrimBox"); }
  PDRect GetArtBox() { return GetBoxOrCropBox("/ArtBox"); }
  PDRect GetBleedBox() { return GetBoxOrCropBox("/BleedBox"); }
  void SetMediaBox(const PDRect& box) { SetBox("/MediaBox", box); }
  void SetCropBox(const PDRect& box) { SetBox("/CropBox", box); }
  int64_t GetRotate();
  float GetUserUnit();

  // Entries that are arrays of references. The numbers may be those of the input or of the output.
  void AddEntry(int slot, int64_t number, bool append);
  int64_t AddContents(bool append, int64_t number = 0);  // answers the number, a new one of the output for 0
  void RemoveEntry(int slot);
  // The output writes the annotation when it is closed. False unless the page has a PDFOutput.
  bool AddAnnot(std::unique_ptr<PDAnnot> annotation);

  // Resources, own or inherited. They belong to the input's cache or to this object; null for none.
  PDValue* FindResources();
  PDAttrDict* GetResources(bool create = false);
  int64_t GetResourcesHolder() const { return m_resourcesHolder; }  // the object in which they were found last
  // The name has its "/". Number 0 adds it to an array such as "ProcSet". A name that stands for another object already
  // is an error of the output.
  void AddResource(std::string_view category, std::string_view name, int64_t number);
  void AddResource(int slot, std::string_view name, int64_t number);

  bool IsFormField() const;  // or a widget, by its own entries
  // A PDFOutput takes form fields, and may take fonts, to write them when it is closed.
  bool Write(PDFile& output, int section = 0) override;

private:
  PDValue* Follow(PDValue* value) const;
  const PDValue& FindInherited(std::string_view key);
  PDRect GetBoxOrCropBox(std::string_view key);
  void SetBox(std::string_view key, const PDRect& box);
  void AddToCategory(PDValue& category, std::string_view name, int64_t number);
  void NoteFormFonts(PDFOutput& output, int section) const;
  void StoreAsFont(PDFOutput& output, int section) const;

  PDFInput* m_input;
  PDFile* m_output;
  int64_t m_resourcesHolder;
  std::weak_ptr<PDPage> m_parent;
};

void RemoveAnnots(PDObj& page);
