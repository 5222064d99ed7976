// How the texts of the built-in value types are written: what validation accepts, and what repair makes of the rest.
#pragma once

#include "meta/schema/value_type.h"

namespace XMP {

enum class EVerdict { Accepted, Wrong, StrictlyWrong };

// StrictlyWrong comes only with `strict`.
EVerdict CheckLiteral(CBuiltinTypeDescription::EKind kind, CTextRef text, bool strict);

struct SNormalText {
  enum EOutcome { Valid, Invalid, Hopeless };  // the last is not kept even where invalid texts are

  EOutcome outcome;
  std::u16string text = {};  // when valid; often what it was
};

// With `completeUuids` a bare UUID that should be a URI becomes one.
SNormalText NormalizeLiteral(CBuiltinTypeDescription::EKind kind, CTextRef text, bool completeUuids);

}  // namespace XMP
