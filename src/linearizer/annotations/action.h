// What an annotation of the older object library does when it is clicked.
#pragma once

#include <memory>

#include "linearizer/pages/dest.h"

class PDAction {
public:
  enum Kind { Launch, GoToR, URI, GoTo, JavaScript };

  virtual ~PDAction() = default;
  virtual Kind GetKind() const = 0;
  virtual PDString Describe() const = 0;

  void Write(PDFile* output = nullptr) const;  // the entry "A"; without an output, to the action's own file

protected:
  explicit PDAction(PDFile* ownFile = nullptr) : m_ownFile(ownFile) {}
  virtual void WriteEntries(PDFile& output) const = 0;  // from the value of "S" on

private:
  static bool BeginWrite(PDFile& output);
  static bool EndWrite(PDFile& output);

  PDFile* m_ownFile;
};

// An action that has one text.
class PDTextAction : public PDAction {
public:
  Kind GetKind() const override { return m_kind; }
  PDString Describe() const override;
  const PDString& GetText() const { return m_text; }

protected:
  PDTextAction(Kind kind, PDString text, PDFile* ownFile) : PDAction(ownFile), m_kind(kind), m_text(std::move(text)) {}
  void WriteEntries(PDFile& output) const override;

private:
  Kind m_kind;
  PDString m_text;
};

class PDLaunchAction final : public PDTextAction {
public:
  explicit PDLaunchAction(PDString file, PDFile* ownFile = nullptr) : PDTextAction(Launch, std::move(file), ownFile) {}
};

class PDURIAction final : public PDTextAction {
public:
  explicit PDURIAction(PDString uri, PDFile* ownFile = nullptr) : PDTextAction(URI, std::move(uri), ownFile) {}
};

class PDJavaScriptAction final : public PDTextAction {
public:
  explicit PDJavaScriptAction(PDString script, PDFile* ownFile = nullptr)
      : PDTextAction(JavaScript, std::move(script), ownFile) {}
};

class PDGoToAction : public PDAction {
public:
  explicit PDGoToAction(const PDDest& dest, PDFile* ownFile = nullptr);
  explicit PDGoToAction(PDString name, PDFile* ownFile = nullptr);

  Kind GetKind() const override { return GoTo; }
  PDString Describe() const override { return "GoTo " + m_target.ToText(); }
  const PDDestRef& GetTarget() const { return m_target; }

protected:
  void WriteEntries(PDFile& output) const override;

  PDDestRef m_target;
};

// The page of another file is always written as a number.
class PDGoToRAction final : public PDGoToAction {
public:
  PDGoToRAction(PDString file, const PDDest& dest, PDFile* ownFile = nullptr);
  PDGoToRAction(PDString file, PDString name, PDFile* ownFile = nullptr);
  // A zoom of -1 to -4 stands for the fits "Fit", "FitH", "FitB" and "FitV".
  PDGoToRAction(PDString file, int64_t page, PDFile* ownFile, int left, int top, float zoom);

  Kind GetKind() const override { return GoToR; }
  PDString Describe() const override { return "GoToR " + m_target.ToText() + " " + m_file; }
  const PDString& GetFile() const { return m_file; }

private:
  void WriteEntries(PDFile& output) const override;

  PDString m_file;
};

// Makes a path that is relative to the file `base` relative to where `base` is given from.
void ResolveRelativePath(std::string_view base, PDString& path);
