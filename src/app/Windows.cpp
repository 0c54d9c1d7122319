#include "app/Windows.h"

#include "archive/clubcopy/QVRptArchivClubKopieren.h"
#include "archive/import/OLArchivImportClubsDlg.h"
#include "archive/import/OLArchivImportKategorienDlg.h"
#include "archive/import/OLArchivImportTeilnehmerDlg.h"
#include "archive/import/OLRptArchivImportClubs.h"
#include "archive/import/OLRptArchivImportKategorien.h"
#include "archive/import/OLRptArchivImportTeilnehmer.h"
#include "archive/lists/OLRptArchivClubs.h"
#include "archive/lists/OLRptArchivKategorien.h"
#include "archive/lists/OLRptArchivTeilnGruppen.h"
#include "archive/lists/OLRptArchivTeilnehmer.h"
#include "archive/lists/OLRptArchivTeilnehmerzahlen.h"
#include "archive/manage/OLArchivAuswaehlen.h"
#include "archive/manage/OLArchivLoeschen.h"
#include "archive/manage/OLArchivNeu.h"
#include "archive/manage/OLArchivSichern.h"
#include "archive/manage/OLArchivWiederherstellen.h"
#include "archive/manage/OLRptArchivReparieren.h"
#include "archive/window/OLArchivBearbeiten.h"
#include "chips/settings/ChipSettings.h"
#include "chips/settings/QVDazeCfg.h"
#include "chips/settings/QVSICfg.h"
#include "courses/import/QVBahnImportDlg.h"
#include "courses/import/QVBahnVerteilungImport.h"
#include "courses/import/QVRptBahnImport.h"
#include "courses/import/QVRptBahnVerteilungImport.h"
#include "courses/lists/QVRptBahnBahnen.h"
#include "courses/lists/QVRptBahnKategorien.h"
#include "courses/lists/QVRptBahnPosReserv.h"
#include "courses/lists/QVRptBahnPosten.h"
#include "courses/lists/QVRptBahnVerteilung.h"
#include "courses/lists/QVRptBahnVerteilungPruefen.h"
#include "courses/lists/QVRptBahnVerteilungTz.h"
#include "courses/windows/QVBahnBahnen.h"
#include "courses/windows/QVBahnKategorien.h"
#include "courses/windows/QVBahnPosReserv.h"
#include "courses/windows/QVBahnVerteilung.h"
#include "data/backup/OLWKSichern.h"
#include "entries/import/QVImportTeilnehmer.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/QVMldImportFin.h"
#include "entries/import/QVRptImportTeilnehmer.h"
#include "entries/import/QVRptMldImport.h"
#include "entries/import/QVRptMldImportFin.h"
#include "entries/import/classes/QVRptImportKategorien.h"
#include "entries/import/clubs/QVImportClubs.h"
#include "entries/import/clubs/QVRptImportClubs.h"
#include "entries/import/runners/QVMldImportChipnr.h"
#include "entries/import/runners/QVMldImportStrecken.h"
#include "entries/import/runners/QVRptMldImportChipnr.h"
#include "entries/import/runners/QVRptMldImportStrecken.h"
#include "entries/lists/QVRptMldMeldungenClubs.h"
#include "entries/lists/QVRptMldMeldungenKategorien.h"
#include "entries/lists/QVRptMldMeldungenTeilnehmer.h"
#include "entries/lists/QVRptMldStartgeld.h"
#include "entries/lists/QVRptMldStartgeldClubs.h"
#include "entries/lists/QVRptMldStartgeldTeilnehmer.h"
#include "entries/reports/QVRptMldClubAdressen.h"
#include "entries/reports/QVRptMldClubs.h"
#include "entries/reports/QVRptMldKategorien.h"
#include "entries/reports/QVRptMldTeilnStAdressen.h"
#include "entries/reports/QVRptMldTeilnehmerzahlen.h"
#include "entries/window/OLMldStgCfg.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "finish/assignment/QVZielChipsZuordnen.h"
#include "finish/cards/CardRecheck.h"
#include "finish/evaluation/QVZielChipsAuswerten.h"
#include "finish/lists/QVRptZielChips.h"
#include "finish/lists/QVRptZielChipsCodeKontrolle.h"
#include "finish/lists/QVRptZielChipsDaze99.h"
#include "finish/lists/QVRptZielChipsFehlstempel.h"
#include "finish/lists/QVRptZielChipsPostenWerten.h"
#include "finish/lists/QVRptZielChipsPruefstempel.h"
#include "finish/lists/QVRptZielChipsSchnellwertungAuswahl.h"
#include "finish/lists/QVRptZielReportsNC.h"
#include "finish/lists/QVRptZielReportsProtokoll.h"
#include "finish/lists/QVRptZielReportsPruefen.h"
#include "finish/lists/QVRptZielReportsXtra.h"
#include "finish/lists/QVRptZielSIStationenNotStarted.h"
#include "finish/manual/QVZielZeitnahmeManuell.h"
#include "finish/readout/QVZielChipReaderServer.h"
#include "finish/readout/QVZielChipsLesen.h"
#include "finish/recovery/QVZielBackupCS.h"
#include "finish/recovery/QVZielLogDateien.h"
#include "finish/stations/QVRptZielSIStationen.h"
#include "finish/stations/QVRptZielSIStationenStempel.h"
#include "finish/stations/QVZielSIStationenAuswerten.h"
#include "finish/timing/window/QVZielZeitnahmeDaze.h"
#include "finish/timing/window/QVZielZeitnahmePCUhr.h"
#include "finish/timing/window/QVZielZeitnahmeSI.h"
#include "finish/update/QVZielZeitnahmeNetzwerkUpdate.h"
#include "framework/dialogs/ZNMLOverrideDlg.h"
#include "framework/work/WindowRegistry.h"
#include "imports/QVImportKategorien.h"
#include "online/client/QVSpMonOnlineClientTCP.h"
#include "online/controls/QVRptSpFunkposten.h"
#include "online/controls/QVSpFunkposten.h"
#include "online/manual/QVSpMonManuell.h"
#include "online/server/QVSpMonOnlineServer.h"
#include "online/station/QVSpMonOnlineClient.h"
#include "online/station/QVSpMonOnlineClientDaze.h"
#include "online/update/QVSpPunchUpdate.h"
#include "online/web/QVSpMonOnlineClientIP.h"
#include "reports/editors/LayoutEditors.h"
#include "reports/editors/files/OLExtrasReports.h"
#include "reports/mail/OLRptSendEMails.h"
#include "reports/output/PrintDispatch.h"
#include "reports/output/WebDispatch.h"
#include "results/lists/QVRptErgBahnen.h"
#include "results/lists/QVRptErgClubs.h"
#include "results/lists/QVRptErgKategorien.h"
#include "results/lists/QVRptErgLiveKategorien.h"
#include "results/lists/QVRptErgNationen.h"
#include "results/lists/QVRptErgStatistik.h"
#include "results/lists/QVRptErgTeilnehmer.h"
#include "services/eventor/EventorDownloads.h"
#include "services/eventor/OLEventorCfg.h"
#include "services/eventor/OLEventorClubAssign.h"
#include "services/eventor/OLEventorWKAssign.h"
#include "services/olevents/OLolEventsCfg.h"
#include "services/olevents/olEventsWindows.h"
#include "services/oresults/OLOResultsCfg.h"
#include "services/oresults/OResultsUploads.h"
#include "services/oresults/QVRptOResultsUploadPunches.h"
#include "services/oris/OLOrisCfg.h"
#include "services/oris/OLOrisClubAssign.h"
#include "services/oris/OLOrisWKAssign.h"
#include "services/oris/OrisDownloads.h"
#include "services/upload/EventorUploads.h"
#include "shell/OLCfgFormat.h"
#include "shell/OLCfgSettingsPath.h"
#include "shell/OLCfgUI.h"
#include "shell/OLInfoDlg.h"
#include "shell/QVRptWKReparieren.h"
#include "shell/QVWKAuswaehlen.h"
#include "shell/QVWKBearbeiten.h"
#include "shell/QVWKKopieren.h"
#include "shell/QVWKLoeschen.h"
#include "shell/QVWKNeu.h"
#include "shell/QVWKWiederherstellen.h"
#include "shell/update/ZNWebUpdateDlg.h"
#include "speaker/display/QVSpDisplay.h"
#include "speaker/intermediate/QVRptErgSpKategorien.h"
#include "speaker/prewarning/QVSpPrewarn.h"
#include "speaker/standings/QVSpSpeaker.h"
#include "startlists/checks/QVRptStlErstellenKat.h"
#include "startlists/checks/QVRptStlErstellenKatPruefen.h"
#include "startlists/checks/QVRptStlOrganisationKat.h"
#include "startlists/checks/QVRptStlOrganisationKatPruefen.h"
#include "startlists/draw/QVStlErstellenKat.h"
#include "startlists/lists/QVRptStlBahnen.h"
#include "startlists/lists/QVRptStlClubs.h"
#include "startlists/lists/QVRptStlKategorien.h"
#include "startlists/lists/QVRptStlStartzeiten.h"
#include "startlists/lists/QVRptStlTeilnehmer.h"
#include "startlists/massrestart/QVRptStlNotstart.h"
#include "startlists/massrestart/QVRptStlNotstartListe.h"
#include "startlists/massrestart/QVStlNotstart.h"
#include "startlists/organisation/QVStlOrganisationKat.h"
#include "startlists/restart/QVRptStlRestart.h"
#include "startlists/restart/QVRptStlRestartBerechnen.h"
#include "startlists/restart/QVRptStlRestartClubs.h"
#include "startlists/restart/QVRptStlRestartKategorien.h"
#include "startlists/restart/QVRptStlRestartStartzeiten.h"
#include "startlists/restart/QVRptStlRestartTeilnehmer.h"
#include "startlists/restart/QVStlRestart.h"

// tests/app/MenuWindowsTest.cpp checks that every window that the shell opens is registered here.
#define WINDOW(Form) RegisterWindow<Form>(#Form)

void RegisterWindows() {
    WINDOW(TQVMldTeilnehmerForm);
    WINDOW(TOLMldStgCfgForm);
    WINDOW(TQVWKAuswaehlenForm);
    WINDOW(TQVWKNeuForm);
    WINDOW(TQVWKBearbeitenForm);
    WINDOW(TQVWKLoeschenForm);
    WINDOW(TOLWKSichernForm);
    WINDOW(TQVWKWiederherstellenForm);
    WINDOW(TQVWKKopierenForm);
    WINDOW(TOLArchivAuswaehlenForm);
    WINDOW(TOLArchivNeuForm);
    WINDOW(TOLArchivBearbeitenForm);
    WINDOW(TOLArchivLoeschenForm);
    WINDOW(TOLArchivSichernForm);
    WINDOW(TOLArchivWiederherstellenForm);
    WINDOW(TOLRptArchivReparierenForm);
    WINDOW(TOLRptArchivClubsForm);
    WINDOW(TOLRptArchivClubAdressenForm);
    WINDOW(TOLRptArchivKategorienForm);
    WINDOW(TOLRptArchivTeilnehmerzahlenClubForm);
    WINDOW(TOLRptArchivTeilnehmerzahlenKatForm);
    WINDOW(TOLRptArchivTeilnClubsForm);
    WINDOW(TOLRptArchivTeilnKategorienForm);
    WINDOW(TOLRptArchivTeilnehmerForm);
    WINDOW(TQVRptArchivClubKopierenForm);
    WINDOW(TQVRptWKReparierenForm);
    WINDOW(TOLCfgSettingsPathForm);
    WINDOW(TMLOverrideForm);
    WINDOW(TOLCfgUIForm);
    WINDOW(TOLCfgFormatForm);
    WINDOW(TZNWebUpdateForm);
    WINDOW(TOLInfoForm);
    WINDOW(TOLRptSendEMailsForm);

    WINDOW(TQVBahnBahnenForm);
    WINDOW(TQVBahnKategorienForm);
    WINDOW(TQVBahnPosReservForm);
    WINDOW(TQVRptBahnBahnenForm);
    WINDOW(TQVRptBahnBahnenTzForm);
    WINDOW(TQVRptBahnKategorienForm);
    WINDOW(TQVRptBahnPostenForm);
    WINDOW(TQVRptBahnPostenTzForm);
    WINDOW(TQVRptBahnPostenKatForm);
    WINDOW(TQVRptBahnPosReservForm);
    WINDOW(TQVBahnVerteilungForm);
    WINDOW(TQVRptBahnVerteilungForm);
    WINDOW(TQVRptBahnVerteilungPruefenForm);
    WINDOW(TQVRptBahnVerteilungTzForm);
    WINDOW(TQVBahnImportForm);
    WINDOW(TQVRptBahnImportForm);
    WINDOW(TQVBahnVerteilungImportForm);
    WINDOW(TQVRptBahnVerteilungImportForm);
    WINDOW(TQVStlOrganisationKatForm);
    WINDOW(TQVRptStlOrganisationKatForm);
    WINDOW(TQVRptStlOrganisationKatPruefenForm);
    WINDOW(TQVStlErstellenKatForm);
    WINDOW(TQVRptStlErstellenKatForm);
    WINDOW(TQVRptStlErstellenKatPruefenForm);
    WINDOW(TQVStlNotstartForm);
    WINDOW(TQVStlRestartForm);
    WINDOW(TQVRptStlRestartForm);
    WINDOW(TQVRptStlRestartBerechnenForm);
    WINDOW(TQVRptStlBahnenForm);
    WINDOW(TQVRptStlClubsForm);
    WINDOW(TQVRptStlKategorienForm);
    WINDOW(TQVRptStlStartzeitenForm);
    WINDOW(TQVRptStlTeilnehmerForm);
    WINDOW(TQVRptStlNotstartForm);
    WINDOW(TQVRptStlNotstartListeForm);
    WINDOW(TQVRptStlRestartClubsForm);
    WINDOW(TQVRptStlRestartKategorienForm);
    WINDOW(TQVRptStlRestartStartzeitenForm);
    WINDOW(TQVRptStlRestartTeilnehmerForm);

    WINDOW(TQVZielChipsLesenForm);
    WINDOW(TQVZielChipReaderServerForm);
    WINDOW(TQVZielChipsAuswertenForm);
    WINDOW(TQVZielChipsZuordnenForm);
    WINDOW(TQVZielBackupCSForm);
    WINDOW(TQVZielLogDateienForm);
    WINDOW(TQVZielSIStationenAuswertenForm);
    WINDOW(TQVRptZielSIStationenForm);
    WINDOW(TQVRptZielSIStationenStempelForm);

    WINDOW(TQVRptZielChipsForm);
    WINDOW(TQVRptZielChipsCodeKontrolleForm);
    WINDOW(TQVRptZielChipsDaze99Form);
    WINDOW(TQVRptZielChipsFehlstempelForm);
    WINDOW(TQVRptZielChipsPostenWertenForm);
    WINDOW(TQVRptZielChipsPruefStempelForm);
    WINDOW(TQVRptZielChipsSchnellwertungAuswahlForm);
    WINDOW(TQVRptZielReportsNCForm);
    WINDOW(TQVRptZielReportsProtokollForm);
    WINDOW(TQVRptZielReportsPruefenForm);
    WINDOW(TQVRptZielReportsXtraForm);
    WINDOW(TQVRptZielSIStationenNotStartedForm);
    WINDOW(TQVZielZeitnahmePCUhrForm);
    WINDOW(TQVZielZeitnahmeSIForm);
    WINDOW(TQVZielZeitnahmeDazeForm);
    WINDOW(TQVZielZeitnahmeManuellForm);
    WINDOW(TQVZielZeitnahmeNetzwerkUpdateForm);

    WINDOW(TQVSpSpeakerForm);
    WINDOW(TQVSpPrewarnForm);
    WINDOW(TQVSpDisplayForm);
    WINDOW(TQVRptErgSpKategorienForm);
    WINDOW(TQVSpFunkpostenForm);
    WINDOW(TQVRptSpFunkpostenForm);
    WINDOW(TQVSpMonOnlineServerForm);
    WINDOW(TQVSpMonOnlineClientTCPForm);
    WINDOW(TQVSpMonOnlineClientForm);
    WINDOW(TQVSpMonOnlineClientDazeForm);
    WINDOW(TQVSpMonOnlineClientIPForm);
    WINDOW(TQVSpPunchUpdateForm);
    WINDOW(TQVSpMonManuellForm);
    RegisterChipCallbacks();
    InstallCardRecheck();
    RunAndReassignRadioPunches = [](const auto& cards, const auto& command) {
        TPunchIntake(*AktWK()).RunAndReassignRadioPunches(cards, command);
    };
    WINDOW(TQVSICfgForm);
    WINDOW(TQVDazeCfgForm);
    InstallPublishAndExportOutputs();
    InstallPrintOutputs();
    InstallLayoutEditors();
    WINDOW(TOLExtrasReportsForm);
    WINDOW(TQVRptMldKategorienForm);
    WINDOW(TQVRptMldClubsForm);
    WINDOW(TQVRptMldClubAdressenForm);
    WINDOW(TQVRptMldTeilnStAdressenForm);
    WINDOW(TQVRptMldTeilnehmerzahlenKatForm);
    WINDOW(TQVRptMldTeilnehmerzahlenClubForm);
    WINDOW(TQVRptMldMeldungenKategorienForm);
    WINDOW(TQVRptMldMeldungenClubsForm);
    WINDOW(TQVRptMldMeldungenTeilnehmerForm);
    WINDOW(TQVRptMldStartgeldForm);
    WINDOW(TQVRptMldStartgeldClubsForm);
    WINDOW(TQVRptMldStartgeldTeilnehmerForm);

    WINDOW(TQVMldImportForm);
    WINDOW(TQVRptMldImportForm);
    WINDOW(TQVMldImportStreckenForm);
    WINDOW(TQVRptMldImportStreckenForm);
    WINDOW(TQVMldImportChipnrForm);
    WINDOW(TQVRptMldImportChipnrForm);
    WINDOW(TQVMldImportFinForm);
    WINDOW(TQVRptMldImportFinForm);
    WINDOW(TQVImportClubsForm);
    WINDOW(TQVRptImportClubsForm);
    WINDOW(TQVImportTeilnehmerForm);
    WINDOW(TQVRptImportTeilnehmerForm);
    WINDOW(TQVImportKategorienForm);
    WINDOW(TQVMldImportKategorienForm);
    WINDOW(TQVRptImportKategorienForm);
    WINDOW(TOLArchivImportClubsForm);
    WINDOW(TOLRptArchivImportClubsForm);
    WINDOW(TOLArchivImportKategorienForm);
    WINDOW(TOLRptArchivImportKategorienForm);
    WINDOW(TOLArchivImportTeilnehmerForm);
    WINDOW(TOLRptArchivImportTeilnehmerForm);

    WINDOW(TOLEventorCfgForm);
    WINDOW(TOLEventorClubAssignForm);
    WINDOW(TOLEventorWKAssignForm);
    WINDOW(TOLEventorDownloadKatForm);
    WINDOW(TQVRptEventorDownloadKatForm);
    WINDOW(TQVEventorDownloadMldForm);
    WINDOW(TQVRptEventorDownloadMldForm);
    WINDOW(TQVEventorDownloadStreckenForm);
    WINDOW(TQVRptEventorDownloadStreckenForm);
    WINDOW(TOLEventorDownloadArchivClubsForm);
    WINDOW(TOLRptEventorDownloadArchivClubsForm);
    WINDOW(TOLEventorDownloadArchivTeilnForm);
    WINDOW(TOLRptEventorDownloadArchivTeilnForm);
    WINDOW(TQVRptEventorUploadStlForm);
    WINDOW(TQVRptEventorUploadErgForm);

    WINDOW(TOLOrisCfgForm);
    WINDOW(TOLOrisClubAssignForm);
    WINDOW(TOLOrisWKAssignForm);
    WINDOW(TOLOrisDownloadKatForm);
    WINDOW(TQVRptOrisDownloadKatForm);
    WINDOW(TQVOrisDownloadMldForm);
    WINDOW(TQVRptOrisDownloadMldForm);
    WINDOW(TQVOrisDownloadStreckenForm);
    WINDOW(TQVRptOrisDownloadStreckenForm);
    WINDOW(TOLOrisDownloadArchivClubsForm);
    WINDOW(TOLRptOrisDownloadArchivClubsForm);
    WINDOW(TOLOrisDownloadArchivTeilnForm);
    WINDOW(TOLRptOrisDownloadArchivTeilnForm);

    WINDOW(TOLolEventsCfgForm);
    WINDOW(TOLolEventsDownloadKatForm);
    WINDOW(TQVRptolEventsDownloadKatForm);
    WINDOW(TQVolEventsDownloadMldForm);
    WINDOW(TQVRptolEventsDownloadMldForm);
    WINDOW(TQVolEventsDownloadStreckenForm);
    WINDOW(TQVRptolEventsDownloadStreckenForm);
    WINDOW(TQVRptolEventsUploadStlForm);
    WINDOW(TQVRptolEventsUploadErgForm);
    WINDOW(TQVRptolEventsUploadSpErgForm);
    WINDOW(TQVRptolEventsUploadFpForm);

    WINDOW(TOLOresultsCfgForm);
    WINDOW(TQVRptOResultsUploadStlForm);
    WINDOW(TQVRptOResultsUploadErgForm);
    WINDOW(TQVRptOResultsUploadSpErgForm);
    WINDOW(TQVRptOResultsUploadFpForm);
    WINDOW(TQVRptOResultsUploadPunchesForm);

    WINDOW(TQVRptErgKategorienForm);
    WINDOW(TQVRptErgKatSiegerForm);
    WINDOW(TQVRptErgLiveKategorienForm);
    WINDOW(TQVRptErgBahnenForm);
    WINDOW(TQVRptErgBahnenSiegerForm);
    WINDOW(TQVRptErgClubsForm);
    WINDOW(TQVRptErgClubsPresseForm);
    WINDOW(TQVRptErgNationenForm);
    WINDOW(TQVRptErgTeilnehmerForm);
    WINDOW(TQVRptErgStatistikForm);
}
