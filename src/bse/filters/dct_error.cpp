/*
 * Turns the errors and warnings of libjpeg into CDCTError objects with codes from the error
 * catalog. Init() installs the callbacks: ErrorExit() jumps back into Guard() except for two kinds
 * of error that the library can survive, and EmitMessage() counts warnings and filters them before
 * they are reported. FindDCTMessage() links the two numberings by comparing message texts. The
 * error that ended a Guard() is reported afterwards, by Report().
 */
#include "bse/filters/dct_error.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <string_view>
#include <utility>

#include "bse/error_context.h"
#include "bse/filters/dct_filter.h"
#include "bse/memory_watch.h"
#include "bse/system/trace.h"

namespace BSE {

namespace {

constexpr unsigned MessageBase = 0x8A040000;
constexpr unsigned OtherMessage = 0x8A0F0000;
constexpr int MessageCount = 0x7F;

// Warnings that are only reported when asked for have codes of their own.
constexpr unsigned AdditionalBase = 0x03428900;
enum EAdditional { BadProgression = 0x76, ExtraneousBytes = 0x77, BadHuffmanCode = 0x79, NotSequential = 0x7D };
constexpr bool IsAdditional(int message) {
  return message == BadProgression || message == ExtraneousBytes || message == BadHuffmanCode ||
         message == NotSequential;
}

int SearchCatalog(std::string_view wanted) {
  // Catalog texts read "Error in DCT stream: <text>." or "Warning in DCT stream: <text>."
  for (int number = 1; number < MessageCount; ++number) {
    char16_t row[256];
    if (!GetErrorMessage(MessageBase + static_cast<unsigned>(number), row, std::size(row))) continue;
    size_t length = 0, begin = 0;
    while (row[length]) ++length;
    while (begin < length && row[begin] != ':') ++begin;
    // Skips the colon and the space. Without a colon, begin now lies behind the end, and the
    // length check rejects the row.
    begin += 2;
    // Accepts one more character than wanted, for the full stop.
    if (length < begin + wanted.size() || length > begin + wanted.size() + 1) continue;
    if (std::equal(wanted.begin(), wanted.end(), row + begin,
                   [](char a, char16_t b) { return static_cast<unsigned char>(a) == b || (a == 's' && b == 'S'); }))
      return number;
  }
  return -1;
}

// The number of the message in the error catalog, which counts them differently from the library; -1 without one.
int FindDCTMessage(const jpeg_error_mgr& manager) {
  // Damaged data may have a warning in each row.
  static constinit std::array<std::atomic<int>, 2 * MessageCount> s_found{};
  // Codes outside the library's own table become 0, its entry for unknown messages.
  const int message = manager.msg_code > 0 && manager.msg_code <= manager.last_jpeg_message ? manager.msg_code : 0;
  if (message >= std::ssize(s_found)) return -1;
  // 0 means not searched yet, as the catalog numbers start at 1 and a failed search gives -1. Two
  // threads may search for the same message at once, but they store the same result.
  if (!s_found[message]) s_found[message] = SearchCatalog(manager.jpeg_message_table[message]);
  return s_found[message];
}

bool SupplyHeight(j_common_ptr common, JDIMENSION height) {
  const int fault = common->err->msg_code;
  if (!common->is_decompressor || (fault != JERR_EMPTY_IMAGE && fault != JERR_IMAGE_TOO_BIG)) return false;
  auto* cinfo = reinterpret_cast<j_decompress_ptr>(common);
  auto isSound = [](JDIMENSION size) { return size > 0 && size <= JPEG_MAX_DIMENSION; };
  // Only the height may be at fault. With a bad width or no components the library must not go on,
  // and a height that is already sound is not replaced.
  if (!isSound(height) || !isSound(cinfo->image_width) || cinfo->num_components <= 0 || isSound(cinfo->image_height))
    return false;
  cinfo->image_height = height;
  return true;
}

// The library goes on where this returns.
void ErrorExit(j_common_ptr cinfo) {
  auto* errors = reinterpret_cast<SDCTErrors*>(cinfo->err);
  // Missing rows do not stop jpeg_finish_compress, so a file cut short still gets its end. After
  // SupplyHeight() the library continues with the height just set.
  if (errors->manager.msg_code == JERR_TOO_LITTLE_DATA || SupplyHeight(cinfo, errors->knownHeight)) return;
  if (errors->manager.msg_code == JERR_OUT_OF_MEMORY) CMemoryWatch::NoteRefusal();
  std::longjmp(errors->back, 1);
}

CDCTError* MakeError(j_common_ptr cinfo) {
  char text[JMSG_LENGTH_MAX];
  cinfo->err->format_message(cinfo, text);
  int message = FindDCTMessage(*cinfo->err);
  // Number 0x78 gives 0x8A040078, the additional 0x77 gives 0x03428977, and a message without a
  // number gives 0x8A0F0000.
  unsigned code = message < 0             ? OtherMessage
                  : IsAdditional(message) ? AdditionalBase + static_cast<unsigned>(message)
                                          : MessageBase + static_cast<unsigned>(message);
  return new CDCTError(code, text);
}

void OutputMessage(j_common_ptr cinfo) {
  ReportError(reinterpret_cast<SDCTErrors*>(cinfo->err)->context, MakeError(cinfo));
}

void EmitMessage(j_common_ptr cinfo, int level) {
  auto* errors = reinterpret_cast<SDCTErrors*>(cinfo->err);
  if (level >= 0) {
    // The library goes through all markers that it has kept to add one more.
    constexpr int MostMarkers = 1000;
    // From the 1000th marker on, further APP1 markers are skipped instead of kept. ReadHeader()
    // sets the count back and asks for them again.
    if (cinfo->is_decompressor && errors->manager.msg_code == JTRC_MISC_MARKER && ++errors->markers == MostMarkers)
      Jpeg().jpeg_save_markers(reinterpret_cast<j_decompress_ptr>(cinfo), JPEG_APP0 + 1, 0);
    return;
  }
  // Counts the unreported ones too, because the decoder judges by this number whether rows behind
  // a cut are real.
  ++errors->manager.num_warnings;
  const int warning = errors->manager.msg_code;
  // Drops direct repetitions only: of the warnings A, A, B, A the second is left out.
  if (!errors->context || std::exchange(errors->lastWarning, warning) == warning) return;
  if (errors->additionalWarnings || !IsAdditional(FindDCTMessage(errors->manager))) OutputMessage(cinfo);
}

}  // namespace

jpeg_error_mgr* SDCTErrors::Init(IErrorContext* errorContext, bool withAdditionalWarnings) {
  context = errorContext;
  additionalWarnings = withAdditionalWarnings;
  lastWarning = 0;
  knownHeight = 0;
  markers = 0;
  // Fills in the library's own callbacks, so ours have to be set after it.
  Jpeg().jpeg_std_error(&manager);
  manager.error_exit = ErrorExit;
  manager.emit_message = EmitMessage;
  manager.output_message = OutputMessage;
  return &manager;
}

void SDCTErrors::Report(j_common_ptr cinfo) {
  if (GetErrorHandler(context)) {
    ReportError(context, MakeError(cinfo));
  } else if (CTracer::IsEnabled()) {
    char text[JMSG_LENGTH_MAX];
    manager.format_message(cinfo, text);
    Trace("D", "libjpeg", "%s", text);
  }
}

CDCTError::CDCTError(unsigned code, const char* message) : CError(code), m_message(message) {}

size_t CDCTError::GetMessage(char16_t* buffer, size_t size) const {
  const size_t needed = m_message.size() + 1;
  if (!buffer) return needed;
  if (!size) return 0;
  // The text "abc" needs 4 characters. With room for 3 the buffer gets "ab" and the final 0, and
  // the result is 3.
  const size_t length = std::min(needed, size) - 1;
  std::copy_n(m_message.begin(), length, buffer);
  buffer[length] = 0;
  return length + 1;
}

}  // namespace BSE
