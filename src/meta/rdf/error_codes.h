// What can be wrong with RDF/XML.
#pragma once

namespace RDF::Code {

inline constexpr unsigned NotImplemented = 0x8A090001;
inline constexpr unsigned ItemAsAttribute = 0x8A090002;
inline constexpr unsigned RemovedFeature = 0x8A090003;
inline constexpr unsigned NotAllowed = 0x0A098004;
// Covers rdf:about used as a property element and rdf:li used as a node inside a property.
inline constexpr unsigned ReservedName = 0x8A090005;
inline constexpr unsigned UnknownName = 0x0A090006;
// For a node that is named twice, as by rdf:about and a plain about together.
inline constexpr unsigned SecondIdentifier = 0x0A098007;
inline constexpr unsigned UnknownParseType = 0x8A090008;
// For a property element such as a bare <p/>, which could form no full URI.
inline constexpr unsigned PropertyWithoutNamespace = 0x0A090009;
inline constexpr unsigned InvalidUri = 0x8A09000A;
inline constexpr unsigned UnqualifiedAttribute = 0x0A09000B;

}  // namespace RDF::Code
