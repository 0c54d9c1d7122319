// Combines the writes of many small settings, most of them in the same file, when a window closes:
//
//     TSavedTogether settings;
//     … IniFile::Save, any number of times
//
// When the outermost object is deleted, each file is written once. Nobody waits until it is on the
// disk. Until then, every IniFile of the program reads the new settings from here. Errors are only
// logged.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

class TSavedTogether {
public:
    TSavedTogether();
    ~TSavedTogether();
    TSavedTogether(const TSavedTogether&) = delete;
    TSavedTogether& operator=(const TSavedTogether&) = delete;

    // For IniFile, on the main thread only. Returns std::nullopt if the file is as on the disk.
    static std::optional<QByteArray> Content(const QString& fileName);
    // Returns false if no TSavedTogether exists: write the file yourself.
    static bool Take(const QString& fileName, const QByteArray& content);
};
