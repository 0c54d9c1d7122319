// An export library that copies the file and appends ".seen" to the copy's name.
#include <fstream>
#include <string>

extern "C" void ExecuteExportFile(const char* fileName) {
    std::ofstream(std::string(fileName) + ".seen") << std::ifstream(fileName).rdbuf();
}
