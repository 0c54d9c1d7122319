// Finds the class to which a line of a class list refers, and the names to store. Throws ERejected
// (ImportLine.h) if the line can't be imported.
#pragma once

#include "framework/config/ImportHandler.h"
#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

#include <QSet>

#include <optional>

// The number and names of a class. Each line of a class list begins with an empty field and these
// three.
struct TKatKey {
    enum { fKatNr = 2, fKatKurz, fKatLang };
    // Converts the names to the form in which katDB stores them.
    TKatKey(const TImportLine& line, const TDataSet& katDB);

    int KatNr; // -1 if the line has none
    QString KatKurz, KatLang;
    bool IsRenamed = false; // the stored name differs from the one in the line
};

class TKatMatch {
public:
    // isOwnList: this program has exported the list. Then class numbers identify the classes, since
    // users may have corrected the names. `reserved` are all class numbers in the list.
    TKatMatch(TKarteiTable& katDB, const TImportHandler& settings, bool isOwnList,
              QSet<int> reserved = {})
        : katDB_(katDB),
          settings_(settings),
          isOwnList_(isOwnList),
          reserved_(std::move(reserved)) {}

    // Moves katDB to the class of `kat`. Returns the stored number of the class, or std::nullopt if
    // the class is new. Fills `kat` with the values to store. If another class has the same short
    // name, `kat` gets a new one, such as "IMP12 H21".
    std::optional<int> Locate(TKatKey& kat) const;

private:
    std::optional<int> LocateKat(const TKatKey& kat) const;
    int KatNrToStoreOrReject(const TKatKey& kat, std::optional<int> foundKatNr) const;
    void MergeStoredNames(TKatKey& kat) const;
    void FillMissingNames(TKatKey& kat) const;
    QString ReplacementKatKurzOrReject(const TKatKey& kat, std::optional<int> ownKatNr) const;

    TKarteiTable& katDB_;
    const TImportHandler& settings_;
    const bool isOwnList_;
    const QSet<int> reserved_;
};
