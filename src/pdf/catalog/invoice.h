// Electronic invoices in XML, as PDF/A-3 documents carry them: ZUGFeRD, Factur-X and XRechnung.
// CDocument::AddInvoice attaches one.
#pragma once

#include <string>

namespace PDF {

class CEmbeddedFile;
class CXMPEnvironment;

// A set of profiles has one bit for each, from the smallest profile of a standard to its largest.
enum EInvoiceProfiles : unsigned {
  Zugferd10Profiles = 0x7,      // BASIC, COMFORT, EXTENDED
  Zugferd20Profiles = 0xF8,     // MINIMUM, BASIC WL, BASIC, EN 16931, EXTENDED
  FacturXProfiles = 0x1F00,     // the same five
  Zugferd21Profiles = 0x3E000,  // the same five
  XRechnungProfile = 0x40000,
  AllInvoiceProfiles = 0x7FFFF
};

// The profiles that the XML can be of; 0 when it is no invoice. `guideline` receives the identifier that it names.
unsigned RecognizeInvoice(CEmbeddedFile& file, CXMPEnvironment& environment, std::u16string& guideline);
// "zf", "fx", "zf2en", "fx1bas" and so on; 0 for an unknown name.
unsigned ParseInvoiceProfile(const char* name);
// Factur-X goes before ZUGFeRD, and its later version before the earlier ones. 0 unless that leaves exactly one.
unsigned SelectInvoiceProfile(unsigned profiles);

}  // namespace PDF
