// A temporary folder for one test, deleted with its contents.
#pragma once

#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <sstream>
#include <string>
#include <vector>

class TTempFolder {
public:
    TTempFolder() : TTempFolder(std::filesystem::temp_directory_path()) {}
    explicit TTempFolder(const std::filesystem::path& parent)
        : FPath(parent / ("qv-test-" + std::to_string(std::random_device()()))) {
        std::filesystem::create_directory(FPath);
    }
    ~TTempFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(FPath, ignored);
    }
    TTempFolder(const TTempFolder&) = delete;
    TTempFolder& operator=(const TTempFolder&) = delete;

    // Returns the path of a file in the folder. For an empty name, returns the folder with "/" at
    // its end.
    std::string operator/(const std::string& name) const { return (FPath / name).generic_string(); }

private:
    const std::filesystem::path FPath;
};

inline std::string ContentOfFile(const std::string& path) { // empty if there is no file
    std::ostringstream bytes;
    bytes << std::ifstream(path, std::ios::binary).rdbuf();
    return bytes.str();
}

// Returns the contents of a folder's files by name, without the journal of open tables.
inline std::map<std::string, std::string> FilesOfFolder(const std::string& folder) {
    std::map<std::string, std::string> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        if (entry.path().extension() != ".jnl")
            files[entry.path().filename().string()] = ContentOfFile(entry.path().string());
    }
    return files;
}

inline std::vector<std::string> FileNamesOfFolder(const std::string& folder) {
    std::vector<std::string> names;
    for (const auto& [name, content] : FilesOfFolder(folder)) names.push_back(name);
    return names;
}
