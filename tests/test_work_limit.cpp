// Programs that feed the library hostile files are linked with this: they don't wait minutes for each.
#include "bse/work_limit.h"

namespace {

[[gnu::constructor]] void ShortenWorkLimit() { BSE::CWorkLimit::SetSeconds(5); }

}  // namespace
