// What can go wrong with JPEG 2000 data. Each value has a text in the catalog.
#pragma once

#include "bse/error.h"

namespace JPX {

enum class EStatus {
  Good = 0,
  TooLarge = -1,
  WriteFailed = -3,
  InvalidComponentCount = -6,
  InvalidWidth = -10,
  InvalidHeight = -11,
  InvalidDepth = -12,
  InvalidTiles = -13,
  InvalidComponentSize = -15,
  InvalidStream = -19,
  CutOff = -50,
  InvalidHeader = -71,
  Fatal = -100,
};

}  // namespace JPX

namespace BSE {

class CJPXError : public CError {
public:
  explicit CJPXError(JPX::EStatus status) : CError(0x8A050000u | (static_cast<unsigned>(status) & 0x7FFFu)) {}
  CJPXError* Clone() const override { return new CJPXError(*this); }
};

}  // namespace BSE
