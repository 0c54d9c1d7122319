// What a closing window remembers: many small settings, most of them in the same file.
//
//     TSavedTogether settings;
//     … IniFile::Save, any number of times
//
// At the end of the outermost one each file is written once, and nobody waits until it is on the
// disk. Before, every IniFile of the program finds the new settings here. A failure goes to the
// log.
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

    // For IniFile. Only the main thread saves together.
    static std::optional<QByteArray> Content(const QString& fileName); // none: it is as on the disk
    // False: write it yourself.
    static bool Take(const QString& fileName, const QByteArray& content);
};
