// Look-up tables between CMYK and Lab in the form of ICC profiles (type lut16).
#pragma once

#include <string>

#include "doc/cms/cms.h"

namespace DOC {

// The Lab colours of ink mixtures after a Neugebauer table, on a grid with `grid` points for each ink.
std::string CreateInksToLab(const SNeugebauerTable& inks, int grid);
// The way back by the plain formula, with as much black as possible.
std::string CreateLabToInks(int grid);

// The tables of the built-in CMYK profile.
std::string GetBuiltInCMYKToLab();
std::string GetBuiltInLabToCMYK();

}  // namespace DOC
