// What the maker's server offers, as its file of update information says.
#pragma once

#include <QDate>
#include <QString>

#include <vector>

enum TUpdateKind { wuSetup = 1, wuHelp, wuHandbook };

struct TUpdateItem {
    TUpdateKind Kind;
    int HelpIndex; // of its language, one less than the number; -1 for the setup
    QString Address, Version, Size;
    QDate WebDate;
    QDate LocalDate; // invalid when it isn't installed

    QString Name() const; // translated
    QString FileName() const;
    // No folder, no "..", and for help and handbook, which have no signature, their own extension.
    bool HasSafeFileName() const;
    bool IsNewer() const { return WebDate.isValid() && LocalDate < WebDate; }
};

// The setup, then help file and handbook of each language. A missing file offers nothing.
std::vector<TUpdateItem> ReadUpdateList(const QString& infoFile);
