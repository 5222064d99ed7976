// What can be wrong with the way a file is written: the codes of the error catalog that reading and writing report.
#pragma once

namespace PDF::Code {

// The frame of the file.
inline constexpr unsigned CannotOpen = 0x80410101;
// Each code needs a value of its own: CErrorRecorder puts errors with the same code, page, message
// and file into one record, so two names with one value could merge. The type must be unsigned, as
// 0x80410102 does not fit a signed 32-bit int.
inline constexpr unsigned CannotCreate = 0x80410102;
inline constexpr unsigned CannotSeek = 0x80410103;
inline constexpr unsigned NoHeader = 0x80410104;
inline constexpr unsigned BadVersion = 0x00410106;
inline constexpr unsigned NoEndOfFile = 0x80410108;
inline constexpr unsigned NoStartXRef = 0x8041010A;
// Does not come from reading alone: CFile::CreateObject reports it when it cannot provide an
// object, for instance for a number above CXRefTable::MaxNumber.
inline constexpr unsigned BadXRef = 0x8041010B;
inline constexpr unsigned BadTrailer = 0x8041010E;
// The recorder test relies on this value being above that of NoHeader, since records sorted by key
// are ordered by code first.
inline constexpr unsigned NoRoot = 0x8041010F;
inline constexpr unsigned NeedsRepair = 0x00418114;
inline constexpr unsigned WrongOffset = 0x00418309;
// CXRefTable::GetObject reports this with both generations and still returns the object. It does
// so only when the error handler's threshold is 0.
inline constexpr unsigned WrongGeneration = 0x00410116;

// Saving.
inline constexpr unsigned NotLinearized = 0x03418544;
// Ends in the same three digits as NotLinearized, 544, so the two can only be told apart by the
// whole value.
inline constexpr unsigned LinearizationFailed = 0x83410544;

// Encryption.
inline constexpr unsigned BadEncryptionParameters = 0x8041011C;
inline constexpr unsigned EncryptedPdfA = 0x0341860D;
inline constexpr unsigned WrongPassword = 0x80410112;
inline constexpr unsigned ProprietaryHandler = 0x80410118;
inline constexpr unsigned UnknownAlgorithm = 0x80410119;
inline constexpr unsigned UnknownPayload = 0x8041011D;

// Objects.
inline constexpr unsigned UnknownFilter = 0x80410201;
inline constexpr unsigned NoObjectNumber = 0x80410301;
inline constexpr unsigned NoGeneration = 0x80410302;
inline constexpr unsigned WrongIdentity = 0x80410303;
inline constexpr unsigned NoObjKeyword = 0x80410304;
inline constexpr unsigned EmptyObject = 0x00410305;
inline constexpr unsigned WrongLength = 0x80410306;
inline constexpr unsigned NoEndStream = 0x80410307;
inline constexpr unsigned NoEndObj = 0x80410308;
inline constexpr unsigned NoSuchPage = 0x80410401;
inline constexpr unsigned BadKids = 0x80410403;
inline constexpr unsigned BadMediaBox = 0x80410407;

// The data of streams.
inline constexpr unsigned ProhibitedValue = 0x80410609;
inline constexpr unsigned InvalidColorSpace = 0x83410617;
inline constexpr unsigned MissingJPEGSegment = 0x0041862C;
inline constexpr unsigned InvalidJPEGSegment = 0x8041062D;
// Shares its last two digits, 2D, with InvalidJPEGSegment; the digits before them make the
// difference.
inline constexpr unsigned EmptyJPEGSegment = 0x0342862D;

// JPEG 2000 images.
inline constexpr unsigned JPXWrongChannelCount = 0x00418613;
inline constexpr unsigned JPXAmbiguousColorSpace = 0x00418614;
inline constexpr unsigned JPXInvalidMethod = 0x00418615;
inline constexpr unsigned JPXProhibitedColorSpace = 0x00418617;
inline constexpr unsigned JPXInvalidDepth = 0x00418618;
inline constexpr unsigned JPXUnequalDepths = 0x00418619;
inline constexpr unsigned JPXInvalidOpacity = 0x8041061A;
inline constexpr unsigned JPXDataError = 0x8041061B;
// Ends in 1B like JPXDataError, so code that handles one of them does not catch the other by
// comparing whole values.
inline constexpr unsigned JPXDataWarning = 0x0041861B;

// Character maps.
inline constexpr unsigned WrongValue = 0x80410607;
inline constexpr unsigned CIDTooLarge = 0x8041031E;

// Documents that have no pages to show.
inline constexpr unsigned UnrenderedXFA = 0x80410117;
// The groups here are no number ranges: this value lies between UnknownAlgorithm and
// BadEncryptionParameters. Search the whole list before adding a code.
inline constexpr unsigned IsCollection = 0x8041011A;
inline constexpr unsigned BadRichText = 0x8041080F;
inline constexpr unsigned RichTextRemark = 0x00418810;

// Attachments.
inline constexpr unsigned CannotAddInvoice = 0x80410812;

// Only when a file is checked against a version or a PDF/A level.
inline constexpr unsigned ArrayTooLong = 0x00418310;
inline constexpr unsigned NameTooLong = 0x00418311;
inline constexpr unsigned DictionaryTooLong = 0x00418313;
inline constexpr unsigned StringTooLong = 0x00418317;
inline constexpr unsigned ForbiddenKey = 0x00418608;
inline constexpr unsigned NameNotUtf8 = 0x0041860E;
inline constexpr unsigned Abbreviation = 0x0041862E;
inline constexpr unsigned XRefFieldSeparator = 0x0041810D;
inline constexpr unsigned OddHexString = 0x0341851A;
inline constexpr unsigned DataAfterEndOfFile = 0x0341851B;
inline constexpr unsigned DifferentIDs = 0x0341851C;
inline constexpr unsigned SubsectionSeparator = 0x0341851D;
inline constexpr unsigned SeparatorAfterXRef = 0x0341851E;
inline constexpr unsigned SeparatorAfterStream = 0x0341851F;
inline constexpr unsigned SeparatorBeforeEndStream = 0x03418520;
inline constexpr unsigned SeparatorBeforeGeneration = 0x03418521;
inline constexpr unsigned SeparatorBeforeObj = 0x03418522;
inline constexpr unsigned SeparatorBeforeNumber = 0x03418523;
inline constexpr unsigned SeparatorBeforeEndObj = 0x03418524;
inline constexpr unsigned SeparatorAfterObj = 0x03418525;
inline constexpr unsigned SeparatorAfterEndObj = 0x03418526;
inline constexpr unsigned HasXRefStreams = 0x03418533;
inline constexpr unsigned ExternalStream = 0x03418616;
// Has the last four digits of WrongOffset, 8309, but is a separate code and makes separate
// records.
inline constexpr unsigned WrongXRefStreamOffset = 0x03428309;
// Likewise agrees with BadXRef in 010B only; a test for BadXRef does not match it.
inline constexpr unsigned XRefStreamNumberReused = 0x8342010B;

}  // namespace PDF::Code
