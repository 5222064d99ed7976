// The last stop for work that would never end. Forms that call each other, data packed a million times smaller and
// shapes painted over and over let a few bytes ask for more time than there is in the world. But a heavy page looks
// just like that and must be shown, so the limit lies far beyond both, and a page that reaches it counts as failed.
//
// Whatever can go on for long spends work as it goes, and ends early once there is none left. Work is counted in about
// the nanoseconds that it takes. That is a guess, so now and then it is held against the time that the thread has used
// of its processor, and the larger of the two counts. Waiting is free: a page does not depend on how busy the machine
// is. What a guess must still do is to keep a single call in proportion, since nothing can end it, and to come before
// the call: more than LongWork has the clock looked at.
//
// Every walk through a file takes steps: it asks an array for an element, a dictionary for an entry, the file for an
// object. These count themselves, and end a task that goes on long after its work was used up. So no loop over what a
// file holds can go on for ever, but those that ask the limit themselves end in better order.
#pragma once

#include <cstdint>
#include <functional>

namespace BSE {

class IErrorContext;

// Limits the work of its thread while it lives. Without one there is no limit.
class CWorkLimit {
public:
  static constexpr double UsualSeconds = 120;

  struct SAccount {
    int64_t work, reserve, room;
    bool hasLoss;
    int64_t patience, nextPatience;  // for steps after the work is used up
    int64_t time;                    // of the processor, beside the work
    int callsToLook;                 // at its clock
  };

  // Allows those seconds, and more for large files and rasters.
  explicit CWorkLimit(int64_t fileBytes, int64_t pixels = 0);
  // For a task that goes on after a pause, maybe in another thread, with what it had left.
  explicit CWorkLimit(const SAccount& rest) { s_account = rest; }
  static SAccount GetAccount();
  ~CWorkLimit();
  CWorkLimit(const CWorkLimit&) = delete;
  CWorkLimit& operator=(const CWorkLimit&) = delete;

  // For tests and fuzzers: the seconds of all limits that are made from now on, in any thread.
  static void SetSeconds(double seconds);

  // For a further file that the task turns out to read, or the pixels that it writes: allows more for their size.
  static void AllowFor(int64_t size);

  // Whether something has been left out, and how to tell the caller of the task.
  bool WasReached() const { return IsUsedUp() || s_account.hasLoss; }
  static void ReportLoss(IErrorContext* context, const char* task);
  // Does the task. When a step ends it because of this limit, that is no failure of its own: see WasReached.
  void Run(const std::function<void()>& task) const;

  // False when the work is used up.
  static bool Spend(int64_t work) {
    s_account.work -= work;
    if (--s_account.callsToLook < 0 || work > LongWork) [[unlikely]]
      return LookAtClock();
    return s_account.work >= 0;
  }
  static bool IsUsedUp() { return s_account.work < 0; }
  // For steps: throws TaskFailed once the work has been used up for long.
  static void SpendOnStep(int64_t work) {
    if (!Spend(work)) [[unlikely]]
      TakePatience(work);
  }
  // For what grows with every step, and would fill the memory long before the time is up: asking for more room than
  // there is uses up the work.
  static bool HasRoomFor(int64_t bytes);
  // Takes room for what stays until the task is done. False, and no work is left, when there is not so much.
  static bool TakeRoom(int64_t bytes);
  // Throws TaskFailed when there is no room for so many bytes.
  static void RequireRoomFor(int64_t bytes);
  // Something is left out because of another bound.
  static void NoteLoss() { s_account.hasLoss = true; }
  // Grants a little more, once: the element that has used up the work should not take the rest of the page with it.
  static bool UseReserve();

  // Takes room for as long as it lives, for things of which many may be kept at once.
  class CRoom {
  public:
    CRoom() = default;
    ~CRoom() { s_account.room += m_bytes; }
    CRoom(const CRoom&) = delete;
    CRoom& operator=(const CRoom&) = delete;

    bool Take(int64_t bytes);  // as HasRoomFor
    // For what is kept only to save time: false, and nothing is taken, when that would leave little room for others.
    bool TakeSpare(int64_t bytes);

  private:
    int64_t m_bytes = 0;
  };

private:
  static constexpr int64_t LongWork = 10'000;

  static void TakePatience(int64_t work);
  static bool LookAtClock();  // answers as Spend, and costs next to nothing when it was asked a moment ago
  static void SpendTime();    // what the thread has used since the last time

  static constinit inline thread_local SAccount s_account = {INT64_MAX, 0, INT64_MAX / 2, false, 0, 0, INT64_MAX, 0};

  const SAccount m_outer = GetAccount();
};

}  // namespace BSE
