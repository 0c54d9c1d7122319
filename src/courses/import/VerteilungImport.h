// Imports the runners' forkings from a distribution file.
#pragma once

#include "courses/import/ImportStaffeln.h"
#include "courses/import/Varianten.h"
#include "imports/ImportLine.h"

// Fields of the standard layout "QV0020", which has a line for each runner. In the short layout
// "QV0022", a line has a team's bib number, then a forking for each leg.
namespace VerteilungFeld {
constexpr int StartNr = 2;
constexpr int Leg = 9;
constexpr int LegOrder = 10; // 1 is the leg's first runner, 2 the first extra runner
constexpr int Kombi = 17;
constexpr int Family = 18; // only from IOF XML 3.0
constexpr int Posten = 20; // only in the program's own export: "S;31;32;Z"
} // namespace VerteilungFeld

// How the file writes a variant of a course in simple mode. Variants of forked courses are letters.
enum TKombiFormat {
    kfNumber, // "#2" or "2"
    kfName,   // the variant's imported name
    kfXMLV2,  // "id/name"
    kfXMLV3,  // the name, possibly after the name of the family
};

class TVerteilungImport {
public:
    TVerteilungImport(const TVerteilungTables& dbs, TKombiFormat form);

    // Call it for each line of an XML file before importing the first one.
    void CollectVarianteAndFirstRunner(const TImportLine& line);
    // These functions reject lines that don't match the stored data. ImportStaffel() may have
    // stored some legs by then.
    void ImportLaeufer(const TImportLine& line);
    void ImportStaffel(const TImportLine& line);

private:
    using TStaffel = TImportStaffeln::TStaffel;
    using TStrecke = std::pair<int, int>; // bib number and leg
    // Returns the LNr of the leg's runner with the number `order` in the file. If the file has one
    // runner more than the leg, adds a place for him.
    int FindOrAddLNr(TStaffel& staffel, int leg, int order);
    // Returns the leg's LNrs in the order of IOF XML: first the runners, then the empty places.
    // Rejects the line if this order is unknown.
    QList<int> ComputeLNrOrderOrReject(TStaffel& staffel, int leg);
    void ImportKombi(TStaffel& staffel, int lNr, const QString& text, const QString& family = {},
                     const QList<int>& posten = {});
    TKombi FindKombiOrReject(const TStaffel& staffel, int leg, const QString& text,
                             const QString& family);
    void RejectIfFamilyOfOtherBahn(const QString& family, const TBahnDef& bahn) const;
    TKombi ParseKombiOrReject(const QString& text, const TBahnDef& bahn);
    bool BahnHasKombi(const QString& text, const TBahnDef& bahn);
    QString CourseFamilyOf(const TImportLine& line) const;
    std::optional<int> FindTbNr(const QString& text, int bahnNr);
    std::optional<int> FindTbNrByName(const QString& name, int bahnNr);
    bool IsTruncatedNameUniqueInFile(const QString& name, int bahnNr) const;
    std::optional<int> FindTbNrByNameOrId(const QString& text, int bahnNr);

    const TKombiFormat format_;
    const TDataSet& bahnenDB_;
    const TBahnDefs bahnen_;
    TImportStaffeln staffeln_;
    TVarianten varianten_;
    TSollPosten sollPosten_;
    std::map<int, std::set<QString>> varianteNames_; // in the file, by course, in upper case
    std::set<TStrecke> hasFirst_;                    // legs whose runner 1 is in the file
    std::map<TStrecke, QList<int>> lNrs_;            // cached, see ComputeLNrOrderOrReject
};
