// Independent programs as judges of what we write.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

// What the command prints, errors included; "failed" follows when its status is not 0.
inline std::string TryTool(const std::string& command) {
  std::string output;
  FILE* pipe = popen((command + " 2>&1").c_str(), "r");
  for (int c; (c = fgetc(pipe)) != EOF;) output += static_cast<char>(c);
  return pclose(pipe) == 0 ? output : output + "failed";
}

// The same, but the test fails when the command does.
inline std::string RunTool(const std::string& command) {
  const std::string output = TryTool(command);
  EXPECT_FALSE(output.ends_with("failed")) << command << "\n" << output;
  return output;
}
