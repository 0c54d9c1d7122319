// What every orienteering competition has: chip system, fees, start numbers, logs.
//
// Its tables are made by the functions in OLTables.h; addresses, clubs and classes are exported by
// functions in headers of their own.
#pragma once

#include "data/competition/ChipSystem.h"
#include "data/competition/WKDatenAllg.h"

#include <array>

// The present data version of competitions. The last step of schema/QVUpgrade.cpp leads to it.
// Programs of V120AD open them too: the only difference is TeilnSt::Gesagt, which they don't know.
inline constexpr char OLDBVersion[] = "V120AD1";

class TOLWKDaten : public TUrWKDaten {
public:
    TChipSystem ChipSystem = TChipSystem::SportIdent;
    double MietChipPreis = 0;
    std::array<QString, 5> SondergeldName; // extra fees of clubs
    std::array<double, 5> SondergeldPreis{};
    int StlDefVakant = 0, StlDefVakantUnit = 0; // vacant places in start lists
    int StlStartNr1 = 0, StlVakant = 0;
    bool StlStartNrKat = false; // start numbers by class
    QString InsCodeList;        // controls that were put into courses afterwards
    int LastInscode = -1;
    double StgAdd = 0; // surcharge of late entries
    int StgAddUnit = 0;
    QDateTime MldLateDatum; // from then on

    void ReadInsCodes(); // InsCodeList and LastInscode alone
    void WriteInsCodes();

    // --- Log tables. They bind the closed table to the log of the stage, made or brought to the
    // present layout where needed. The emergency logs are one for all competitions ---

    void CheckChipLogDB(int etappe, TKarteiTable& chipLogDB);
    void CheckPunchLogDB(int etappe, TKarteiTable& punchLogDB);
    void CheckNotfallChipLogDB(int etappe, TKarteiTable& chipLogDB);
    void CheckNotfallFinishLogDB(int etappe, TKarteiTable& finishLogDB);

    // --- Texts ---

    QString GetCSXMLStr() const { return ChipSystem == TChipSystem::Daze ? "Daze" : "SI"; }
    // Of an error code of the finish time taking; empty for others.
    static QString GetZeitnahmeFehlerText(int fCode);
    // IOF XML 2.0.3: a course in the place of a class, for lists by course.
    static QString LoadExportXMLBahn(int idNr, TDataSet& bahnenDB, const QString& xmlTyp);

protected:
    // The logs of this competition that were made by an older version get the present layout.
    void UpdateLogDBs();

    QString GetNotFoundText() const override;
    QString GetDatenUnvollstText() const override;
    void SetAktDBVersion() override { aktDBVersion = OLDBVersion; }
};
