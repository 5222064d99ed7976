/*
 * Finds project files below VORLUX_SOURCE_DIR, which must be a string literal.
 */
#include "test_files.h"

std::string ProjectFile(const std::string& name) { return VORLUX_SOURCE_DIR "/" + name; }
