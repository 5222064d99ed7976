#pragma once

// The product's version as callers see it.
#define VORLUX_VERSION_TEXT "6.27.17.0"
