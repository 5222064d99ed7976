/*
 * Checks the command line, looks up the named road in the table that the roads fill before main
 * starts, and runs it with an SJob made of the arguments and the password.
 */
#include <cstdio>
#include <cstdlib>

#include "bse/error_handler.h"
#include "tools/exercise/road.h"

int main(int count, char** arguments) {
  const auto& roads = EXERCISE::CRoad::All();
  // The count includes the program's name, so 4 means no option. Exit code 2 stands for wrong
  // usage, 1 for a road that failed.
  if (count < 4 || count > 5 || !roads.contains(arguments[1])) {
    std::fputs("usage: exercise ROAD IN OUT [OPTION]\nroads:", stderr);
    for (const auto& [name, run] : roads) std::fprintf(stderr, " %s", name.c_str());
    std::fputs("\n", stderr);
    return 2;
  }
  BSE::CConsoleErrorHandler errors(2, false);
  const char* password = std::getenv("PDF_PASSWORD");
  const EXERCISE::SJob job = {arguments[2], arguments[3], count == 5 ? arguments[4] : "", password ? password : "",
                              &errors};
  if (EXERCISE::CRoad::Run(arguments[1], job)) return 0;
  std::fprintf(stderr, "%s failed (0x%08X)\n", arguments[1], errors.GetLastCode());
  return 1;
}
