// The references of a value, in the order in which the linearizer follows them. An object that many pages share is
// walked for each of them; with its route at hand it is read only once.
#pragma once

#include <cstdint>
#include <vector>

class PDValue;

struct PDLStep {
  enum Action : uint8_t {
    Follow,
    FollowFirst,  // "First" and "Next" of the object's own dictionary, which chain the items of an outline
    FollowNext,
    FollowP,  // in an annotation its page
    Note,     // a way back, "Parent" or "Prev": not followed
    Defer,    // the next `number` steps are an "XObject" dictionary, which waits for the page's content
    Resume,   // with the dictionary that waits
  };

  bool IsReference() const { return action < Defer; }

  int32_t number = 0;
  Action action = Follow;
  bool inResources = false;
  bool leavesStructure = false;  // below "P" or "Pg", which lead up and out of the structure tree
};

using PDLRoute = std::vector<PDLStep>;

PDLRoute MakeRoute(const PDValue& value);
