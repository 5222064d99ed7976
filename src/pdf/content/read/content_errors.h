// The codes that interpreters of content streams report. Their texts stand in the error catalog.
#pragma once

#include "bse/error_codes.h"
#include "image/pdf/error_codes.h"

namespace PDF {

enum EContentError : unsigned {
  // Errors of syntax.
  UnexpectedToken = 0x80410501,
  InvalidOperator = 0x80410502,
  WrongOperandCount = 0x80410503,
  OperandStackFault = 0x80410504,
  StringExpected = 0x80410506,
  NameExpected = 0x80410507,
  ArrayExpected = 0x80410508,
  DictionaryExpected = 0x80410509,
  ValueOutOfRange = 0x8041050A,

  // Errors about resources; each has the property "name".
  UnknownFont = 0x8041050B,
  UnknownColorSpace = 0x8041050C,
  UnknownExtGState = 0x8041050D,
  UnknownPattern = 0x8041050E,
  UnknownXObject = 0x8041050F,
  UnreadableXObject = 0x80410515,
  FormContainsItself = 0x8041080E,

  // Other errors.
  StateStackOverflow = 0x80410511,
  StateStackUnderflow = 0x80410321,
  MissingBeginText = 0x80410512,
  MissingEndText = 0x80410513,
  MissingPathStart = 0x80410514,
  MisplacedOperator = 0x8041051A,
  ShortImageData = Code::ShortImageData,
  FeatureNotImplemented = BSE::Code::FeatureNotImplemented,

  // Warnings.
  MissingPathStartWarning = 0x00418514,
  MisplacedOperatorWarning = 0x0041851A,
  MisplacedForConformance = 0x0342851A,
  NumberAbove15Bits = 0x0041831F,
  NumberAbove31Bits = 0x00418320,

  // Information.
  PathNotPainted = 0x00410516,
  EmptyPathPainted = 0x00410518,
};

}  // namespace PDF
