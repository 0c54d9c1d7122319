// A folder for the files of one test; it goes with all its contents.
#pragma once

#include <filesystem>
#include <random>
#include <string>

class TTempFolder {
public:
    TTempFolder()
        : FPath(std::filesystem::temp_directory_path() /
                ("qv-test-" + std::to_string(std::random_device()()))) {
        std::filesystem::create_directory(FPath);
    }
    ~TTempFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(FPath, ignored);
    }
    TTempFolder(const TTempFolder&) = delete;
    TTempFolder& operator=(const TTempFolder&) = delete;

    // The path of a file in it; without a name that of the folder, with "/" at its end.
    std::string operator/(const std::string& name) const { return (FPath / name).generic_string(); }

private:
    const std::filesystem::path FPath;
};
