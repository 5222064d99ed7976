/*
 * Keeps an account of work, processor time and memory room for each thread, and refuses or throws
 * once it is used up. A CWorkLimit saves the account it finds, puts its own in place and brings
 * the old one back at its end, so limits nest like scopes and must end in reverse order. Running
 * out of time or room sets the work to -1, which leaves one value to test.
 */
#include "bse/work_limit.h"

#include <algorithm>
#include <atomic>
#include <ctime>
#include <exception>
#include <utility>

#include "bse/error_codes.h"
#include "bse/error_context.h"

namespace BSE {

namespace {

constexpr double WorkForEachSecond = 1e9, WorkForEachByte = 10000, WorkForEachRaster = 5e9;
constexpr double LeastRoom = 512 << 20, RoomForEachByte = 256;
constexpr double UsualPixels = 2.2e6;  // A4 at 150 dpi
constexpr int ReserveShare = 8, PatienceShare = 8;

// What sanitizers add to the time is not the file's fault.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr int Slowness = 10;
#else
constexpr int Slowness = 1;
#endif

constinit std::atomic<double> AllowedSeconds = CWorkLimit::UsualSeconds;

int64_t ReadClock(clockid_t clock) {
  timespec time = {};
  clock_gettime(clock, &time);
  return time.tv_sec * int64_t(1e9) + time.tv_nsec;
}

// The bound of 1e18 comes before the cast, because converting a double beyond the range of int64_t
// is undefined.
int64_t ToAllowance(double amount) { return static_cast<int64_t>(std::min(amount, 1e18)); }

void ThrowUsedUp() {
  // A second exception that left a destructor during unwinding would end the process.
  if (std::uncaught_exceptions() > 0) return;  // something is being taken down already
  Throw(new CError(Code::TaskFailed, "name", "Reading", "message", "the file asks for too much work"));
}

}  // namespace

// By now m_outer has been initialised through GetAccount, which charged the time so far to the
// outer task. With 120 seconds, 1,000,000 bytes and 4.4e6 pixels there are 2 rasters, and the work
// is 1.2e11 + 2e10 + 5e9 = 1.45e11.
CWorkLimit::CWorkLimit(int64_t fileBytes, int64_t pixels) {
  const double rasters = std::max(pixels / UsualPixels, 1.0);
  const int64_t work = ToAllowance(AllowedSeconds * WorkForEachSecond + WorkForEachByte * fileBytes * rasters +
                                   WorkForEachRaster * (rasters - 1));
  const int64_t room = ToAllowance((LeastRoom + RoomForEachByte * fileBytes) * rasters);
  s_account = {work, work / ReserveShare, room, false, work / PatienceShare, work / PatienceShare / 2, work, 0};
}

CWorkLimit::~CWorkLimit() {
  SpendTime();  // which is not the outer task's
  s_account = m_outer;
}

CWorkLimit::SAccount CWorkLimit::GetAccount() {
  SpendTime();
  return s_account;
}

// The thread's own clock is asked through the kernel, which takes longer than many a call that spends. The coarse one
// tells whether it is worth it.
bool CWorkLimit::LookAtClock() {
  constexpr int CallsBetween = 64;
  constexpr int64_t TimeBetween = 10'000'000;
  static constinit thread_local int64_t s_lastLook = 0;

  s_account.callsToLook = CallsBetween;
  const int64_t now = ReadClock(CLOCK_MONOTONIC_COARSE);
  if (now - s_lastLook >= TimeBetween) {
    s_lastLook = now;
    SpendTime();
  }
  return !IsUsedUp();
}

void CWorkLimit::SpendTime() {
  static constinit thread_local int64_t s_spent = 0;

  // The exchange moves the mark forward, so no time is charged twice, whichever account is in
  // place.
  const int64_t now = ReadClock(CLOCK_THREAD_CPUTIME_ID), used = (now - std::exchange(s_spent, now)) / Slowness;
  if (IsUsedUp())
    s_account.patience -= used;
  else if ((s_account.time -= used) < 0)
    s_account.work = -1;
}

void CWorkLimit::AllowFor(int64_t size) {
  if (IsUsedUp()) return;
  // The sums stop at INT64_MAX, which an account without a limit may already hold.
  for (int64_t* left : {&s_account.work, &s_account.time})
    *left += std::min(ToAllowance(WorkForEachByte * size), INT64_MAX - *left);
  s_account.room += std::min(ToAllowance(RoomForEachByte * size), INT64_MAX - s_account.room);
}

void CWorkLimit::SetSeconds(double seconds) { AllowedSeconds = seconds; }

void CWorkLimit::ReportLoss(IErrorContext* context, const char* task) {
  ReportError(context, new CError(Code::TaskFailed, "name", task, "message",
                                  "the file asks for too much work, and parts of it are left out"));
}

bool CWorkLimit::HasRoomFor(int64_t bytes) {
  if (bytes > s_account.room) s_account.work = -1;
  return !IsUsedUp();
}

void CWorkLimit::RequireRoomFor(int64_t bytes) {
  if (!HasRoomFor(bytes)) ThrowUsedUp();
}

// Each time it throws, whoever cleans up behind gets half as much as before.
void CWorkLimit::TakePatience(int64_t work) {
  if ((s_account.patience -= work) >= 0) return;
  s_account.patience = s_account.nextPatience;
  s_account.nextPatience /= 2;
  ThrowUsedUp();
}

void CWorkLimit::Run(const std::function<void()>& task) const {
  try {
    task();
  } catch (const CContextError* error) {
    // Errors are thrown as pointers, so the one that is swallowed has to be deleted here.
    if (error->GetCode() != Code::TaskFailed || !IsUsedUp()) throw;
    DeleteError(error);
  }
}

bool CWorkLimit::UseReserve() {
  if (s_account.reserve == 0) return false;
  NoteLoss();
  // Time is raised as well, or the next look at the clock would use up the work again. The loss
  // was noted first because WasReached could no longer tell it from the work.
  s_account.time = std::max(s_account.time, s_account.reserve);
  s_account.work = std::exchange(s_account.reserve, 0);
  return true;
}

bool CWorkLimit::TakeRoom(int64_t bytes) {
  if (!HasRoomFor(bytes)) return false;
  s_account.room -= bytes;
  return true;
}

bool CWorkLimit::CRoom::Take(int64_t bytes) {
  if (!TakeRoom(bytes)) return false;
  // The destructor gives the sum back to the account then in place, so a CRoom has to end in the
  // same thread and under the same limit.
  m_bytes += bytes;
  return true;
}

// Keeps 256 MiB free: with 300 MiB left, 40 are granted and 50 are not. The test comes first, as a
// failing Take would use up the work.
bool CWorkLimit::CRoom::TakeSpare(int64_t bytes) { return bytes <= s_account.room - LeastRoom / 2 && Take(bytes); }

}  // namespace BSE
