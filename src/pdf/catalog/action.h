// Actions: what a link, a bookmark or a field does. They are read and made here, never carried out.
#pragma once

#include <memory>

#include "bse/stream/text_stream.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

// A handle on an action's dictionary, copied like a value. An empty one answers null or false, and changes nothing.
// Whoever changes a direct action marks its owner first.
class CAction : public CObjectPtr {
public:
  CAction(const CObjectPtr& dictionary = nullptr) : CObjectPtr(dictionary) {}
  CAction(const CAction&) = default;
  CAction& operator=(const CAction&) = default;
  virtual ~CAction() = default;

  // Destination and file as they are written; GetActionDestination finds the place that a name stands for.
  CObjectPtr GetDestination() const { return Get("D"); }
  CObjectPtr GetFileSpec() const { return Get("F"); }

  bool GetNewWindow(bool& newWindow) const;  // false when the action leaves it to the viewer
  void SetNewWindow(bool newWindow);
  void RemoveNewWindow();
};

enum class EAction {
  GoTo,
  GoToR,
  GoToE,
  Launch,
  Thread,
  URI,
  Sound,
  Movie,
  Hide,
  Named,
  SubmitForm,
  ResetForm,
  ImportData,
  JavaScript,
  Count
};

// A class for each kind. It does not check its dictionary: CreateActionHandle does.
template <EAction Kind>
class CActionOfKind : public CAction {
public:
  using CAction::CAction;
};
using CGoToAction = CActionOfKind<EAction::GoTo>;
using CGoToRAction = CActionOfKind<EAction::GoToR>;
using CGoToEAction = CActionOfKind<EAction::GoToE>;
using CLaunchAction = CActionOfKind<EAction::Launch>;
using CThreadAction = CActionOfKind<EAction::Thread>;
using CURIAction = CActionOfKind<EAction::URI>;
using CSoundAction = CActionOfKind<EAction::Sound>;
using CMovieAction = CActionOfKind<EAction::Movie>;
using CHideAction = CActionOfKind<EAction::Hide>;
using CNamedAction = CActionOfKind<EAction::Named>;
using CSubmitFormAction = CActionOfKind<EAction::SubmitForm>;
using CResetFormAction = CActionOfKind<EAction::ResetForm>;
using CImportDataAction = CActionOfKind<EAction::ImportData>;
using CJavaScriptAction = CActionOfKind<EAction::JavaScript>;

inline CAction GetEmptyAction() { return {}; }
// Borrowed from the dictionary; null when it names none.
inline const char* GetActionType(const CObjectPtr& action) { return action["S"]->GetName(); }
// Of the class of its kind; null for any other kind.
std::unique_ptr<CAction> CreateActionHandle(const CObjectPtr& action);

// The script, to be read line by line; null when there is none.
BSE::CObjectPtr<BSE::CTextInputStream> GetJavaScriptReader(const CObjectPtr& action);
// The address that it opens, also by app.launchURL in the first line of a script; empty when there is none.
CTextString GetActionURI(const CAction& action);

// New direct dictionaries, for the caller to store.
CGoToAction CreateGoToAction(const CObjectPtr& destination);
// To the first page of the file that an annotation holds (both indexes from 0), or of the attachment with this name.
CGoToEAction CreateGoToEAction(int pageIndex, int annotationIndex);
CGoToEAction CreateGoToEAction(const BSE::WChar* name);
CURIAction CreateURIAction(const BSE::WChar* address);

}  // namespace PDF
