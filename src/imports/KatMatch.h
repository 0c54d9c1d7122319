// Which class of a competition or an archive the line of a class list means, and what it may be
// called. What is refused raises ERejected (ImportLine.h).
#pragma once

#include "framework/config/ImportHandler.h"
#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <QSet>

#include <optional>

// How every line of a class begins, behind its empty field.
struct TKatKey {
    enum { fKatNr = 2, fKatKurz, fKatLang };
    TKatKey(const TImportLine& line,
            const TDataSet& katDB); // with the names as that would hold them

    int KatNr; // -1: none
    QString KatKurz, KatLang;
    bool IsRenamed = false; // the class isn't called as its line says
};

class TKatMatch {
public:
    // In the program's own lists the number is sign enough: people correct names there in a
    // spreadsheet. reserved are the numbers that the list gives to its classes.
    TKatMatch(TKarteiTable& katDB, const TImportHandler& settings, bool isOwnList,
              QSet<int> reserved = {})
        : katDB_(katDB),
          settings_(settings),
          isOwnList_(isOwnList),
          reserved_(std::move(reserved)) {}

    // The number that the class has so far, and the table stands on it; none for a new one. The key
    // gets the number and names that it is to have. A short name that another class has is
    // replaced: "IMP12 H21".
    std::optional<int> Find(TKatKey& kat) const;

private:
    std::optional<int> FindKat(const TKatKey& kat) const;
    int ComputeKatNr(const TKatKey& kat, std::optional<int> found) const;
    void UseStoredNames(TKatKey& kat) const;
    void FillMissingNames(TKatKey& kat) const;
    QString UnusedKatKurz(const TKatKey& kat, std::optional<int> self) const;

    TKarteiTable& katDB_;
    const TImportHandler& settings_;
    const bool isOwnList_;
    const QSet<int> reserved_;
};
