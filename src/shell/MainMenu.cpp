#include "shell/MainMenu.h"

#include "framework/web/WebPortal.h"

namespace {

using enum TOpens;
using enum TNeeds;

// --- What entries open ---

TMenuAction Dlg(const char* window) {
    return {.Opens = Dialog, .Window = window};
}
TMenuAction DlgAlone(const char* window, TFollows follows = TFollows::Nothing) {
    return {.Opens = Dialog, .Window = window, .Guard = TGuard::AllClosed, .Follows = follows};
}
TMenuAction Imp(const char* window, int code, TGuard guard = TGuard::None) {
    return {.Opens = Import, .Window = window, .Code = code, .Guard = guard};
}
TMenuAction WorkOnce(const char* window, TGuard guard = TGuard::None,
                     TFollows follows = TFollows::Nothing) {
    return {.Opens = Work, .Window = window, .Single = true, .Guard = guard, .Follows = follows};
}
TMenuAction Works(const char* window) {
    return {.Opens = Work, .Window = window};
}
TMenuAction ReportOnce(const char* window, TGuard guard = TGuard::None) {
    return {.Opens = Report, .Window = window, .Single = true, .Guard = guard};
}
TMenuAction Reports(const char* window, TGuard guard = TGuard::None) {
    return {.Opens = Report, .Window = window, .Guard = guard};
}
TMenuAction Rpt(const char* window, int code, TGuard guard = TGuard::None) {
    return {.Opens = ReportOf, .Window = window, .Code = code, .Guard = guard};
}
TMenuAction Portalbox(TPortal portal) {
    return {.Opens = Portal, .Code = portal};
}

constexpr TMenuAction Own; // the main window does it
constexpr char PortalHint[] = "Nach der Auswahl wird das passende Untermenue angezeigt.";

const TMenu Wettkampf{
    "miWK",
    "Wettkampf",
    "",
    0,
    &TZNImageModul::imlMenuWK,
    None,
    {
        {{"Wettkampf",
          {
              {"miWKAuswaehlen", "Auswaehlen", "Wettkampf auswaehlen", 6,
               DlgAlone("TQVWKAuswaehlenForm", TFollows::OpenWK)},
              {"miWKNeu", "Neu", "Neuen Wettkampf anlegen", 7,
               DlgAlone("TQVWKNeuForm", TFollows::OpenWK)},
              {"miWKBearbeiten", "Einstellungen", "Wettkampf-Einstellungen bearbeiten", 5,
               DlgAlone("TQVWKBearbeitenForm", TFollows::OpenWK), WK},
              {"miWKLoeschen", "LoeschenDel", "Wettkampf loeschen", 4,
               DlgAlone("TQVWKLoeschenForm", TFollows::RefreshWK)},
          }}},
        {{"Wartung",
          {
              {"miWKSichern", "Sichern", "Wettkampf sichern", 3, Dlg("TOLWKSichernForm"), WK},
              {"miWKWiederherstellen", "Wiederherstellen", "Wettkampf wiederherstellen", 2,
               DlgAlone("TQVWKWiederherstellenForm", TFollows::OpenWK)},
              {"miWKKopieren", "Kopieren", "Wettkampf kopieren", 0,
               DlgAlone("TQVWKKopierenForm", TFollows::OpenWK), WK},
              {"miWKReparieren", "Reparieren", "Wettkampf reparieren", 1,
               ReportOnce("TQVRptWKReparierenForm", TGuard::AllClosed), WKVerz},
          }}},
    }};

const TMenu Meldungen{
    "miMld",
    "Meldungen",
    "",
    1,
    &TZNImageModul::imlMenuMld,
    WK,
    {
        {{"Mld_Bearbeiten",
          {
              {"miMldTeilnehmer", "Meldungen", "Meldungen bearbeiten", 8,
               WorkOnce("TQVMldTeilnehmerForm")},
              {"miMldStgCfg", "Startgeld-Einstellungen", "Einstellungen zur Startgeldabrechnung", 9,
               Dlg("TOLMldStgCfgForm")},
          }},
         {"Importieren",
          {
              {"miMldImport", "Meldungen", "Meldungen importieren", 13,
               Imp("TQVMldImportForm", 2010015)},
              {"miMldImportFin", "Meldungen - Pirilae-Format",
               "Meldungen importieren: Spezialformat Finnland - Pirilae", 12,
               Imp("TQVMldImportFinForm", 2180001)},
              {"miMldImportStrecken", "Laeufernamen", "Nur Laeufernamen importieren", 10,
               Imp("TQVMldImportStreckenForm", 2150001)},
              {"miMldImportKategorien", "Kategorien", "Kategorien importieren", 11,
               Imp("TQVMldImportKategorienForm", 7020001)},
              {"miMldImportChipNr", "Chipnummern", "Chipnummern importieren", 14,
               Imp("TQVMldImportChipnrForm", 2220001)},
          }}},
        {{"Berichte - Teilnehmer",
          {
              {"hd_RptMld", "Meldungen"},
              {"miMldRptMeldungenTeilnehmer", "Staffeln einzeln", "Meldungen - Staffeln einzeln", 0,
               Reports("TQVRptMldMeldungenTeilnehmerForm")},
              {"miMldRptMeldungenKategorien", "Kategorien", "Meldungen nach Kategorien", 1,
               Reports("TQVRptMldMeldungenKategorienForm")},
              {"miMldRptMeldungenClubs", "Vereine", "Meldungen nach Vereinen", 3,
               Reports("TQVRptMldMeldungenClubsForm")},
              {"hd_RptTz", "Teilnehmerzahlen"},
              {"miMldRptTeilnehmerzahlenKategorien", "Kategorien",
               "Teilnehmerzahlen nach Kategorien", 4, Reports("TQVRptMldTeilnehmerzahlenKatForm")},
              {"miMldRptTeilnehmerzahlenClubs", "Vereine", "Teilnehmerzahlen nach Vereinen", 2,
               Reports("TQVRptMldTeilnehmerzahlenClubForm")},
              {"hd_RptStg", "Startgelder"},
              {"miMldRptStartgeldTeilnehmer", "Staffeln einzeln", "Startgelder nach Staffeln", 7,
               Reports("TQVRptMldStartgeldTeilnehmerForm")},
              {"miMldRptStartgeldClubs", "Vereine", "Startgelder nach Vereinen", 5,
               Reports("TQVRptMldStartgeldClubsForm")},
              {"miMldRptStartgeld", "Uebersicht", "Startgelder - Uebersicht", 6,
               Reports("TQVRptMldStartgeldForm")},
          }}},
        {{"Weitere Berichte",
          {
              {"miMldRptKategorien", "Kategorien", "Kategorien", 15,
               ReportOnce("TQVRptMldKategorienForm")},
              {"miMldRptClubs", "Vereine", "Vereine", 17, ReportOnce("TQVRptMldClubsForm")},
              {"miMldRptAdrClubs", "Adressen Vereine", "Adressen Vereine", 16,
               ReportOnce("TQVRptMldClubAdressenForm")},
              {"miMldRptAdrTeilnSt", "Adressen Teilnehmer", "Adressen Teilnehmer", 18,
               ReportOnce("TQVRptMldTeilnStAdressenForm")},
          }}},
    }};

const TMenu Bahnen{
    "miBahnen",
    "Bahnen",
    "",
    2,
    &TZNImageModul::imlMenuBahnen,
    WK,
    {
        {{"Bearbeiten",
          {
              {"miBahnBahnen", "Bahnen", "Bahnen definieren", 2, WorkOnce("TQVBahnBahnenForm")},
              {"miBahnKategorien", "Kategorien", "Zuordnung Kategorie - Bahn", 1,
               WorkOnce("TQVBahnKategorienForm")},
              {"miBahnVerteilung", "Bahnverteilung", "Bahnverteilung", 0,
               WorkOnce("TQVBahnVerteilungForm")},
              {"miBahnPosReserv", "Ersatzposten", "Ersatzposten", 3,
               WorkOnce("TQVBahnPosReservForm")},
          }},
         {"Importieren",
          {
              {"miBahnImport", "Bahnen", "Bahnen importieren", 4,
               Imp("TQVBahnImportForm", 3100001)},
              {"miBahnVerteilungImport", "Bahnverteilung", "Bahnverteilung importieren", 5,
               Imp("TQVBahnVerteilungImportForm", 3110001)},
          }}},
        {{"Berichte",
          {
              {"miBahnRptBahnen", "Bahnen", "Bahnen", 7, Reports("TQVRptBahnBahnenForm")},
              {"miBahnRptBahnKategorien", "Kategorien", "Zuordnung Kategorie - Bahn", 9,
               Reports("TQVRptBahnKategorienForm")},
              {"miBahnRptBahnVerteilung", "Bahnverteilung", "Uebersicht Bahnverteilung", 8,
               Reports("TQVRptBahnVerteilungForm")},
              {"miBahnRptPosten", "Postens", "Postens", 6, Reports("TQVRptBahnPostenForm")},
              {"miBahnRptPosReserv", "Ersatzposten", "Ersatzposten", 10,
               Reports("TQVRptBahnPosReservForm")},
          }}},
        {{"Teilnehmerzahlen_2",
          {
              {"miBahnRptBahnenTz", "Bahnen", "Teilnehmerzahlen pro Bahn", 11,
               Reports("TQVRptBahnBahnenTzForm")},
              {"miBahnRptBahnVerteilungTz", "Bahnverteilung",
               "Teilnehmerzahlen pro Bahn/Kombination", 14, Reports("TQVRptBahnVerteilungTzForm")},
              {"miBahnRptPostenTz", "Postens", "Teilnehmerzahlen pro Posten", 12,
               Reports("TQVRptBahnPostenTzForm")},
              {"miBahnRptBahnenPostenKat", "Bahnen/Kategorien pro Posten",
               "Bahnen/Kategorien pro Posten", 13, Reports("TQVRptBahnPostenKatForm")},
          }}},
    }};

const TMenu Startliste{
    "miStl",
    "Startliste",
    "",
    3,
    &TZNImageModul::imlMenuStl,
    WK,
    {
        {{"Startliste",
          {
              {"miStlOrganisationKategorien", "Organisation", "Startlisten-Organisation", 0,
               WorkOnce("TQVStlOrganisationKatForm")},
              {"miStlErstellenKategorien", "Erstellen", "Startliste erstellen", 1,
               WorkOnce("TQVStlErstellenKatForm")},
              {"miStlNotstart", "Notstart", "Startzeiten fuer den Notstart pro Kategorie", 2,
               WorkOnce("TQVStlNotstartForm")},
              {"miStlNeustart", "Neustart", "Neustart", 3, WorkOnce("TQVStlRestartForm")},
          }}},
        {{"Startlisten-Berichte",
          {
              {"miRptStlTeilnehmer", "Staffeln einzeln", "Startliste - Staffeln einzeln", 4,
               Reports("TQVRptStlTeilnehmerForm")},
              {"miRptStlKategorien", "Kategorien", "Startliste nach Kategorien", 5,
               Reports("TQVRptStlKategorienForm")},
              {"miRptStlBahnen", "Bahnen", "Startliste nach Bahnen", 6,
               Reports("TQVRptStlBahnenForm")},
              {"miRptStlClubs", "Vereine", "Startliste nach Vereinen", 7,
               Reports("TQVRptStlClubsForm")},
              {"miRptStlStartzeiten", "Startzeiten", "Startliste nach Startzeiten", 8,
               Reports("TQVRptStlStartzeitenForm")},
              {"miRptStlNotstartListe", "Notstart", "Startliste fuer den Notstart", 9,
               Reports("TQVRptStlNotstartListeForm")},
          }}},
        {{"Startlisten Neustart",
          {
              {"miRptStlRestartTeilnehmer", "Staffeln einzeln", "Startliste - Staffeln einzeln", 10,
               Reports("TQVRptStlRestartTeilnehmerForm")},
              {"miRptStlRestartKategorien", "Kategorien", "Startliste nach Kategorien", 11,
               Reports("TQVRptStlRestartKategorienForm")},
              {"miRptStlRestartClubs", "Vereine", "Startliste nach Vereinen", 12,
               Reports("TQVRptStlRestartClubsForm")},
              {"miRptStlRestartStartzeiten", "Startzeiten", "Startliste nach Startzeiten", 13,
               Reports("TQVRptStlRestartStartzeitenForm")},
          }}},
    }};

const TMenu Wettkampftag{
    "miZiel",
    "Wettkampftag",
    "",
    4,
    &TZNImageModul::imlMenuZiel,
    WK,
    {
        {{"Chips",
          {
              {"miZielChipsLesen", "Chips einlesen", "Chips einlesen", 3,
               Works("TQVZielChipsLesenForm")},
              {"miZielChipsAuswerten", "Chips auswerten", "Chips auswerten", 2,
               WorkOnce("TQVZielChipsAuswertenForm")},
              {"miZielChipsZuordnen", "Chips zuordnen", "Chips zuordnen", 8,
               WorkOnce("TQVZielChipsZuordnenForm")},
              {"miZielSIStationenAuswerten", "SI-Stationen auswerten", "SI-Stationen auswerten", 4,
               WorkOnce("TQVZielSIStationenAuswertenForm"), None, TOnlyFor::SportIdent},
              {"miZielBackupCS", "Lesegeraet-Backup", "Lesegeraet-Backup einlesen", 6,
               WorkOnce("TQVZielBackupCSForm")},
              {"miZielLogDateien", "Log-Dateien", "Log-Dateien einlesen", 5,
               WorkOnce("TQVZielLogDateienForm")},
              {"miZielChipReaderServer", "Chip Reader Server",
               "Servermodul fuer Chip Reader Clients", 7, WorkOnce("TQVZielChipReaderServerForm")},
          }},
         {"Spezialfunktionen",
          {
              {"miZielZeitenEingeben", "Zeiten eingeben",
               "Zielzeiten, Disqualifikationen, usw. manuell eingeben", 0,
               WorkOnce("TQVZielZeitnahmeManuellForm")},
              {"miRptZielSIStationenNotStarted", "Nicht gestartete",
               "Nicht gestartete Teilnehmer ermitteln", 1,
               WorkOnce("TQVRptZielSIStationenNotStartedForm")},
          }}},
        {{"Berichte",
          {
              {"miZielReportsProtokoll", "Zielprotokoll", "Zielprotokoll", 9,
               ReportOnce("TQVRptZielReportsProtokollForm")},
              {"miZielReportsPruefen", "Fehlende Teilnehmer", "Fehlende Teilnehmer", 11,
               ReportOnce("TQVRptZielReportsPruefenForm")},
              {"miZielReportsNC", "Teilnehmer ohne Wertung", "Teilnehmer ohne Wertung", 10,
               ReportOnce("TQVRptZielReportsNCForm")},
              {"miRptZielChips", "Chips", "Bericht ueber ausgewaehlte Chips", 14,
               ReportOnce("TQVRptZielChipsForm")},
              {"miRptZielChipsFehlstempel", "Fehlstempel", "Bericht mit allen Fehlstempeln", 13,
               ReportOnce("TQVRptZielChipsFehlstempelForm")},
              {"miRptZielChipsPruefstempel", "Pruefstempels", "Pruefstempel ueberpruefen", 12,
               ReportOnce("TQVRptZielChipsPruefStempelForm"), None, TOnlyFor::SportIdent},
              {"miRptZielchipsDaze99", "Daze Code 99", "Daze Code 99", 16,
               ReportOnce("TQVRptZielChipsDaze99Form"), None, TOnlyFor::Daze},
              {"miRptZielChipsSchnellwertungAuswahl", "Schnellwertung",
               "Schnellwertungs-Abschnitte drucken mit Auswahl", 15,
               ReportOnce("TQVRptZielChipsSchnellwertungAuswahlForm")},
              {"miZielReportsXtra", "Zuordnung der Xtra-Strecken", "Zuordnung der Xtra-Strecken",
               17, ReportOnce("TQVRptZielReportsXtraForm")},
          }}},
    }};

const TMenu Zeitnahme{
    "miZielZeitnahme",
    "Zeitnahme",
    "",
    5,
    &TZNImageModul::imlMenuZielZeitnahme,
    WK,
    {
        {{"Automatisch",
          {
              {"miZielZeitnahmeSI", "SportIdent", "Zeitnahme (SportIdent)", 1,
               Works("TQVZielZeitnahmeSIForm"), None, TOnlyFor::SportIdent},
              {"miZielZeitnahmeDaze", "Daze", "Zeitnahme (Daze)", 0,
               Works("TQVZielZeitnahmeDazeForm"), None, TOnlyFor::Daze},
              {"miZielZeitnahmeNetzwerkUpdate", "Netzwerk-Update", "Zeitnahme - Netzwerk-Update", 2,
               Reports("TQVZielZeitnahmeNetzwerkUpdateForm")},
          }}},
        {{"Manuell",
          {
              {"miZielZeitnahmeManuell", "Manuelle Eingabe",
               "Zielzeiten, Disqualifikationen, usw. manuell eingeben", 3,
               WorkOnce("TQVZielZeitnahmeManuellForm")},
              {"miZielZeitnahmePCUhr", "PC-Uhr", "Zeitnahme (PC-Uhr)", 4,
               Works("TQVZielZeitnahmePCUhrForm")},
          }}},
    }};

const TMenu Ergebnisse{
    "miErg",
    "Ergebnisse",
    "",
    6,
    &TZNImageModul::imlMenuErg,
    WK,
    {
        {{"Vorlaeufiges Ergebnis",
          {
              {"miRptErgKatVorl", "Kategorien", "Vorlaeufiges Ergebnis nach Kategorien", 0,
               Rpt("TQVRptErgKategorienForm", 5500001)},
              {"miRptErgBahnenVorl", "Bahnen", "Vorlaeufiges Ergebnis nach Bahnen", 1,
               Rpt("TQVRptErgBahnenForm", 5500011)},
          }},
         {"Offizielles Ergebnis",
          {
              {"miRptErgTeilnOffz", "Staffeln einzeln", "Ergebnis - Staffeln einzeln", 6,
               Rpt("TQVRptErgTeilnehmerForm", 5500031)},
              {"miRptErgKatOffz", "Kategorien", "Ergebnis nach Kategorien", 7,
               Rpt("TQVRptErgKategorienForm", 5500003)},
              {"miRptErgBahnenOffz", "Bahnen", "Ergebnis nach Bahnen", 2,
               Rpt("TQVRptErgBahnenForm", 5500013)},
              {"miRptErgClubsOffz", "Vereine", "Ergebnis nach Vereinen", 4,
               Rpt("TQVRptErgClubsForm", 5500021)},
              {"miRptErgNationenOffz", "Nationen", "Ergebnis nach Nationen", 3,
               Rpt("TQVRptErgNationenForm", 5500024)},
              {"miRptErgRegionenOffz", "Regionen", "Ergebnis nach Regionen", 5,
               Rpt("TQVRptErgNationenForm", 5500025)},
          }}},
        {{"Zwischenzeiten",
          {
              {"miRptErgTeilnSplit", "Staffeln einzeln", "Zwischenzeiten - Staffeln einzeln", 16,
               Rpt("TQVRptErgTeilnehmerForm", 5500032)},
              {"miRptErgKatSplit", "Kategorien", "Zwischenzeiten nach Kategorien", 17,
               Rpt("TQVRptErgKategorienForm", 5500004)},
              {"miRptErgBahnenSplit", "Bahnen", "Zwischenzeiten nach Bahnen", 18,
               Rpt("TQVRptErgBahnenForm", 5500014)},
              {"miRptErgClubsSplit", "Vereine", "Zwischenzeiten nach Vereinen", 19,
               Rpt("TQVRptErgClubsForm", 5500022)},
          }},
         {"QV_Strecken einzeln",
          {
              {"miRptErgKatStrecken", "Kategorien", "Einzel-Strecken nach Kategorien", 21,
               Rpt("TQVRptErgKategorienForm", 5500008)},
              {"miRptErgBahnenStrecken", "Bahnen", "Einzel-Strecken nach Bahnen", 18,
               Rpt("TQVRptErgBahnenForm", 5500017)},
          }},
         {"Liste der Sieger",
          {
              {"miRptErgKatSieger", "Kategorien", "Sieger pro Kategorie", 11,
               Rpt("TQVRptErgKatSiegerForm", 5500006)},
              {"miRptErgBahnenSieger", "Bahnen", "Sieger pro Bahn", 12,
               Rpt("TQVRptErgBahnenSiegerForm", 5500016)},
          }}},
        {{"Live-Ergebnisse",
          {
              {"miErgLiveShow", "Anzeigen", "Alle Live-Ergebnisse anzeigen", 13, Own},
              {"miErgLiveAdd", "Hinzufuegen", "Neues Live-Ergebnis hinzufuegen", 14, Own},
              {"miErgLiveClose", "Schliessen",
               "Alle Live-Ergebnisse schliessen und das Layout speichern", 15, Own},
          }},
         {"Presse-Ergebnis",
          {
              {"miRptErgClubsPresse", "Vereine", "Presse-Ergebnis nach Vereinen", 8,
               Rpt("TQVRptErgClubsPresseForm", 5500026)},
              {"miRptErgNationenPresse", "Nationen", "Presse-Ergebnis nach Nationen", 9,
               Rpt("TQVRptErgNationenForm", 5500027)},
              {"miRptErgRegionenPresse", "Regionen", "Presse-Ergebnis nach Regionen", 10,
               Rpt("TQVRptErgNationenForm", 5500028)},
          }},
         {"Spezialfunktionen",
          {
              {"miRptErgStatistik", "Statistik", "Statistik", 20,
               ReportOnce("TQVRptErgStatistikForm")},
          }}},
    }};

const TMenu Speaker{
    "miSpeaker",
    "Speaker",
    "",
    7,
    &TZNImageModul::imlMenuSpeaker,
    WK,
    {
        {{"Speaker",
          {
              {"miSpSpeaker", "Speaker Unterstuetzung", "Speaker Unterstuetzung", 2,
               Works("TQVSpSpeakerForm")},
              {"miSpPrewarn", "Vorwarnung", "Vorwarnung", 1, Works("TQVSpPrewarnForm")},
              {"miSpErgKat", "Zwischenergebnis", "Zwischenergebnis nach Kategorien", 0,
               Rpt("TQVRptErgSpKategorienForm", 6120001)},
          }},
         {"Spezialfunktionen",
          {
              {"miSpDisplay", "Anzeigetafel", "Anzeigetafel", 3, Works("TQVSpDisplayForm")},
          }}},
        {{"Online-Stempels",
          {
              {"miSpFunkposten", "Funkpostens", "Funkposten definieren", 6,
               WorkOnce("TQVSpFunkpostenForm")},
              {"miSpMonOnlineServer", "Online-Monitor Server", "Online-Monitor Server", 7,
               WorkOnce("TQVSpMonOnlineServerForm")},
              {"miSpMonOnlineClient", "Online-Monitor Client", "Online-Monitor Client", 5, Own},
              {"miSpMonOnlineClientTCP", "Online-Monitor Client TCP", "Online-Monitor Client TCP",
               9, WorkOnce("TQVSpMonOnlineClientTCPForm")},
              {"miSpMonOnlineClientIP", "Online-Monitor Client Web", "Online-Monitor Client Web", 8,
               Works("TQVSpMonOnlineClientIPForm")},
              {"miSpPunchUpdate", "Online-Stempel Abgleich", "Online-Stempel Abgleich", 4,
               WorkOnce("TQVSpPunchUpdateForm")},
              {"mispMonManuell", "Manuelle Eingabe", "Zwischenzeiten manuell eingeben", 10,
               WorkOnce("TQVSpMonManuellForm")},
          }}},
    }};

const TMenu Web{
    "miWeb",
    "Web",
    "Up- und Downloads zu bekannten Web-Services (z.B. Eventor)",
    8,
    &TZNImageModul::imlMenuWeb,
    WK,
    {
        {{"Web-Portale",
          {
              {"fld_UseEventor", "Eventor", PortalHint, 0, Portalbox(ptEventor)},
              {"fld_UseOris", "ORIS", PortalHint, 0, Portalbox(ptOris)},
              {"fld_UseolEvents", "Brandelis", PortalHint, 0, Portalbox(ptolEvents)},
              {"fld_UseOResults", "Quendoria", PortalHint, 0, Portalbox(ptOResults)},
          },
          "mpPortale"}},
        {{"Eventor",
          {
              {"miEventorCfg", "Einstellungen", "Verbindung mit Eventor definieren", 1,
               DlgAlone("TOLEventorCfgForm", TFollows::MenuState)},
              {"miEventorDownloadKat", "Kategorien",
               "Kategorien von Eventor herunterladen und importieren", 0,
               Imp("TOLEventorDownloadKatForm", 83020001, TGuard::Eventor)},
              {"miEventorDownloadMld", "Meldungen",
               "Meldungen von Eventor herunterladen und importieren", 0,
               Imp("TQVEventorDownloadMldForm", 83030001, TGuard::Eventor)},
              {"miEventorDownloadStrecken", "Laeufernamen",
               "Laeufernamen von Eventor herunterladen und importieren", 0,
               Imp("TQVEventorDownloadStreckenForm", 83080001, TGuard::Eventor)},
              {"miEventorUploadStl", "Startliste", "Startliste zu Eventor hochladen", 4,
               Reports("TQVRptEventorUploadStlForm", TGuard::Eventor)},
              {"miEventorUploadErg", "Ergebnis", "Ergebnis zu Eventor hochladen", 4,
               Rpt("TQVRptEventorUploadErgForm", 5500003, TGuard::Eventor)},
              {"hd_EventorArchiv", "Archiv"},
              {"miEventorDownloadArchivClub", "Vereine",
               "Vereine von Eventor herunterladen und ins Archiv importieren", 0,
               Imp("TOLEventorDownloadArchivClubsForm", 83040001, TGuard::EventorArchiv)},
              {"miEventorDownloadArchivTeiln", "Teilnehmers",
               "Teilnehmer von Eventor herunterladen und ins Archiv importieren", 0,
               Imp("TOLEventorDownloadArchivTeilnForm", 83050001, TGuard::EventorArchiv)},
          },
          "mpEventor"}},
        {{"ORIS",
          {
              {"miOrisCfg", "Einstellungen", "Verbindung mit ORIS definieren", 1,
               DlgAlone("TOLOrisCfgForm", TFollows::MenuState)},
              {"miOrisDownloadKat", "Kategorien",
               "Kategorien von ORIS herunterladen und importieren", 0,
               Imp("TOLOrisDownloadKatForm", 83220001, TGuard::Oris)},
              {"miOrisDownloadMld", "Meldungen", "Meldungen von ORIS herunterladen und importieren",
               0, Imp("TQVOrisDownloadMldForm", 83230001, TGuard::Oris)},
              {"miOrisDownloadStrecken", "Laeufernamen",
               "Laeufernamen von ORIS herunterladen und importieren", 0,
               Imp("TQVOrisDownloadStreckenForm", 83280001, TGuard::Oris)},
              {"hd_OrisArchiv", "Archiv"},
              {"miOrisDownloadArchivClub", "Vereine",
               "Vereine von ORIS herunterladen und ins Archiv importieren", 0,
               Imp("TOLOrisDownloadArchivClubsForm", 83240001, TGuard::OrisArchiv)},
              {"miOrisDownloadArchivTeiln", "Teilnehmers",
               "Teilnehmer von ORIS herunterladen und ins Archiv importieren", 0,
               Imp("TOLOrisDownloadArchivTeilnForm", 83250001, TGuard::OrisArchiv)},
          },
          "mpOris"}},
        {{"Brandelis",
          {
              {"miolEventsCfg", "Einstellungen", "Verbindung mit Brandelis definieren", 1,
               DlgAlone("TOLolEventsCfgForm", TFollows::MenuState)},
              {"miolEventsDownloadKat", "Kategorien",
               "Kategorien von Brandelis herunterladen und importieren", 0,
               Imp("TOLolEventsDownloadKatForm", 83320001, TGuard::olEvents)},
              {"miolEventsDownloadMld", "Meldungen",
               "Meldungen von Brandelis herunterladen und importieren", 0,
               Imp("TQVolEventsDownloadMldForm", 83330001, TGuard::olEvents)},
              {"miolEventsDownloadStrecken", "Laeufernamen",
               "Laeufernamen von Brandelis herunterladen und importieren", 0,
               Imp("TQVolEventsDownloadStreckenForm", 83390001, TGuard::olEvents)},
              {"miolEventsUploadStl", "Startliste", "Startliste zu Brandelis hochladen", 4,
               Reports("TQVRptolEventsUploadStlForm", TGuard::olEvents)},
              {"miolEventsUploadErg", "Ergebnis", "Ergebnis zu Brandelis hochladen", 4,
               Rpt("TQVRptolEventsUploadErgForm", 5500003, TGuard::olEvents)},
              {"miolEventsUploadSpErg", "Live-Ergebnisse", "Live-Ergebnisse zu Brandelis hochladen",
               4, Rpt("TQVRptolEventsUploadSpErgForm", 6120001, TGuard::olEvents)},
              {"miolEventsUploadSpFunkposten", "Funkpostens", "Funkposten zu Brandelis hochladen",
               4, Reports("TQVRptolEventsUploadFpForm", TGuard::olEvents)},
          },
          "mpolEvents"}},
        {{"Quendoria",
          {
              {"miOResultsCfg", "Einstellungen", "Verbindung mit Quendoria definieren", 1,
               DlgAlone("TOLOresultsCfgForm", TFollows::MenuState)},
              {"miOResultsUploadStl", "Startliste", "Startliste zu Quendoria hochladen", 4,
               Reports("TQVRptOResultsUploadStlForm", TGuard::OResults)},
              {"miOResultsUploadErg", "Ergebnis", "Ergebnis zu Quendoria hochladen", 4,
               Rpt("TQVRptOResultsUploadErgForm", 5500003, TGuard::OResults)},
              {"miOResultsUploadSpErg", "Live-Ergebnisse", "Live-Ergebnisse zu Quendoria hochladen",
               4, Rpt("TQVRptOResultsUploadSpErgForm", 6120001, TGuard::OResults)},
              {"miOResultsUploadSpFunkposten", "Funkpostens", "Funkposten zu Quendoria hochladen",
               4, Reports("TQVRptOResultsUploadFpForm", TGuard::OResults)},
              {"miOResultsUploadPunches", "Online-Stempels",
               "Online-Stempel zu Quendoria hochladen", 4,
               WorkOnce("TQVRptOResultsUploadPunchesForm", TGuard::OResults)},
          },
          "mpOResults"}},
    }};

const TMenu ArchivMenu{
    "miArchiv",
    "Archiv",
    "",
    9,
    &TZNImageModul::imlMenuArchiv,
    None,
    {
        {{"Archiv",
          {
              {"miArchivAuswaehlen", "Auswaehlen", "Archiv auswaehlen", 2,
               DlgAlone("TOLArchivAuswaehlenForm", TFollows::MenuState)},
              {"miArchivNeu", "Neu", "Neues Archiv anlegen", 3,
               DlgAlone("TOLArchivNeuForm", TFollows::MenuState)},
              {"miArchivBearbeiten", "Bearbeiten", "Archiv bearbeiten", 1,
               WorkOnce("TOLArchivBearbeitenForm", TGuard::None, TFollows::MenuState), Archiv},
              {"miArchivLoeschen", "LoeschenDel", "Archiv loeschen", 0,
               DlgAlone("TOLArchivLoeschenForm", TFollows::MenuState)},
          }},
         {"Wartung",
          {
              {"miArchivSichern", "Sichern", "Archiv sichern", 6, Dlg("TOLArchivSichernForm"),
               Archiv},
              {"miArchivWiederherstellen", "Wiederherstellen", "Archiv wiederherstellen", 5,
               DlgAlone("TOLArchivWiederherstellenForm", TFollows::MenuState)},
              {"miArchivReparieren", "Reparieren", "Archiv reparieren", 4,
               ReportOnce("TOLRptArchivReparierenForm", TGuard::AllClosed), Archiv},
          }}},
        {{"Importieren",
          {
              {"miArchivImportTeilnehmer", "Teilnehmers", "Teilnehmer importieren", 16,
               Imp("TOLArchivImportTeilnehmerForm", 8100001), Archiv},
              {"miArchivImportKategorien", "Kategorien", "Kategorien importieren", 15,
               Imp("TOLArchivImportKategorienForm", 8110001), Archiv},
              {"miArchivImportClubs", "Vereine", "Vereine importieren", 17,
               Imp("TOLArchivImportClubsForm", 8120001), Archiv},
          }},
         {"Spezialfunktionen",
          {
              {"miArchivClubKopieren", "Vereine kopieren",
               "Vereine vom Archiv in den Wettkampf kopieren", 18,
               ReportOnce("TQVRptArchivClubKopierenForm", TGuard::AllClosed),
               WKAndArchiv},
          }}},
        {{"Berichte",
          {
              {"hd_RptArchivTeiln", "Teilnehmers"},
              {"miRptArchivTeilnehmer", "Teilnehmer einzeln", "Teilnehmer einzeln", 7,
               Reports("TOLRptArchivTeilnehmerForm"), Archiv},
              {"miRptArchivTeilnKategorien", "Kategorien", "Teilnehmer nach Kategorien", 8,
               Reports("TOLRptArchivTeilnKategorienForm"), Archiv},
              {"miRptArchivTeilnClubs", "Vereine", "Teilnehmer nach Vereinen", 10,
               Reports("TOLRptArchivTeilnClubsForm"), Archiv},
              {"hd_RptArchivTz", "Teilnehmerzahlen"},
              {"miRptArchivTeilnehmerzahlenKat", "Kategorien",
               "Ar_Teilnehmerzahlen nach Kategorien", 11,
               Reports("TOLRptArchivTeilnehmerzahlenKatForm"), Archiv},
              {"miRptArchivTeilnehmerzahlenClub", "Vereine", "Ar_Teilnehmerzahlen nach Vereinen", 9,
               Reports("TOLRptArchivTeilnehmerzahlenClubForm"), Archiv},
              {"hd_RptArchivWeitere", "Weitere Berichte"},
              {"miRptArchivKategorien", "Kategorien", "Kategorien", 14,
               Reports("TOLRptArchivKategorienForm"), Archiv},
              {"miRptArchivClubs", "Vereine", "Vereine", 12, Reports("TOLRptArchivClubsForm"),
               Archiv},
              {"miRptArchivAdrClubs", "Adressen Vereine", "Adressen Vereine", 13,
               Reports("TOLRptArchivClubAdressenForm"), Archiv},
          }}},
    }};

const TMenu Extras{"miExtras",
                   "Extras",
                   "",
                   10,
                   &TZNImageModul::imlMenuExtras,
                   None,
                   {
                       {{"Importieren",
                         {
                             {"miImportTeilnehmer", "Staffeln", "Staffeln importieren", 1,
                              Imp("TQVImportTeilnehmerForm", 7040001), WK},
                             {"miImportKategorien", "Kategorien", "Kategorien importieren", 0,
                              Imp("TQVImportKategorienForm", 7020001), WK},
                             {"miImportClubs", "Vereine", "Vereine importieren", 2,
                              Imp("TQVImportClubsForm", 7030001), WK},
                         }}},
                       {{"Spezialfunktionen",
                         {
                             {"miExtrasReports", "Berichts-Layouts", "Berichts-Layouts verwalten",
                              3, WorkOnce("TOLExtrasReportsForm")},
                         }}},
                   }};

const TMenu Beenden{"miExit", "Beenden", "Programm beenden", 11, nullptr, None, {}};

const TMenu Einstellungen{
    "miCfg",
    "Einstellungen",
    "Einstellungen",
    12,
    &TZNImageModul::imlMenuCfg,
    None,
    {
        {{"Einstellungen",
          {
              {"miCfgSettingsPath", "Programm-Ordners",
               "Ordner definieren fuer Programm-Einstellungen und Daten", 0, Own},
              {"miCfgMLOverride", "Extrafelder", "Bezeichnungen fuer die Extrafelder definieren", 1,
               Own},
              {"miCfgLanguage", "Sprache", "Sprache der Benutzeroberflaeche einstellen", 2, Own},
              {"miCfgUI", "Benutzeroberflaeche",
               "Erscheinungsbild der Benutzeroberflaeche einstellen\\\\nz.B. Schriftart", 3, Own},
              {"miCfgStdFormat", "Anzeige-Formate",
               "Einheitliche Formate setzen fuer Berichte und Arbeitsfenster", 4, Own},
          }}},
    }};

const TMenu Hilfe{"miHilfe",
                  "Hilfe",
                  "Hilfe- und Online-Funktionen",
                  13,
                  &TZNImageModul::imlMenuHilfe,
                  None,
                  {
                      {{"Hilfe",
                        {
                            {"miHilfeInhalt", "Programm-Hilfe", "Lokale Hilfe-Datei", 1, Own},
                            {"miHilfeDemos", "Demos wiederherstellen",
                             "Demo-Wettkaempfe in den aktuellen Wettkampf-Ordner kopieren", 0, Own},
                            {"miHilfeWWW", "Tessarivandel online", "", 2, Own},
                            {"miHilfeUpdate", "Nach Updates suchen", "", 3, Own},
                            {"miHilfeInfo", "Information", "", 4, Own},
                        }}},
                  }};

} // namespace

const std::vector<TMenu>& MainMenus() {
    static const std::vector<TMenu> menus{Wettkampf,    Meldungen,  Bahnen,     Startliste,
                                          Wettkampftag, Zeitnahme,  Ergebnisse, Speaker,
                                          Web,          ArchivMenu, Extras,     Beenden};
    return menus;
}

const TMenu& CfgMenu() {
    return Einstellungen;
}

const TMenu& HilfeMenu() {
    return Hilfe;
}
