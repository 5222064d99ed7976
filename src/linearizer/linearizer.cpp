#include "linearizer/linearizer.h"

#include "linearizer/linearized_output.h"

namespace {

// `openInput` takes a password.
PDLResult LinearizeWith(PDLInput& input, const std::function<bool(const PDString&)>& openInput,
                        const std::function<bool(PDLOutput&)>& openOutput, const PDLSettings& settings) {
  auto isLocked = [&] { return input.HasEncryptEntry() && !input.IsEncrypting(); };
  bool isOpen = openInput(settings.user);
  if (isLocked() && !settings.owner.empty()) isOpen = openInput(settings.owner);
  if (isLocked()) return PDLResult::WrongPassword;
  if (!isOpen) return PDLResult::CannotOpen;
  if (input.GetPageCount() <= 0) return PDLResult::NoPages;
  if (!input.Analyze()) return PDLResult::Failed;
  if (!input.IsSuitable()) return PDLResult::Unsuitable;
  if (input.GetPageCount() == 0) return PDLResult::NoPages;

  PDLOutput output;
  if (!openOutput(output)) return PDLResult::CannotCreate;
  output.TakeIdentifier(input);
  if (!input.IsEncrypting() && (!settings.user.empty() || !settings.owner.empty() || settings.permissions != -1)) {
    output.SetPermissions(settings.permissions);
    if (settings.keyBits) output.SetSecurityLevel(settings.keyBits);
    if (!output.SetOwnerPassword(settings.owner) || !output.SetUserPassword(settings.user)) return PDLResult::Failed;
  }
  const bool isWritten = output.Linearize(input, true);
  return output.Close() && isWritten ? PDLResult::Done : PDLResult::Failed;
}

}  // namespace

PDLResult LinearizeFile(const char* saved, const char* result, const PDLSettings& settings) {
  PDLInput input;
  return LinearizeWith(
      input, [&](const PDString& password) { return input.OpenFile(saved, PDFile::SkipStreamData, password); },
      [&](PDLOutput& output) { return output.OpenForWriting(result); }, settings);
}

PDLResult LinearizeChannel(PDFIO& saved, PDFIO& result, const PDLSettings& settings) {
  PDLInput input;
  const auto openInput = [&](const PDString& password) {
    return input.OpenFrom(saved, PDFile::SkipStreamData, password);
  };
  const auto openOutput = [&](PDLOutput& output) {
    output.OpenForWritingTo(result);
    return true;
  };
  return LinearizeWith(input, openInput, openOutput, settings);
}

PDLResult LinearizeMemory(const uint8_t* saved, int64_t length, PDFIO& result, const PDLSettings& settings) {
  PDMemoryIO memory(saved, length);
  return LinearizeChannel(memory, result, settings);
}
