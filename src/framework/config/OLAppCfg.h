// The settings of entries, imports, the archive and online services.
#pragma once

#include "framework/config/AppCfg.h"

// The Eventor servers: international, Sweden, Australia.
enum TEventorInstall : std::uint8_t { eviIOF, eviSWE, eviAUS };

class TOLAppCfg : public TAppCfg {
public:
    TOLAppCfg();

    void WriteErgLiveAnzFenster() { Write({sgLiveResults}); }
    void WriteAppCfgEventor() { Write({sgEventor}); }
    void WriteAppCfgOris() { Write({sgOris}); }

    bool MldQuickEnter, MldAutoArchiv, MldEOD;
    bool MldCalcStart, MldCalcStartVorn, MldAutoLabels, MldNameVomChip, MldArchivChipNr;
    bool UseArchivKat, UseArchivClubNr;
    int PosBesTyp;
    int SchnellwModus;
    int ZielSIEingabeModus;

    bool WKImportClubNeu, WKImportKatNeu, WKImportSITeilnNeu;
    int WKImportTeilnAction;
    QString WKImportTeilnIdentField;
    int ImportBahnAction, ImportBahnFormat;
    bool ImportPostenNeu;

    int ErgLiveAnzFenster; // number of live-results windows that were open

    int TimeShiftIso8601Hour, TimeShiftIso8601Min;
    int TimeShiftIso8601HourNZ, TimeShiftIso8601MinNZ;
    TEventorInstall LastEvInstallId;
    int LastEvOrganisationId;
    QString LastEvClub;
    QString EvUsername[3], EvPassword[3]; // index: TEventorInstall

    int LastOrisOrganisationId;
    QString LastOrisClub, LastOrisClubShort;
};
