// Combines the writes of many small settings, most of them in the same file, when a window closes:
//
//     TSaveBatch settings;
//     … IniFile::Save, any number of times
//
// Until the outermost object is deleted, every IniFile reads the new settings from here. Then each
// file is written once, without waiting for the disk. Errors are only logged.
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

    // For IniFile, on the main thread only. Returns std::nullopt if the file has no pending
    // changes.
    static std::optional<QByteArray> PendingContent(const QString& fileName);
    // Returns false if no TSaveBatch exists: write the file yourself.
    static bool AddIfActive(const QString& fileName, const QByteArray& content);
};
