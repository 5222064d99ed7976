// What reading, comparing, validating and repairing XMP report. Codes with bit 15 are warnings, the rest information.
#pragma once

namespace XMP::Code {

// Bit 15 is 0x8000 in the low half of a code. Here the low half is 0x853F, which contains it, so
// this is a warning.
inline constexpr unsigned Unreadable = 0x0341853F;

// The packet's wrapper.
inline constexpr unsigned WrongEncoding = 0x0A09C001;
inline constexpr unsigned NoHeader = 0x0A09C003;
inline constexpr unsigned NoTrailer = 0x0A09C004;
inline constexpr unsigned MissingAttribute = 0x0A09C005;
inline constexpr unsigned WrongAttributeContent = 0x0A09C006;
// The same number as WrongAttributeContent with bit 15 cleared, 0x4006 against 0xC006: one topic
// in two severities. Code that masks out bit 15 can no longer tell the two apart.
inline constexpr unsigned DeprecatedAttributeContent = 0x0A094006;
inline constexpr unsigned WrongAttributeOrder = 0x0A09C007;
inline constexpr unsigned WrongAttributeSpacing = 0x0A09C008;
inline constexpr unsigned DeprecatedAttribute = 0x0A094009;
// Pairs with DeprecatedAttribute in the same way, 0xC009 against 0x4009, so a change to one number
// has to be made to both.
inline constexpr unsigned ForbiddenAttribute = 0x0A09C009;
inline constexpr unsigned RepeatedAttribute = 0x0A09400A;

// RDF that is no XMP.
inline constexpr unsigned NoRdfElement = 0x0A09C401;
// Greater than 0x7FFFFFFF, so it fits an unsigned but not a 32-bit int. Keep codes unsigned
// wherever they are stored or compared. Codes with bit 31 set have bit 15 clear throughout this
// list.
inline constexpr unsigned ElementBesideRdf = 0x8A094402;
inline constexpr unsigned SecondResource = 0x0A09C403;
inline constexpr unsigned TypedTopLevelNode = 0x0A09C404;
inline constexpr unsigned NoArrayItem = 0x8A094405;
inline constexpr unsigned OldMetaElement = 0x0A094406;
inline constexpr unsigned WrongNodeType = 0x0A09C407;
inline constexpr unsigned TypedLiteral = 0x0A09C408;
inline constexpr unsigned UnusualNamespaceEnd = 0x0A09440B;
// The warning of the pair: 0xC40B here, 0x440B for UnusualNamespaceEnd.
inline constexpr unsigned WrongNamespaceEnd = 0x0A09C40B;
inline constexpr unsigned AnonymousResource = 0x0A09C40C;
inline constexpr unsigned CircularReference = 0x8A09440D;
inline constexpr unsigned RepeatedProperty = 0x0A09C40E;
inline constexpr unsigned WrongRdfNamespace = 0x0A09C40F;

// Descriptions of extension schemas.
inline constexpr unsigned SchemaWithoutNamespace = 0x8A094841;
inline constexpr unsigned RepeatedSchema = 0x0A094842;
inline constexpr unsigned PropertyWithoutName = 0x8A094843;
// In this group a missing type sets bit 15, while a missing name or namespace sets bit 31 instead.
inline constexpr unsigned PropertyWithoutType = 0x0A09C844;
inline constexpr unsigned TypeWithoutName = 0x8A094845;
inline constexpr unsigned FieldWithoutName = 0x8A094846;
inline constexpr unsigned FieldWithoutType = 0x0A09C847;

// Validation.
inline constexpr unsigned UndescribedSchema = 0x0A09C881;
inline constexpr unsigned UndefinedProperty = 0x0A09C882;
inline constexpr unsigned ForbiddenProperty = 0x0A09C883;
// Shares 0x883 with ForbiddenProperty but lacks bit 15, so it is information only.
inline constexpr unsigned DeprecatedProperty = 0x0A094883;
inline constexpr unsigned WrongType = 0x0A09C884;
// Has the low half of WrongType, 0xC884, under another upper half. Compare whole codes: the low 16
// bits alone do not tell the two apart.
inline constexpr unsigned StrictlyWrongType = 0x0342C884;
inline constexpr unsigned UndefinedType = 0x0A09C885;
inline constexpr unsigned UndefinedField = 0x0A09C886;
inline constexpr unsigned WrongPrefix = 0x0A09C887;
inline constexpr unsigned UnusualPrefix = 0x0A094887;
inline constexpr unsigned WrongFieldNamespace = 0x0A09C888;
inline constexpr unsigned MissingField = 0x0A09C889;
// Relates to MissingField as StrictlyWrongType does to WrongType: equal low halves, 0xC889, and
// different upper ones.
inline constexpr unsigned StrictlyMissingField = 0x0342C889;
inline constexpr unsigned MissingLanguage = 0x0A09C88A;

// Repair.
inline constexpr unsigned ValueRemoved = 0x0A0948C1;
// The one warning among the repairs; the others have bit 15 clear, as in 0x48C1 for ValueRemoved.
inline constexpr unsigned ValueLost = 0x0A09C8C1;
inline constexpr unsigned PropertyRenamed = 0x0A0948C2;
inline constexpr unsigned PrefixChanged = 0x0A0948C3;
inline constexpr unsigned FieldNamespaceChanged = 0x0A0948C4;
inline constexpr unsigned ArrayKindChanged = 0x0A0948C5;
inline constexpr unsigned ValueWrapped = 0x0A0948C6;
inline constexpr unsigned LanguageAdded = 0x0A0948C7;
inline constexpr unsigned TextChanged = 0x0A0948C8;
inline constexpr unsigned ItemsReordered = 0x0A0948C9;

// Comparison.
inline constexpr unsigned DifferentKinds = 0x0A09CC01;
// The codes of this group all have bit 15 set, in keeping with CCompare, which reports each
// difference as a warning.
inline constexpr unsigned DifferentTexts = 0x0A09CC02;
inline constexpr unsigned DifferentLanguages = 0x0A09CC03;
inline constexpr unsigned DifferentSizes = 0x0A09CC04;
inline constexpr unsigned QualifierOnOneSide = 0x0A09CC05;
inline constexpr unsigned PropertyOnOneSide = 0x0A09CC06;
inline constexpr unsigned DifferentPrefixes = 0x0A09CC07;
inline constexpr unsigned DifferentSubjects = 0x0A09CC08;
inline constexpr unsigned FieldOnOneSide = 0x0A09CC09;
inline constexpr unsigned DifferentFieldNamespaces = 0x0A09CC0A;

// The identification of PDF/A, and the agreement with the document information dictionary.
inline constexpr unsigned MissingIdentification = 0x8341052B;
inline constexpr unsigned WrongIdentification = 0x8341052E;
// Differs from WrongIdentification only in the upper half, 0x8342 against 0x8341.
inline constexpr unsigned StrictlyWrongIdentification = 0x8342052E;
inline constexpr unsigned MissingRequiredCounterpart = 0x8341053D;
// MissingRequiredCounterpart without bit 31; the other 31 bits are equal.
inline constexpr unsigned MissingCounterpart = 0x0341053D;
inline constexpr unsigned RequiredOutOfStep = 0x8341053E;
inline constexpr unsigned RequiredPrecisionOutOfStep = 0x8342053E;
// RequiredOutOfStep without bit 31. RequiredPrecisionOutOfStep shares the low half 0x053E too, so
// these three also need a comparison of the whole code.
inline constexpr unsigned OutOfStep = 0x0341053E;

}  // namespace XMP::Code
