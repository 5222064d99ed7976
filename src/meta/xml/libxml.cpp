#include "meta/xml/libxml.h"

#include "bse/system/library.h"
#include "bse/system/trace.h"

namespace XML {
namespace {

bool StartLibXML() {
  BSE::Trace("I", "libxml", "Module initialized.");
  return true;
}

// libxml2 itself is not cleaned up: the host may still need it.
void StopLibXML() { BSE::Trace("I", "libxml", "Module uninitialized."); }

constinit BSE::CLibraryHandle LibXMLHandle(StartLibXML, StopLibXML);

}  // namespace

CLibXML2::CLibXML2() : CLazyLibrary(LIBXML_VERSION < 21400 ? "libxml2.so.2" : "libxml2.so.16", "libxml") {
  xmlInitParser();
  xmlCheckVersion(LIBXML_VERSION);
  BSE::CLibrary::Initialize(LibXMLHandle);
}

const CLibXML2& CLibXML2::Get() {
  static const CLibXML2 library;
  return library;
}

}  // namespace XML
