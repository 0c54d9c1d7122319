/*
 * Finds, by a window's class name, what has to be done differently when that window is tested:
 * which menu entry opens it, what to prepare, which boxes to answer and which words to accept.
 * SpecialOf searches a constant table and returns a copy of the entry, or an entry with default
 * values if the window isn't listed. The preparations either leave the PC without serial ports or
 * write a free port to a report's settings file. Both have to happen before the program starts,
 * since its windows look for ports and settings later.
 */
#include "SpecialWindows.h"

#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"
#include "support/chips/SimPort.h"
#include "support/online/FreePort.h"

// Hides the serial ports of this PC: a simulated port takes their place and is then removed.
static void WithoutPorts(ProgramTest&) {
    // The variable is needed although nothing reads it: the port lasts until the function returns.
    // Windows opened afterwards find no port and show boxes such as NoDevice.
    const TSimPort port("ttyNone");
}

// Chooses a free port, since this PC or another test may use the default one.
static void ListenAtFreePort(const char* reportId, const char* section) {
    // Changes just the port in the report's own settings file. The section differs between
    // windows, for example "Receiver" or "TCPClient", and has to match the one that the window
    // reads.
    IniFile ini(GetReportIniDateiName(reportId));
    ini.WriteInteger(section, "Port", FreePort());
    ini.Save();
}

// Boxes that several windows share are defined once. The text is the German one, in the spelling
// of the program, here "Geraet", because the translation is looked up from it.
static const TExpectedBox NoDevice{"Kein Geraet angeschlossen"};
static const TExpectedBox NoReceiver{"Bitte definieren Sie den Empfaenger fuer den Transfer!"};
// Answered with Yes, since the window would stay open after No.
static const TExpectedBox EndMonitor{"Wollen Sie wirklich den Online-Monitor schliessen?",
                                     "btn_Yes"};
static const TExpectedBox EndTiming{"Wollen Sie wirklich die Zeitnahme beenden?", "btn_Yes"};
// Yes lets the import really run, so the test also covers what happens after the question.
static const TExpectedBox RunImport{"Import starten?", "btn_Yes"};

// EveryWindowTest.cpp itself provides a chip system, an archive or a linked web service. Windows
// that need nothing else aren't listed here.
static const TSpecialWindow SpecialWindows[]{
    {.Window = "TOLCfgSettingsPathForm", .Entry = "miCfgSettingsPath"},
    {.Window = "TMLOverrideForm",
     .Entry = "miCfgMLOverride",
     .Words = "Num User Fee Address Line Club Start Text"},
    {.Window = "TOLCfgUIForm", .Entry = "miCfgUI"},
    {.Window = "TOLCfgFormatForm", .Entry = "miCfgStdFormat"},
    {.Window = "TOLInfoForm", .Entry = "miHilfeInfo"},
    {.Window = "TQVRptErgLiveKategorienForm", .Entry = "miErgLiveAdd"},
    {.Window = "TQVSpMonOnlineClientForm",
     .Entry = "miSpMonOnlineClient",
     .Prepare = WithoutPorts,
     .Boxes = {NoDevice, NoReceiver, EndMonitor}},
    {.Window = "TQVSpMonOnlineClientDazeForm",
     .Entry = "miSpMonOnlineClient",
     .Prepare =
         [](ProgramTest& program) {
             // This window has the same menu entry as the one before. UseDaze makes the entry open
             // the Daze variant, and without it the other class would appear. Lambdas in this
             // table can't capture anything, as Prepare is a plain function pointer.
             program.UseDaze();
             WithoutPorts(program);
         },
     .Boxes = {NoDevice, NoReceiver, EndMonitor}},
    {.Window = "TQVSpMonOnlineClientIPForm", .Boxes = {EndMonitor}},
    {.Window = "TQVStlErstellenKatForm",
     .Boxes = {{"Einige Teilnehmer haben bereits Zielzeiten."}}},
    {.Window = "TQVZielChipsLesenForm",
     .Prepare = WithoutPorts,
     .Boxes = {NoDevice, {"Etiketten drucken"}}},
    {.Window = "TQVZielChipReaderServerForm", .Boxes = {{"Etiketten drucken"}}},
    {.Window = "TQVRptZielChipsPostenWertenForm", .Boxes = {{"Posten werten", "btn_Cancel"}}},
    {.Window = "TQVZielZeitnahmePCUhrForm", .Prepare = WithoutPorts, .Boxes = {EndTiming}},
    {.Window = "TQVZielZeitnahmeSIForm", .Prepare = WithoutPorts, .Boxes = {NoDevice, EndTiming}},
    {.Window = "TQVZielZeitnahmeDazeForm",
     .Prepare = WithoutPorts,
     .Boxes = {NoDevice, {"Kein Zeitnahme-Geraet angeschlossen"}, EndTiming}},
    {.Window = "TQVRptMldImportForm", .Boxes = {RunImport}},
    {.Window = "TQVRptBahnImportForm", .Boxes = {RunImport}},
    {.Window = "TQVRptBahnVerteilungImportForm", .Boxes = {RunImport}},
    {.Window = "TQVRptMldImportStreckenForm", .Boxes = {RunImport}},
    {.Window = "TQVRptMldImportChipnrForm", .Boxes = {RunImport}},
    {.Window = "TQVRptMldImportFinForm", .Boxes = {RunImport}},
    {.Window = "TQVRptImportClubsForm", .Boxes = {RunImport}},
    {.Window = "TQVRptImportTeilnehmerForm", .Boxes = {RunImport}},
    {.Window = "TQVRptImportKategorienForm", .Boxes = {RunImport}},
    {.Window = "TOLRptArchivImportClubsForm", .Boxes = {RunImport}},
    {.Window = "TOLRptArchivImportKategorienForm", .Boxes = {RunImport}},
    {.Window = "TOLRptArchivImportTeilnehmerForm", .Boxes = {RunImport}},
    {.Window = "TQVRptEventorDownloadKatForm", .Boxes = {RunImport}},
    {.Window = "TQVRptEventorDownloadMldForm", .Boxes = {RunImport}},
    {.Window = "TQVRptEventorDownloadStreckenForm", .Boxes = {RunImport}},
    {.Window = "TOLRptEventorDownloadArchivClubsForm", .Boxes = {RunImport}},
    {.Window = "TOLRptEventorDownloadArchivTeilnForm", .Boxes = {RunImport}},
    {.Window = "TQVRptOrisDownloadKatForm", .Boxes = {RunImport}},
    {.Window = "TQVRptOrisDownloadMldForm", .Boxes = {RunImport}},
    {.Window = "TQVRptOrisDownloadStreckenForm", .Boxes = {RunImport}},
    {.Window = "TOLRptOrisDownloadArchivClubsForm", .Boxes = {RunImport}},
    {.Window = "TOLRptOrisDownloadArchivTeilnForm", .Boxes = {RunImport}},
    {.Window = "TQVRptolEventsDownloadKatForm", .Boxes = {RunImport}},
    {.Window = "TQVRptolEventsDownloadMldForm", .Boxes = {RunImport}},
    {.Window = "TQVRptolEventsDownloadStreckenForm", .Boxes = {RunImport}},
    {.Window = "TQVRptOResultsUploadPunchesForm",
     .Prepare = [](ProgramTest&) { ListenAtFreePort("083560001", "Receiver"); },
     .Boxes = {{"Wollen Sie wirklich das Fenster schliessen?", "btn_Yes"}}},
    {.Window = "TQVZielZeitnahmeManuellForm", .Boxes = {{"Etiketten drucken"}}},
    {.Window = "TQVSpMonOnlineServerForm",
     .Prepare = [](ProgramTest&) { ListenAtFreePort("006050001", "SpeakerServer"); },
     .Boxes = {EndMonitor}},
    {.Window = "TQVSpMonOnlineClientTCPForm",
     .Prepare = [](ProgramTest&) { ListenAtFreePort("006140001", "TCPClient"); },
     .Boxes = {NoReceiver, EndMonitor}},
    {.Window = "TQVRptArchivClubKopierenForm", .Boxes = {RunImport}},
};

// The first match wins, so a second entry for the same window would have no effect. For
// "TOLCfgUIForm" the result has the entry "miCfgUI", no boxes and a null Prepare, which callers
// must check before calling it.
TSpecialWindow SpecialOf(const QString& window) {
    for (const TSpecialWindow& special : SpecialWindows) {
        // QString compares the characters here, not the pointers, and upper and lower case must
        // match.
        if (window == special.Window) return special;
    }
    // Window and Entry are empty texts rather than null, so they can be compared and converted
    // without a check.
    return {};
}
