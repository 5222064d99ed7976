// Which objects of other files have a copy in one file, and under which numbers.
#pragma once

#include <memory>
#include <vector>

namespace PDF {

class CFile;

// Numbers of the copies of another file's objects, in pages of 2048; 0 where there is none.
class CObjectMap {
public:
  unsigned Get(int number) const;
  void Set(int number, unsigned value);

private:
  static constexpr int PageSize = 2048;
  std::vector<std::unique_ptr<unsigned[]>> m_pages;
};

class CCopyRegistry {
public:
  struct SSource {
    CFile* file;
    CObjectMap map;
    int index;  // in the order of registering
  };

  // Sources are the files whose objects are copied into this one; targets copy from it.
  void AddSource(CFile* source);
  void AddTarget(CFile* target);
  void RemoveSource(const CFile* source);
  void RemoveTarget(const CFile* target);
  SSource* FindSource(const CFile* source) const;  // null when it is not registered
  // Empties both lists, and makes all in them forget the file that this is the registry of.
  void Leave(CFile* owner);

private:
  std::vector<std::unique_ptr<SSource>> m_sources;
  std::vector<CFile*> m_targets;
  int m_nextIndex = 0;
};

}  // namespace PDF
