/*
 * Finds the character collection that belongs to a predefined CMap and converts collections from
 * and to their PDF dictionaries. The lookup goes through a fixed table of CMap names and takes the
 * version of the document into account.
 */
#include "pdfdoc/fonts/cid_system.h"

#include "bse/system/trace.h"
#include "pdf/file/conformance.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {
namespace {

// The arrays just hold the longest entries with their final zero: 15 letters for a name and 8 for
// an ordering. A longer entry needs a larger array.
struct SCMapSystem {
  char name[16];  // without the letter for the direction of writing
  bool hasVertical;
  char ordering[9];
  int8_t supplement;
  // Equals supplement unless a row gives a fifth value.
  int8_t earlySupplement = supplement;  // before PDF 1.4
};

// clang-format off
constexpr SCMapSystem CMapSystems[] = {
    {"Identity-", true, "Identity", 0},
    {"GB-EUC-", true, "GB1", 0}, {"GBpc-EUC-", true, "GB1", 0}, {"GBK-EUC-", true, "GB1", 2},
    {"GBKp-EUC-", true, "GB1", 2}, {"GBK2K-", true, "GB1", 4}, {"UniGB-UCS2-", true, "GB1", 4, 2},
    {"UniGB-UTF16-", true, "GB1", 4},
    {"B5pc-", true, "CNS1", 0}, {"ETen-B5-", true, "CNS1", 0}, {"ETenms-B5-", true, "CNS1", 0},
    {"CNS-EUC-", true, "CNS1", 0}, {"HKscs-B5-", true, "CNS1", 3}, {"UniCNS-UCS2-", true, "CNS1", 3, 0},
    {"UniCNS-UTF16-", true, "CNS1", 4},
    {"83pv-RKSJ-", false, "Japan1", 1}, {"90pv-RKSJ-", false, "Japan1", 1}, {"Add-RKSJ-", true, "Japan1", 1},
    {"EUC-", true, "Japan1", 1}, {"", true, "Japan1", 1}, {"90ms-RKSJ-", true, "Japan1", 2},
    {"90msp-RKSJ-", true, "Japan1", 2}, {"Ext-RKSJ-", true, "Japan1", 2}, {"UniJIS-UCS2-", true, "Japan1", 4, 2},
    {"UniJIS-UCS2-HW-", true, "Japan1", 4, 2}, {"UniJIS-UTF16-", true, "Japan1", 5},
    {"KSC-EUC-", true, "Korea1", 0}, {"KSCpc-EUC-", false, "Korea1", 0}, {"KSCms-UHC-", true, "Korea1", 1},
    {"KSCms-UHC-HW-", true, "Korea1", 1}, {"UniKS-UCS2-", true, "Korea1", 1}, {"UniKS-UTF16-", true, "Korea1", 2},
};
// clang-format on

std::string ReadUtf8(const PDF::CObjectPtr& string) {
  // A text that has no UTF-8 form is read as empty, since a std::string can't be made from null.
  const PDF::CTextString text(string->GetStringValue());
  return text.GetUtf8() ? text.GetUtf8() : "";
}

}  // namespace

DOC::CCidSystemInfo GetCidSystemOfCMap(std::string_view name, unsigned versionCode) {
  for (const SCMapSystem& system : CMapSystems) {
    // The last letter gives the direction, and the rest must equal a row. "UniGB-UCS2-V" finds GB1
    // with supplement 4, or 2 before PDF 1.4. Plain "H" leaves an empty rest, which is the row for
    // Japan1. "90pv-RKSJ-V" finds nothing, as that row has no vertical form. An empty name fails
    // here, before its length is reduced by one.
    if (!(name.ends_with('H') || (name.ends_with('V') && system.hasVertical))) continue;
    if (name.substr(0, name.size() - 1) == system.name)
      return {"Adobe", system.ordering,
              versionCode < PDF::CConformance::Pdf14 ? system.earlySupplement : system.supplement};
  }
  BSE::Trace("E", TraceComponent, "Invalid standard CMap encoding");
  return {"Unknown", "Unknown", 0};
}

DOC::CCidSystemInfo ReadCidSystemInfo(const PDF::CObjectPtr& dictionary) {
  return {ReadUtf8(dictionary["Registry"]), ReadUtf8(dictionary["Ordering"]),
          PDF::GetInteger(dictionary["Supplement"])};
}

PDF::CObjectPtr CreateCidSystemInfo(const DOC::CCidSystemInfo& info) {
  return PDF::MakeDictionary({{"Registry", PDF::MakeString(info.registry.c_str())},
                              {"Ordering", PDF::MakeString(info.ordering.c_str())},
                              {"Supplement", PDF::MakeInteger(info.supplement)}});
}

}  // namespace PDFDOC
