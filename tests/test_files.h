// Files for tests, in a folder that goes when the test is over.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>
#include <sstream>
#include <string>

// The path of one of the project's own files, given from the top of the project.
std::string ProjectFile(const std::string& name);

// Sets an environment variable while it lives.
class CVariable {
public:
  CVariable(const char* name, const std::string& value) : m_name(name) {
    if (const char* before = getenv(name)) m_before = before;
    setenv(name, value.c_str(), true);
  }
  ~CVariable() { m_before ? setenv(m_name, m_before->c_str(), true) : unsetenv(m_name); }

private:
  const char* m_name;
  std::optional<std::string> m_before;
};

class CTestFolder {
public:
  CTestFolder() : m_path((std::filesystem::temp_directory_path() / "vorlux-XXXXXX").string()) {
    mkdtemp(m_path.data());
  }
  ~CTestFolder() { std::filesystem::remove_all(m_path); }

  std::string Path(const std::string& name) const { return m_path + "/" + name; }

  // Returns the path.
  std::string Write(const std::string& name, const std::string& bytes) const {
    std::ofstream(Path(name), std::ios::binary) << bytes;
    return Path(name);
  }
  std::string Read(const std::string& name) const {
    std::ostringstream bytes;
    bytes << std::ifstream(Path(name), std::ios::binary).rdbuf();
    return bytes.str();
  }

private:
  std::string m_path;
};
