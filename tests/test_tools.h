// Independent programs as judges of what we write.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

// What the command prints, errors included. The test fails when the command does.
inline std::string RunTool(const std::string& command) {
  std::string output;
  FILE* pipe = popen((command + " 2>&1").c_str(), "r");
  for (int c; (c = fgetc(pipe)) != EOF;) output += static_cast<char>(c);
  EXPECT_EQ(pclose(pipe), 0) << command << "\n" << output;
  return output;
}
