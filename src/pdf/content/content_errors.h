// The codes that interpreters of content streams report. Their texts stand in the error catalog.
#pragma once

namespace PDF {

enum EContentError : unsigned {
  // Errors of syntax.
  kUnexpectedToken = 0x80410501,
  kInvalidOperator = 0x80410502,
  kWrongOperandCount = 0x80410503,
  kOperandStackFault = 0x80410504,
  kStringExpected = 0x80410506,
  kNameExpected = 0x80410507,
  kArrayExpected = 0x80410508,
  kDictionaryExpected = 0x80410509,
  kValueOutOfRange = 0x8041050A,

  // Errors about resources; each has the property "name".
  kUnknownFont = 0x8041050B,
  kUnknownColorSpace = 0x8041050C,
  kUnknownExtGState = 0x8041050D,
  kUnknownPattern = 0x8041050E,
  kUnknownXObject = 0x8041050F,
  kUnreadableXObject = 0x80410515,
  kFormContainsItself = 0x8041080E,

  // Other errors.
  kStateStackOverflow = 0x80410511,
  kStateStackUnderflow = 0x80410321,
  kMissingBeginText = 0x80410512,
  kMissingEndText = 0x80410513,
  kMissingPathStart = 0x80410514,
  kMisplacedOperator = 0x8041051A,
  kShortImageData = 0x80410218,
  kFeatureNotImplemented = 0x80300050,

  // Warnings.
  kMissingPathStartWarning = 0x00418514,
  kMisplacedOperatorWarning = 0x0041851A,
  kMisplacedForConformance = 0x0342851A,
  kNumberAbove15Bits = 0x0041831F,
  kNumberAbove31Bits = 0x00418320,

  // Information.
  kPathNotPainted = 0x00410516,
  kEmptyPathPainted = 0x00410518,
};

}  // namespace PDF
