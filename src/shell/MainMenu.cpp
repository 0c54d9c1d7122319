#include "shell/MainMenu.h"

#include "framework/web/WebPortal.h"

namespace {

using enum TOpens;
using enum TNeeds;

// --- What entries open ---

TMenuAction DialogWindow(const char* window) {
    return {.Opens = Dialog, .Window = window};
}
TMenuAction ExclusiveDialog(const char* window, TAfterAction follows = TAfterAction::Nothing) {
    return {.Opens = Dialog, .Window = window, .Guard = TGuard::AllClosed, .AfterAction = follows};
}
TMenuAction ImportDialog(const char* window, int code, TGuard guard = TGuard::None) {
    return {.Opens = Import, .Window = window, .Code = code, .Guard = guard};
}
TMenuAction SingleWorkWindow(const char* window, TGuard guard = TGuard::None,
                             TAfterAction follows = TAfterAction::Nothing) {
    return {
        .Opens = Work, .Window = window, .Single = true, .Guard = guard, .AfterAction = follows};
}
TMenuAction WorkWindow(const char* window) {
    return {.Opens = Work, .Window = window};
}
TMenuAction SingleReportWindow(const char* window, TGuard guard = TGuard::None) {
    return {.Opens = Report, .Window = window, .Single = true, .Guard = guard};
}
TMenuAction ReportWindow(const char* window, TGuard guard = TGuard::None) {
    return {.Opens = Report, .Window = window, .Guard = guard};
}
TMenuAction ReportOfKind(const char* window, int code, TGuard guard = TGuard::None) {
    return {.Opens = ReportOf, .Window = window, .Code = code, .Guard = guard};
}
TMenuAction PortalCheckbox(TPortal portal) {
    return {.Opens = Portal, .Code = portal};
}

constexpr TMenuAction HandledByMainWindow;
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
               ExclusiveDialog("TQVWKAuswaehlenForm", TAfterAction::OpenWK)},
              {"miWKNeu", "Neu", "Neuen Wettkampf anlegen", 7,
               ExclusiveDialog("TQVWKNeuForm", TAfterAction::OpenWK)},
              {"miWKBearbeiten", "Einstellungen", "Wettkampf-Einstellungen bearbeiten", 5,
               ExclusiveDialog("TQVWKBearbeitenForm", TAfterAction::OpenWK), WK},
              {"miWKLoeschen", "LoeschenDel", "Wettkampf loeschen", 4,
               ExclusiveDialog("TQVWKLoeschenForm", TAfterAction::RefreshWK)},
          }}},
        {{"Wartung",
          {
              {"miWKSichern", "Sichern", "Wettkampf sichern", 3, DialogWindow("TOLWKSichernForm"),
               WK},
              {"miWKWiederherstellen", "Wiederherstellen", "Wettkampf wiederherstellen", 2,
               ExclusiveDialog("TQVWKWiederherstellenForm", TAfterAction::OpenWK)},
              {"miWKKopieren", "Kopieren", "Wettkampf kopieren", 0,
               ExclusiveDialog("TQVWKKopierenForm", TAfterAction::OpenWK), WK},
              {"miWKReparieren", "Reparieren", "Wettkampf reparieren", 1,
               SingleReportWindow("TQVRptWKReparierenForm", TGuard::AllClosed), WKVerz},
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
               SingleWorkWindow("TQVMldTeilnehmerForm")},
              {"miMldStgCfg", "Startgeld-Einstellungen", "Einstellungen zur Startgeldabrechnung", 9,
               DialogWindow("TOLMldStgCfgForm")},
          }},
         {"Importieren",
          {
              {"miMldImport", "Meldungen", "Meldungen importieren", 13,
               ImportDialog("TQVMldImportForm", 2010015)},
              {"miMldImportFin", "Meldungen - Pirilae-Format",
               "Meldungen importieren: Spezialformat Finnland - Pirilae", 12,
               ImportDialog("TQVMldImportFinForm", 2180001)},
              {"miMldImportStrecken", "Laeufernamen", "Nur Laeufernamen importieren", 10,
               ImportDialog("TQVMldImportStreckenForm", 2150001)},
              {"miMldImportKategorien", "Kategorien", "Kategorien importieren", 11,
               ImportDialog("TQVMldImportKategorienForm", 7020001)},
              {"miMldImportChipNr", "Chipnummern", "Chipnummern importieren", 14,
               ImportDialog("TQVMldImportChipnrForm", 2220001)},
          }}},
        {{"Berichte - Teilnehmer",
          {
              {"hd_RptMld", "Meldungen"},
              {"miMldRptMeldungenTeilnehmer", "Staffeln einzeln", "Meldungen - Staffeln einzeln", 0,
               ReportWindow("TQVRptMldMeldungenTeilnehmerForm")},
              {"miMldRptMeldungenKategorien", "Kategorien", "Meldungen nach Kategorien", 1,
               ReportWindow("TQVRptMldMeldungenKategorienForm")},
              {"miMldRptMeldungenClubs", "Vereine", "Meldungen nach Vereinen", 3,
               ReportWindow("TQVRptMldMeldungenClubsForm")},
              {"hd_RptTz", "Teilnehmerzahlen"},
              {"miMldRptTeilnehmerzahlenKategorien", "Kategorien",
               "Teilnehmerzahlen nach Kategorien", 4,
               ReportWindow("TQVRptMldTeilnehmerzahlenKatForm")},
              {"miMldRptTeilnehmerzahlenClubs", "Vereine", "Teilnehmerzahlen nach Vereinen", 2,
               ReportWindow("TQVRptMldTeilnehmerzahlenClubForm")},
              {"hd_RptStg", "Startgelder"},
              {"miMldRptStartgeldTeilnehmer", "Staffeln einzeln", "Startgelder nach Staffeln", 7,
               ReportWindow("TQVRptMldStartgeldTeilnehmerForm")},
              {"miMldRptStartgeldClubs", "Vereine", "Startgelder nach Vereinen", 5,
               ReportWindow("TQVRptMldStartgeldClubsForm")},
              {"miMldRptStartgeld", "Uebersicht", "Startgelder - Uebersicht", 6,
               ReportWindow("TQVRptMldStartgeldForm")},
          }}},
        {{"Weitere Berichte",
          {
              {"miMldRptKategorien", "Kategorien", "Kategorien", 15,
               SingleReportWindow("TQVRptMldKategorienForm")},
              {"miMldRptClubs", "Vereine", "Vereine", 17, SingleReportWindow("TQVRptMldClubsForm")},
              {"miMldRptAdrClubs", "Adressen Vereine", "Adressen Vereine", 16,
               SingleReportWindow("TQVRptMldClubAdressenForm")},
              {"miMldRptAdrTeilnSt", "Adressen Teilnehmer", "Adressen Teilnehmer", 18,
               SingleReportWindow("TQVRptMldTeilnStAdressenForm")},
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
              {"miBahnBahnen", "Bahnen", "Bahnen definieren", 2,
               SingleWorkWindow("TQVBahnBahnenForm")},
              {"miBahnKategorien", "Kategorien", "Zuordnung Kategorie - Bahn", 1,
               SingleWorkWindow("TQVBahnKategorienForm")},
              {"miBahnVerteilung", "Bahnverteilung", "Bahnverteilung", 0,
               SingleWorkWindow("TQVBahnVerteilungForm")},
              {"miBahnPosReserv", "Ersatzposten", "Ersatzposten", 3,
               SingleWorkWindow("TQVBahnPosReservForm")},
          }},
         {"Importieren",
          {
              {"miBahnImport", "Bahnen", "Bahnen importieren", 4,
               ImportDialog("TQVBahnImportForm", 3100001)},
              {"miBahnVerteilungImport", "Bahnverteilung", "Bahnverteilung importieren", 5,
               ImportDialog("TQVBahnVerteilungImportForm", 3110001)},
          }}},
        {{"Berichte",
          {
              {"miBahnRptBahnen", "Bahnen", "Bahnen", 7, ReportWindow("TQVRptBahnBahnenForm")},
              {"miBahnRptBahnKategorien", "Kategorien", "Zuordnung Kategorie - Bahn", 9,
               ReportWindow("TQVRptBahnKategorienForm")},
              {"miBahnRptBahnVerteilung", "Bahnverteilung", "Uebersicht Bahnverteilung", 8,
               ReportWindow("TQVRptBahnVerteilungForm")},
              {"miBahnRptPosten", "Postens", "Postens", 6, ReportWindow("TQVRptBahnPostenForm")},
              {"miBahnRptPosReserv", "Ersatzposten", "Ersatzposten", 10,
               ReportWindow("TQVRptBahnPosReservForm")},
          }}},
        {{"Teilnehmerzahlen_2",
          {
              {"miBahnRptBahnenTz", "Bahnen", "Teilnehmerzahlen pro Bahn", 11,
               ReportWindow("TQVRptBahnBahnenTzForm")},
              {"miBahnRptBahnVerteilungTz", "Bahnverteilung",
               "Teilnehmerzahlen pro Bahn/Kombination", 14,
               ReportWindow("TQVRptBahnVerteilungTzForm")},
              {"miBahnRptPostenTz", "Postens", "Teilnehmerzahlen pro Posten", 12,
               ReportWindow("TQVRptBahnPostenTzForm")},
              {"miBahnRptBahnenPostenKat", "Bahnen/Kategorien pro Posten",
               "Bahnen/Kategorien pro Posten", 13, ReportWindow("TQVRptBahnPostenKatForm")},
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
               SingleWorkWindow("TQVStlOrganisationKatForm")},
              {"miStlErstellenKategorien", "Erstellen", "Startliste erstellen", 1,
               SingleWorkWindow("TQVStlErstellenKatForm")},
              {"miStlNotstart", "Notstart", "Startzeiten fuer den Notstart pro Kategorie", 2,
               SingleWorkWindow("TQVStlNotstartForm")},
              {"miStlNeustart", "Neustart", "Neustart", 3, SingleWorkWindow("TQVStlRestartForm")},
          }}},
        {{"Startlisten-Berichte",
          {
              {"miRptStlTeilnehmer", "Staffeln einzeln", "Startliste - Staffeln einzeln", 4,
               ReportWindow("TQVRptStlTeilnehmerForm")},
              {"miRptStlKategorien", "Kategorien", "Startliste nach Kategorien", 5,
               ReportWindow("TQVRptStlKategorienForm")},
              {"miRptStlBahnen", "Bahnen", "Startliste nach Bahnen", 6,
               ReportWindow("TQVRptStlBahnenForm")},
              {"miRptStlClubs", "Vereine", "Startliste nach Vereinen", 7,
               ReportWindow("TQVRptStlClubsForm")},
              {"miRptStlStartzeiten", "Nach Startzeiten", "Startliste nach Startzeiten", 8,
               ReportWindow("TQVRptStlStartzeitenForm")},
              {"miRptStlNotstartListe", "Notstart", "Startliste fuer den Notstart", 9,
               ReportWindow("TQVRptStlNotstartListeForm")},
          }}},
        {{"Startlisten Neustart",
          {
              {"miRptStlRestartTeilnehmer", "Staffeln einzeln", "Startliste - Staffeln einzeln", 10,
               ReportWindow("TQVRptStlRestartTeilnehmerForm")},
              {"miRptStlRestartKategorien", "Kategorien", "Startliste nach Kategorien", 11,
               ReportWindow("TQVRptStlRestartKategorienForm")},
              {"miRptStlRestartClubs", "Vereine", "Startliste nach Vereinen", 12,
               ReportWindow("TQVRptStlRestartClubsForm")},
              {"miRptStlRestartStartzeiten", "Nach Startzeiten", "Startliste nach Startzeiten", 13,
               ReportWindow("TQVRptStlRestartStartzeitenForm")},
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
               WorkWindow("TQVZielChipsLesenForm")},
              {"miZielChipsAuswerten", "Chips auswerten", "Chips auswerten", 2,
               SingleWorkWindow("TQVZielChipsAuswertenForm")},
              {"miZielChipsZuordnen", "Chips zuordnen", "Chips zuordnen", 8,
               SingleWorkWindow("TQVZielChipsZuordnenForm")},
              {"miZielSIStationenAuswerten", "SI-Stationen auswerten", "SI-Stationen auswerten", 4,
               SingleWorkWindow("TQVZielSIStationenAuswertenForm"), None, TOnlyFor::SportIdent},
              {"miZielBackupCS", "Lesegeraet-Backup", "Lesegeraet-Backup einlesen", 6,
               SingleWorkWindow("TQVZielBackupCSForm")},
              {"miZielLogDateien", "Log-Dateien", "Log-Dateien einlesen", 5,
               SingleWorkWindow("TQVZielLogDateienForm")},
              {"miZielChipReaderServer", "Chip Reader Server",
               "Servermodul fuer Chip Reader Clients", 7,
               SingleWorkWindow("TQVZielChipReaderServerForm")},
          }},
         {"Spezialfunktionen",
          {
              {"miZielZeitenEingeben", "Zeiten eingeben",
               "Zielzeiten, Disqualifikationen, usw. manuell eingeben", 0,
               SingleWorkWindow("TQVZielZeitnahmeManuellForm")},
              {"miRptZielSIStationenNotStarted", "Nicht gestartete",
               "Nicht gestartete Teilnehmer ermitteln", 1,
               SingleWorkWindow("TQVRptZielSIStationenNotStartedForm")},
          }}},
        {{"Berichte",
          {
              {"miZielReportsProtokoll", "Zielprotokoll", "Zielprotokoll", 9,
               SingleReportWindow("TQVRptZielReportsProtokollForm")},
              {"miZielReportsPruefen", "Fehlende Teilnehmer", "Fehlende Teilnehmer", 11,
               SingleReportWindow("TQVRptZielReportsPruefenForm")},
              {"miZielReportsNC", "Teilnehmer ohne Wertung", "Teilnehmer ohne Wertung", 10,
               SingleReportWindow("TQVRptZielReportsNCForm")},
              {"miRptZielChips", "Chips", "Bericht ueber ausgewaehlte Chips", 14,
               SingleReportWindow("TQVRptZielChipsForm")},
              {"miRptZielChipsFehlstempel", "Fehlstempel", "Bericht mit allen Fehlstempeln", 13,
               SingleReportWindow("TQVRptZielChipsFehlstempelForm")},
              {"miRptZielChipsPruefstempel", "Pruefstempels", "Pruefstempel ueberpruefen", 12,
               SingleReportWindow("TQVRptZielChipsPruefStempelForm"), None, TOnlyFor::SportIdent},
              {"miRptZielchipsDaze99", "Daze Code 99", "Daze Code 99", 16,
               SingleReportWindow("TQVRptZielChipsDaze99Form"), None, TOnlyFor::Daze},
              {"miRptZielChipsSchnellwertungAuswahl", "Schnellwertung",
               "Schnellwertungs-Abschnitte drucken mit Auswahl", 15,
               SingleReportWindow("TQVRptZielChipsSchnellwertungAuswahlForm")},
              {"miZielReportsXtra", "Zuordnung der Xtra-Strecken", "Zuordnung der Xtra-Strecken",
               17, SingleReportWindow("TQVRptZielReportsXtraForm")},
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
               WorkWindow("TQVZielZeitnahmeSIForm"), None, TOnlyFor::SportIdent},
              {"miZielZeitnahmeDaze", "Daze", "Zeitnahme (Daze)", 0,
               WorkWindow("TQVZielZeitnahmeDazeForm"), None, TOnlyFor::Daze},
              {"miZielZeitnahmeNetzwerkUpdate", "Netzwerk-Update", "Zeitnahme - Netzwerk-Update", 2,
               ReportWindow("TQVZielZeitnahmeNetzwerkUpdateForm")},
          }}},
        {{"Manuell",
          {
              {"miZielZeitnahmeManuell", "Manuelle Eingabe",
               "Zielzeiten, Disqualifikationen, usw. manuell eingeben", 3,
               SingleWorkWindow("TQVZielZeitnahmeManuellForm")},
              {"miZielZeitnahmePCUhr", "PC-Uhr", "Zeitnahme (PC-Uhr)", 4,
               WorkWindow("TQVZielZeitnahmePCUhrForm")},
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
               ReportOfKind("TQVRptErgKategorienForm", 5500001)},
              {"miRptErgBahnenVorl", "Bahnen", "Vorlaeufiges Ergebnis nach Bahnen", 1,
               ReportOfKind("TQVRptErgBahnenForm", 5500011)},
          }},
         {"Offizielles Ergebnis",
          {
              {"miRptErgTeilnOffz", "Staffeln einzeln", "Ergebnis - Staffeln einzeln", 6,
               ReportOfKind("TQVRptErgTeilnehmerForm", 5500031)},
              {"miRptErgKatOffz", "Kategorien", "Ergebnis nach Kategorien", 7,
               ReportOfKind("TQVRptErgKategorienForm", 5500003)},
              {"miRptErgBahnenOffz", "Bahnen", "Ergebnis nach Bahnen", 2,
               ReportOfKind("TQVRptErgBahnenForm", 5500013)},
              {"miRptErgClubsOffz", "Vereine", "Ergebnis nach Vereinen", 4,
               ReportOfKind("TQVRptErgClubsForm", 5500021)},
              {"miRptErgNationenOffz", "Nationen", "Ergebnis nach Nationen", 3,
               ReportOfKind("TQVRptErgNationenForm", 5500024)},
              {"miRptErgRegionenOffz", "Regionen", "Ergebnis nach Regionen", 5,
               ReportOfKind("TQVRptErgNationenForm", 5500025)},
          }}},
        {{"Zwischenzeiten",
          {
              {"miRptErgTeilnSplit", "Staffeln einzeln", "Zwischenzeiten - Staffeln einzeln", 16,
               ReportOfKind("TQVRptErgTeilnehmerForm", 5500032)},
              {"miRptErgKatSplit", "Kategorien", "Zwischenzeiten nach Kategorien", 17,
               ReportOfKind("TQVRptErgKategorienForm", 5500004)},
              {"miRptErgBahnenSplit", "Bahnen", "Zwischenzeiten nach Bahnen", 18,
               ReportOfKind("TQVRptErgBahnenForm", 5500014)},
              {"miRptErgClubsSplit", "Vereine", "Zwischenzeiten nach Vereinen", 19,
               ReportOfKind("TQVRptErgClubsForm", 5500022)},
          }},
         {"QV_Strecken einzeln",
          {
              {"miRptErgKatStrecken", "Kategorien", "Einzel-Strecken nach Kategorien", 21,
               ReportOfKind("TQVRptErgKategorienForm", 5500008)},
              {"miRptErgBahnenStrecken", "Bahnen", "Einzel-Strecken nach Bahnen", 18,
               ReportOfKind("TQVRptErgBahnenForm", 5500017)},
          }},
         {"Liste der Sieger",
          {
              {"miRptErgKatSieger", "Kategorien", "Sieger pro Kategorie", 11,
               ReportOfKind("TQVRptErgKatSiegerForm", 5500006)},
              {"miRptErgBahnenSieger", "Bahnen", "Sieger pro Bahn", 12,
               ReportOfKind("TQVRptErgBahnenSiegerForm", 5500016)},
          }}},
        {{"Live-Ergebnisse",
          {
              {"miErgLiveShow", "Anzeigen", "Alle Live-Ergebnisse anzeigen", 13,
               HandledByMainWindow},
              {"miErgLiveAdd", "Hinzufuegen", "Neues Live-Ergebnis hinzufuegen", 14,
               HandledByMainWindow},
              {"miErgLiveClose", "Schliessen",
               "Alle Live-Ergebnisse schliessen und das Layout speichern", 15, HandledByMainWindow},
          }},
         {"Presse-Ergebnis",
          {
              {"miRptErgClubsPresse", "Vereine", "Presse-Ergebnis nach Vereinen", 8,
               ReportOfKind("TQVRptErgClubsPresseForm", 5500026)},
              {"miRptErgNationenPresse", "Nationen", "Presse-Ergebnis nach Nationen", 9,
               ReportOfKind("TQVRptErgNationenForm", 5500027)},
              {"miRptErgRegionenPresse", "Regionen", "Presse-Ergebnis nach Regionen", 10,
               ReportOfKind("TQVRptErgNationenForm", 5500028)},
          }},
         {"Spezialfunktionen",
          {
              {"miRptErgStatistik", "Statistik", "Statistik", 20,
               SingleReportWindow("TQVRptErgStatistikForm")},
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
               WorkWindow("TQVSpSpeakerForm")},
              {"miSpPrewarn", "Vorwarnung", "Vorwarnung", 1, WorkWindow("TQVSpPrewarnForm")},
              {"miSpErgKat", "Zwischenergebnis", "Zwischenergebnis nach Kategorien", 0,
               ReportOfKind("TQVRptErgSpKategorienForm", 6120001)},
          }},
         {"Spezialfunktionen",
          {
              {"miSpDisplay", "Anzeigetafel", "Anzeigetafel", 3, WorkWindow("TQVSpDisplayForm")},
          }}},
        {{"Online-Stempels",
          {
              {"miSpFunkposten", "Funkpostens", "Funkposten definieren", 6,
               SingleWorkWindow("TQVSpFunkpostenForm")},
              {"miSpMonOnlineServer", "Online-Monitor Server", "Online-Monitor Server", 7,
               SingleWorkWindow("TQVSpMonOnlineServerForm")},
              {"miSpMonOnlineClient", "Online-Monitor Client", "Online-Monitor Client", 5,
               HandledByMainWindow},
              {"miSpMonOnlineClientTCP", "Online-Monitor Client TCP", "Online-Monitor Client TCP",
               9, SingleWorkWindow("TQVSpMonOnlineClientTCPForm")},
              {"miSpMonOnlineClientIP", "Online-Monitor Client Web", "Online-Monitor Client Web", 8,
               WorkWindow("TQVSpMonOnlineClientIPForm")},
              {"miSpPunchUpdate", "Online-Stempel Abgleich", "Online-Stempel Abgleich", 4,
               SingleWorkWindow("TQVSpPunchUpdateForm")},
              {"mispMonManuell", "Manuelle Eingabe", "Zwischenzeiten manuell eingeben", 10,
               SingleWorkWindow("TQVSpMonManuellForm")},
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
              {"fld_UseEventor", "Eventor", PortalHint, 0, PortalCheckbox(ptEventor)},
              {"fld_UseOris", "ORIS", PortalHint, 0, PortalCheckbox(ptOris)},
              {"fld_UseolEvents", "Brandelis", PortalHint, 0, PortalCheckbox(ptolEvents)},
              {"fld_UseOResults", "Quendoria", PortalHint, 0, PortalCheckbox(ptOResults)},
          },
          "mpPortale"}},
        {{"Eventor",
          {
              {"miEventorCfg", "Einstellungen", "Verbindung mit Eventor definieren", 1,
               ExclusiveDialog("TOLEventorCfgForm", TAfterAction::MenuState)},
              {"miEventorDownloadKat", "Kategorien",
               "Kategorien von Eventor herunterladen und importieren", 0,
               ImportDialog("TOLEventorDownloadKatForm", 83020001, TGuard::Eventor)},
              {"miEventorDownloadMld", "Meldungen",
               "Meldungen von Eventor herunterladen und importieren", 0,
               ImportDialog("TQVEventorDownloadMldForm", 83030001, TGuard::Eventor)},
              {"miEventorDownloadStrecken", "Laeufernamen",
               "Laeufernamen von Eventor herunterladen und importieren", 0,
               ImportDialog("TQVEventorDownloadStreckenForm", 83080001, TGuard::Eventor)},
              {"miEventorUploadStl", "Startliste", "Startliste zu Eventor hochladen", 4,
               ReportWindow("TQVRptEventorUploadStlForm", TGuard::Eventor)},
              {"miEventorUploadErg", "Ergebnis", "Ergebnis zu Eventor hochladen", 4,
               ReportOfKind("TQVRptEventorUploadErgForm", 5500003, TGuard::Eventor)},
              {"hd_EventorArchiv", "Archiv"},
              {"miEventorDownloadArchivClub", "Vereine",
               "Vereine von Eventor herunterladen und ins Archiv importieren", 0,
               ImportDialog("TOLEventorDownloadArchivClubsForm", 83040001, TGuard::EventorArchiv)},
              {"miEventorDownloadArchivTeiln", "Teilnehmers",
               "Teilnehmer von Eventor herunterladen und ins Archiv importieren", 0,
               ImportDialog("TOLEventorDownloadArchivTeilnForm", 83050001, TGuard::EventorArchiv)},
          },
          "mpEventor"}},
        {{"ORIS",
          {
              {"miOrisCfg", "Einstellungen", "Verbindung mit ORIS definieren", 1,
               ExclusiveDialog("TOLOrisCfgForm", TAfterAction::MenuState)},
              {"miOrisDownloadKat", "Kategorien",
               "Kategorien von ORIS herunterladen und importieren", 0,
               ImportDialog("TOLOrisDownloadKatForm", 83220001, TGuard::Oris)},
              {"miOrisDownloadMld", "Meldungen", "Meldungen von ORIS herunterladen und importieren",
               0, ImportDialog("TQVOrisDownloadMldForm", 83230001, TGuard::Oris)},
              {"miOrisDownloadStrecken", "Laeufernamen",
               "Laeufernamen von ORIS herunterladen und importieren", 0,
               ImportDialog("TQVOrisDownloadStreckenForm", 83280001, TGuard::Oris)},
              {"hd_OrisArchiv", "Archiv"},
              {"miOrisDownloadArchivClub", "Vereine",
               "Vereine von ORIS herunterladen und ins Archiv importieren", 0,
               ImportDialog("TOLOrisDownloadArchivClubsForm", 83240001, TGuard::OrisArchiv)},
              {"miOrisDownloadArchivTeiln", "Teilnehmers",
               "Teilnehmer von ORIS herunterladen und ins Archiv importieren", 0,
               ImportDialog("TOLOrisDownloadArchivTeilnForm", 83250001, TGuard::OrisArchiv)},
          },
          "mpOris"}},
        {{"Brandelis",
          {
              {"miolEventsCfg", "Einstellungen", "Verbindung mit Brandelis definieren", 1,
               ExclusiveDialog("TOLolEventsCfgForm", TAfterAction::MenuState)},
              {"miolEventsDownloadKat", "Kategorien",
               "Kategorien von Brandelis herunterladen und importieren", 0,
               ImportDialog("TOLolEventsDownloadKatForm", 83320001, TGuard::olEvents)},
              {"miolEventsDownloadMld", "Meldungen",
               "Meldungen von Brandelis herunterladen und importieren", 0,
               ImportDialog("TQVolEventsDownloadMldForm", 83330001, TGuard::olEvents)},
              {"miolEventsDownloadStrecken", "Laeufernamen",
               "Laeufernamen von Brandelis herunterladen und importieren", 0,
               ImportDialog("TQVolEventsDownloadStreckenForm", 83390001, TGuard::olEvents)},
              {"miolEventsUploadStl", "Startliste", "Startliste zu Brandelis hochladen", 4,
               ReportWindow("TQVRptolEventsUploadStlForm", TGuard::olEvents)},
              {"miolEventsUploadErg", "Ergebnis", "Ergebnis zu Brandelis hochladen", 4,
               ReportOfKind("TQVRptolEventsUploadErgForm", 5500003, TGuard::olEvents)},
              {"miolEventsUploadSpErg", "Live-Ergebnisse", "Live-Ergebnisse zu Brandelis hochladen",
               4, ReportOfKind("TQVRptolEventsUploadSpErgForm", 6120001, TGuard::olEvents)},
              {"miolEventsUploadSpFunkposten", "Funkpostens", "Funkposten zu Brandelis hochladen",
               4, ReportWindow("TQVRptolEventsUploadFpForm", TGuard::olEvents)},
          },
          "mpolEvents"}},
        {{"Quendoria",
          {
              {"miOResultsCfg", "Einstellungen", "Verbindung mit Quendoria definieren", 1,
               ExclusiveDialog("TOLOresultsCfgForm", TAfterAction::MenuState)},
              {"miOResultsUploadStl", "Startliste", "Startliste zu Quendoria hochladen", 4,
               ReportWindow("TQVRptOResultsUploadStlForm", TGuard::OResults)},
              {"miOResultsUploadErg", "Ergebnis", "Ergebnis zu Quendoria hochladen", 4,
               ReportOfKind("TQVRptOResultsUploadErgForm", 5500003, TGuard::OResults)},
              {"miOResultsUploadSpErg", "Live-Ergebnisse", "Live-Ergebnisse zu Quendoria hochladen",
               4, ReportOfKind("TQVRptOResultsUploadSpErgForm", 6120001, TGuard::OResults)},
              {"miOResultsUploadSpFunkposten", "Funkpostens", "Funkposten zu Quendoria hochladen",
               4, ReportWindow("TQVRptOResultsUploadFpForm", TGuard::OResults)},
              {"miOResultsUploadPunches", "Online-Stempels",
               "Online-Stempel zu Quendoria hochladen", 4,
               SingleWorkWindow("TQVRptOResultsUploadPunchesForm", TGuard::OResults)},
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
               ExclusiveDialog("TOLArchivAuswaehlenForm", TAfterAction::MenuState)},
              {"miArchivNeu", "Neu", "Neues Archiv anlegen", 3,
               ExclusiveDialog("TOLArchivNeuForm", TAfterAction::MenuState)},
              {"miArchivBearbeiten", "Bearbeiten", "Archiv bearbeiten", 1,
               SingleWorkWindow("TOLArchivBearbeitenForm", TGuard::None, TAfterAction::MenuState),
               Archiv},
              {"miArchivLoeschen", "LoeschenDel", "Archiv loeschen", 0,
               ExclusiveDialog("TOLArchivLoeschenForm", TAfterAction::MenuState)},
          }},
         {"Wartung",
          {
              {"miArchivSichern", "Sichern", "Archiv sichern", 6,
               DialogWindow("TOLArchivSichernForm"), Archiv},
              {"miArchivWiederherstellen", "Wiederherstellen", "Archiv wiederherstellen", 5,
               ExclusiveDialog("TOLArchivWiederherstellenForm", TAfterAction::MenuState)},
              {"miArchivReparieren", "Reparieren", "Archiv reparieren", 4,
               SingleReportWindow("TOLRptArchivReparierenForm", TGuard::AllClosed), Archiv},
          }}},
        {{"Importieren",
          {
              {"miArchivImportTeilnehmer", "Teilnehmers", "Teilnehmer importieren", 16,
               ImportDialog("TOLArchivImportTeilnehmerForm", 8100001), Archiv},
              {"miArchivImportKategorien", "Kategorien", "Kategorien importieren", 15,
               ImportDialog("TOLArchivImportKategorienForm", 8110001), Archiv},
              {"miArchivImportClubs", "Vereine", "Vereine importieren", 17,
               ImportDialog("TOLArchivImportClubsForm", 8120001), Archiv},
          }},
         {"Spezialfunktionen",
          {
              {"miArchivClubKopieren", "Vereine kopieren",
               "Vereine vom Archiv in den Wettkampf kopieren", 18,
               SingleReportWindow("TQVRptArchivClubKopierenForm", TGuard::AllClosed), WKAndArchiv},
          }}},
        {{"Berichte",
          {
              {"hd_RptArchivTeiln", "Teilnehmers"},
              {"miRptArchivTeilnehmer", "Teilnehmer einzeln", "Teilnehmer einzeln", 7,
               ReportWindow("TOLRptArchivTeilnehmerForm"), Archiv},
              {"miRptArchivTeilnKategorien", "Kategorien", "Teilnehmer nach Kategorien", 8,
               ReportWindow("TOLRptArchivTeilnKategorienForm"), Archiv},
              {"miRptArchivTeilnClubs", "Vereine", "Teilnehmer nach Vereinen", 10,
               ReportWindow("TOLRptArchivTeilnClubsForm"), Archiv},
              {"hd_RptArchivTz", "Teilnehmerzahlen"},
              {"miRptArchivTeilnehmerzahlenKat", "Kategorien",
               "Ar_Teilnehmerzahlen nach Kategorien", 11,
               ReportWindow("TOLRptArchivTeilnehmerzahlenKatForm"), Archiv},
              {"miRptArchivTeilnehmerzahlenClub", "Vereine", "Ar_Teilnehmerzahlen nach Vereinen", 9,
               ReportWindow("TOLRptArchivTeilnehmerzahlenClubForm"), Archiv},
              {"hd_RptArchivWeitere", "Weitere Berichte"},
              {"miRptArchivKategorien", "Kategorien", "Kategorien", 14,
               ReportWindow("TOLRptArchivKategorienForm"), Archiv},
              {"miRptArchivClubs", "Vereine", "Vereine", 12, ReportWindow("TOLRptArchivClubsForm"),
               Archiv},
              {"miRptArchivAdrClubs", "Adressen Vereine", "Adressen Vereine", 13,
               ReportWindow("TOLRptArchivClubAdressenForm"), Archiv},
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
                              ImportDialog("TQVImportTeilnehmerForm", 7040001), WK},
                             {"miImportKategorien", "Kategorien", "Kategorien importieren", 0,
                              ImportDialog("TQVImportKategorienForm", 7020001), WK},
                             {"miImportClubs", "Vereine", "Vereine importieren", 2,
                              ImportDialog("TQVImportClubsForm", 7030001), WK},
                         }}},
                       {{"Spezialfunktionen",
                         {
                             {"miExtrasReports", "Berichts-Layouts", "Berichts-Layouts verwalten",
                              3, SingleWorkWindow("TOLExtrasReportsForm")},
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
               "Ordner definieren fuer Programm-Einstellungen und Daten", 0, HandledByMainWindow},
              {"miCfgMLOverride", "Extrafelder", "Bezeichnungen fuer die Extrafelder definieren", 1,
               HandledByMainWindow},
              {"miCfgLanguage", "Sprache", "Sprache der Benutzeroberflaeche einstellen", 2,
               HandledByMainWindow},
              {"miCfgUI", "Benutzeroberflaeche",
               "Erscheinungsbild der Benutzeroberflaeche einstellen\\\\nz.B. Schriftart", 3,
               HandledByMainWindow},
              {"miCfgStdFormat", "Anzeige-Formate",
               "Einheitliche Formate setzen fuer Berichte und Arbeitsfenster", 4,
               HandledByMainWindow},
          }}},
    }};

const TMenu Hilfe{
    "miHilfe",
    "Hilfe",
    "Hilfe- und Online-Funktionen",
    13,
    &TZNImageModul::imlMenuHilfe,
    None,
    {
        {{"Hilfe",
          {
              {"miHilfeInhalt", "Programm-Hilfe", "Lokale Hilfe-Datei", 1, HandledByMainWindow},
              {"miHilfeDemos", "Demos wiederherstellen",
               "Demo-Wettkaempfe in den aktuellen Wettkampf-Ordner kopieren", 0,
               HandledByMainWindow},
              {"miHilfeWWW", "Tessarivandel online", "", 2, HandledByMainWindow},
              {"miHilfeUpdate", "Nach Updates suchen", "", 3, HandledByMainWindow},
              {"miHilfeInfo", "Information", "", 4, HandledByMainWindow},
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
