// Stores the combinations that the lines of a distribution give to runners.
#pragma once

#include "courses/import/ImportStaffeln.h"
#include "courses/import/Varianten.h"
#include "imports/ImportLine.h"

// The standard layout "QV0020" has a line for each runner. The short one, "QV0022", has one for
// each team: behind its start number a combination for each leg.
namespace VerteilungFeld {
constexpr int StartNr = 2;
constexpr int Leg = 9;
constexpr int LegOrder = 10; // 2 is the first extra runner
constexpr int Kombi = 17;
constexpr int Family = 18; // only from IOF XML 3.0
constexpr int Posten = 20; // only in the program's own list: "S;31;32;Z"
} // namespace VerteilungFeld

// What a file writes for a variant in simple mode. On normal courses it is always letters.
enum TKombiFormat {
    kfNumber, // "#2" or "2"
    kfName,   // that under which it was imported
    kfXMLV2,  // "id/name"
    kfXMLV3,  // the name, perhaps behind that of the family
};

class TVerteilungImport {
public:
    TVerteilungImport(const TVerteilungTables& dbs, TKombiFormat form);

    // Of each line of XML, before the first one is imported.
    void CollectVarianteName(const TImportLine& line);
    // Both reject what doesn't fit. The legs before one that doesn't fit stay stored.
    void ImportLaeufer(const TImportLine& line);
    void ImportStaffel(const TImportLine& line);

private:
    using TStaffel = TImportStaffeln::TStaffel;
    using TStrecke = std::pair<int, int>; // of which start number
    // The program's own lists number the places of a leg; IOF XML numbers who runs it,
    // and then who may still come.
    int FindLNr(TStaffel& staffel, int leg, int order);
    // Who has which number there, from 1 on; rejects when that can't be told.
    QList<int> ComputeLNrOrder(TStaffel& staffel, int leg);
    void ImportKombi(TStaffel& staffel, int lNr, const QString& text, const QString& family = {},
                     const QList<int>& posten = {});
    TKombi FindKombi(const TStaffel& staffel, int leg, const QString& text, const QString& family);
    void CheckFamily(const QString& family, const TBahnDef& bahn) const;
    TKombi ParseKombi(const QString& text, const TBahnDef& bahn);
    bool BahnHasKombi(const QString& text, const TBahnDef& bahn);
    QString FamilyOf(const TImportLine& line) const;
    int FindVariante(const QString& text, int bahnNr); // 0: none
    int FindByName(const QString& name, int bahnNr);
    bool IsTruncatedNameUnique(const QString& name, int bahnNr) const;
    int FindByIdAndName(const QString& text, int bahnNr);

    const TKombiFormat format_;
    const TDataSet& bahnenDB_;
    const TBahnDefs bahnen_;
    TImportStaffeln staffeln_;
    TVarianten varianten_;
    TSollPosten sollPosten_;
    std::map<int, std::set<QString>> varianteNames_; // of the file, by course, in upper case
    std::set<TStrecke> hasFirst_;            // the file has a number 1 there
    std::map<TStrecke, QList<int>> lNrs_;    // see ComputeLNrOrder
};
