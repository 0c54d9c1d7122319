// The settings that all orienteering competitions share: chip system, fees, bib numbers and logs.
#pragma once

#include "data/competition/ChipSystem.h"
#include "data/competition/WKDatenAllg.h"

#include <array>

// The data version of competitions that this program writes. Programs with V120AD can open such
// data too, and ignore TeilnSt::Gesagt.
inline constexpr char OLDBVersion[] = "V120AD1";

class TOLWKDaten : public TUrWKDaten {
public:
    TChipSystem ChipSystem = TChipSystem::SportIdent;
    double MietChipPreis = 0;
    std::array<QString, 5> SondergeldName; // extra fees of clubs
    std::array<double, 5> SondergeldPreis{};
    int StlDefVakant = 0, StlDefVakantUnit = 0; // vacant places in start lists
    int StlStartNr1 = 0, StlVakant = 0;
    bool StlStartNrKat = false; // bib numbers by class
    QString InsCodeList;        // codes of controls that were credited to all runners
    int LastInscode = -1;
    double StgAdd = 0; // surcharge of late entries
    int StgAddUnit = 0;
    QDateTime MldLateDatum; // entries from this time on are late

    void ReadInsCodes(); // reads only InsCodeList and LastInscode
    void WriteInsCodes();

    // --- Log tables ---

    // These functions bind a closed table to a log, and create or convert the log if necessary. All
    // competitions share the emergency logs.

    void CheckChipLogDB(int etappe, TKarteiTable& chipLogDB);
    void CheckPunchLogDB(int etappe, TKarteiTable& punchLogDB);
    void CheckNotfallChipLogDB(int etappe, TKarteiTable& chipLogDB);
    void CheckNotfallFinishLogDB(int etappe, TKarteiTable& finishLogDB);

    // --- Texts ---

    QString GetCSXMLStr() const { return ChipSystem == TChipSystem::Daze ? "Daze" : "SI"; }
    // Returns the text of the finish log's error code, or an empty text for unknown codes.
    static QString GetZeitnahmeFehlerText(int fCode);
    // Returns a course as if it were a class, in IOF XML 2.0.3. Lists by course need this.
    static QString LoadExportXMLBahn(int idNr, TDataSet& bahnenDB, const QString& xmlTyp);

protected:
    void UpgradeLogDBs();

    QString GetFolderNotFoundText() const override;
    QString GetDatenUnvollstText() const override;
    void SetAktDBVersion() override { aktDBVersion = OLDBVersion; }
};
