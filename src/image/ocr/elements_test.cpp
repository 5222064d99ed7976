/*
 * Builds a tree of recognised elements and checks that dropping its root destroys the logged
 * fragments, in the order in which their words were added.
 */
#include <gtest/gtest.h>

#include "image/ocr/engine.h"

namespace TIFF {
namespace {

struct CLoggedFragment : COcrTextFragment {
  CLoggedFragment(std::string& log, char name) : log(log), name(name) {}
  ~CLoggedFragment() override { log += name; }

  std::string& log;
  char name;
};

template <class Child, class Parent>
Child& AddChild(Parent& parent) {
  auto* child = new Child;
  parent.children.emplace_back(child);
  return *child;
}

TEST(OcrElements, DieWithTheirRootInReadingOrder) {
  std::string log;
  auto* section = new COcrPageSection;
  std::unique_ptr<IOcrElement> root(section);
  auto& heading = AddChild<COcrHeading>(AddChild<COcrText>(AddChild<COcrIncut>(AddChild<COcrIncutGroup>(*section))));
  // Leaves an empty child ahead of the words, so that destruction has to cope with a null pointer
  // too.
  heading.children.emplace_back();
  for (const char name : {'a', 'b', 'c'})
    AddChild<COcrWord>(heading).children.emplace_back(new CLoggedFragment(log, name));
  root = nullptr;
  EXPECT_EQ(log, "abc");
}

}  // namespace
}  // namespace TIFF
