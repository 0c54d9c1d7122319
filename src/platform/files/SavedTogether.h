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

    // For IniFile. Only the main thread may use this class.
    // Returns std::nullopt if the file has to be read from the disk.
    static std::optional<QByteArray> Content(const QString& fileName);
    // Returns false if no such object exists. The caller must write the file then.
    static bool Take(const QString& fileName, const QByteArray& content);
};
