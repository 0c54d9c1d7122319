// Combines many small writes of settings when a window closes:
//
//     TSaveBatch settings;
//     … IniFile::Save, any number of times
//
// The destructor writes each file once, without waiting for the disk, and only logs errors. Until
// then, every IniFile reads the new settings from memory. If batches are nested, only the outermost
// batch writes.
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

    // Returns the content that will be written to the file, or std::nullopt if there is none.
    static std::optional<QByteArray> PendingContent(const QString& fileName);
    // Returns false if no TSaveBatch exists: write the file yourself.
    static bool AddIfActive(const QString& fileName, const QByteArray& content);
};
