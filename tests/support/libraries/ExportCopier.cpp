// An export library: copies the file to its name with ".seen" behind it.
#include <fstream>
#include <string>

extern "C" void ExecuteExportFile(const char* fileName) {
    std::ofstream(std::string(fileName) + ".seen") << std::ifstream(fileName).rdbuf();
}
