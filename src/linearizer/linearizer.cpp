/*
 * Opens a saved PDF with the caller's passwords, sorts its objects and writes them again in
 * linearized order. The three entry points differ in how input and output are opened; they hand
 * that to LinearizeWith, which opens, analyses, creates the output, sets its encryption, writes
 * and closes. A refusal by Analyze comes before the output is created, so such an input leaves no
 * result behind.
 */
#include "linearizer/linearizer.h"

#include "linearizer/linearized_output.h"

namespace {

// `openInput` takes a password.
PDF::ELinearized LinearizeWith(PDLInput& input, const std::function<bool(const PDString&)>& openInput,
                               const std::function<bool(PDLOutput&)>& openOutput, const PDLSettings& settings) {
  auto isLocked = [&] { return input.HasEncryptEntry() && !input.IsEncrypting(); };
  bool isOpen = openInput(settings.user);
  if (isLocked() && !settings.owner.empty()) isOpen = openInput(settings.owner);
  // Asked before isOpen, so that a file that is both locked and not opened is answered with
  // WrongPassword.
  if (isLocked()) return PDF::ELinearized::WrongPassword;
  if (!isOpen) return PDF::ELinearized::CannotOpen;
  if (const PDF::ELinearized result = input.Analyze(); result != PDF::ELinearized::Done) return result;

  PDLOutput output;
  if (!openOutput(output)) return PDF::ELinearized::CannotCreate;
  output.TakeIdentifier(input);
  // The settings encrypt only an input that is not encrypted; otherwise its own encryption is
  // kept. A keyBits of 0 leaves the level as it is.
  if (!input.IsEncrypting() && (!settings.user.empty() || !settings.owner.empty() || settings.permissions != -1)) {
    output.SetPermissions(settings.permissions);
    if (settings.keyBits) output.SetSecurityLevel(settings.keyBits);
    if (!output.SetOwnerPassword(settings.owner) || !output.SetUserPassword(settings.user))
      return PDF::ELinearized::Failed;
  }
  const bool isWritten = output.Linearize(input, true);
  // Close stands first so that it also runs after a failed write; the other way round, the &&
  // would skip it.
  return output.Close() && isWritten ? PDF::ELinearized::Done : PDF::ELinearized::Failed;
}

}  // namespace

PDF::ELinearized LinearizeFile(const char* saved, const char* result, const PDLSettings& settings) {
  PDLInput input;
  return LinearizeWith(
      input, [&](const PDString& password) { return input.OpenFile(saved, PDFile::SkipStreamData, password); },
      [&](PDLOutput& output) { return output.OpenForWriting(result); }, settings);
}

PDF::ELinearized LinearizeChannel(PDFIO& saved, PDFIO& result, const PDLSettings& settings) {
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

PDF::ELinearized LinearizeMemory(const uint8_t* saved, int64_t length, PDFIO& result, const PDLSettings& settings) {
  PDMemoryIO memory(saved, length);
  return LinearizeChannel(memory, result, settings);
}
