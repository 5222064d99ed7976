#include "bse/limits.h"
