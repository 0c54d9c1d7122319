// The updates that the maker's server offers, read from its information file.
#pragma once

#include <QDate>
#include <QString>

#include <vector>

enum TUpdateKind { wuSetup = 1, wuHelp, wuHandbook };

struct TUpdateItem {
    TUpdateKind Kind;
    int HelpIndex; // number of the help file's language - 1; -1 for the setup
    QString Address, Version, Size;
    QDate WebDate;
    QDate LocalDate; // invalid if the file isn't installed

    QString Name() const; // translated
    QString FileName() const;
    // The name must contain no folder and no "..". Help files must end in ".html" and handbooks in
    // ".pdf", so that they can't be unsigned programs.
    bool HasSafeFileName() const;
    bool IsNewer() const { return WebDate.isValid() && LocalDate < WebDate; }
};

// Returns the setup, then help files and handbooks. Returns nothing if `infoFile` is missing.
std::vector<TUpdateItem> ReadUpdateList(const QString& infoFile);
