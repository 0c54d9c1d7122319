// Combines the writes of many small settings, most of them in the same file, when a window closes:
//
//     TSaveBatch settings;
//     … IniFile::Save, any number of times
//
// When the outermost object is deleted, each file is written once. Nobody waits until it is on the
// disk. Until then, every IniFile of the program reads the new settings from here. Errors are only
// logged.
#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

class TSaveBatch {
public:
    TSaveBatch();
    ~TSaveBatch();
    TSaveBatch(const TSaveBatch&) = delete;
    TSaveBatch& operator=(const TSaveBatch&) = delete;

    // For IniFile, on the main thread only. Returns std::nullopt if the file is as on the disk.
    static std::optional<QByteArray> PendingContent(const QString& fileName);
    // Returns false if no TSaveBatch exists: write the file yourself.
    static bool AddIfActive(const QString& fileName, const QByteArray& content);
};
