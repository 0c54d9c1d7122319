/*
 * Adapts five import windows to files fetched from an online service. The constructors hand the
 * run's name, title, report number and help number to the import base class, then fill the top of
 * the window: the event panel for classes, entries and runners' names, the server and an archive
 * title for the two archive runs. Apart from AcceptLine, the overrides call the base method first
 * and then add their own step, so they depend on what the base has already read or created.
 */
#include "services/download/DownloadRuns.h"

#include "entries/import/QVMldImport.h"
#include "entries/import/TeamImport.h"
#include "framework/formats/RptFontStyle.h"
#include "platform/files/IniFile.h"
#include "services/download/DownloadForms.h"
#include "services/link/EventPanel.h"

namespace {

TImportInfo ImportInfo(const TDownloadInfo& info, TDownloadKind kind) {
    return {DownloadTitle(kind), info.ReportId, info.Help};
}

// Runs from a member initializer, when the base form is complete and its TopPanel can be used. The
// link gets the form as owner before it adds its box. The stretch goes to the last item, index
// count - 1, so it must be set after both groups are in the layout.
TZNTextEdit* AddServerGroupAndArchivBez(TBaseReportForm& run, TDownloadLink& link) {
    link.SetOwner(&run);
    link.AddServerGroupBox(run.TopPanel);
    TZNTextEdit* const edit = AddArchivGroup(run.TopPanel);
    run.TopPanel->Items->setStretch(run.TopPanel->Items->count() - 1, 1);
    run.TopPanel->show();
    return edit;
}

void WriteCheckStartgeldHint(TZNReportWriter& report) {
    report.WriteLog(RptMark::Bold +
                    ("     " + MLText("WICHTIG! Ueberpruefen Sie die Startgelder!")));
    report.WriteLeer();
}

} // namespace

// --- Classes ---

TRptDownloadKatForm::TRptDownloadKatForm(QWidget* owner, const TDownloadInfo& info)
    : TQVRptImportKategorienForm(owner, info.RunName, ImportInfo(info, dkKat)) {
    ShowEventPanel(*this, info.Link());
}

void TRptDownloadKatForm::WriteTotals() {
    TQVRptImportKategorienForm::WriteTotals();
    WriteCheckStartgeldHint(ReportWriter);
}

// --- Entries ---

TRptDownloadMldForm::TRptDownloadMldForm(QWidget* owner, const TDownloadInfo& info)
    : TQVRptMldImportForm(owner, info.RunName, ImportInfo(info, dkMld)) {
    ShowEventPanel(*this, info.Link());
}

void TRptDownloadMldForm::ReadSettings() {
    TQVRptMldImportForm::ReadSettings();
    // Follows the base call so that no setting read there can override it.
    MldMitArchiv = false;
    // The range has to be known before AcceptLine judges the first line.
    dates_.Read(IniFile(GetReportIniDateiName()), MldImportKey::Section);
}

bool TRptDownloadMldForm::AcceptLine(const TImportLine& line) {
    return dates_.MayContain(XMLStrToDateTime(line.Text(TeamFeld::EntryTime)).date());
}

void TRptDownloadMldForm::WriteTotals() {
    TQVRptMldImportForm::WriteTotals();
    ReportWriter.WriteLeer();
    WriteCheckStartgeldHint(ReportWriter);
}

// --- Runners' names ---

TRptDownloadStreckenForm::TRptDownloadStreckenForm(QWidget* owner, const TDownloadInfo& info)
    : TQVRptMldImportStreckenForm(owner, info.RunName, ImportInfo(info, dkStrecken)) {
    ShowEventPanel(*this, info.Link());
}

// --- The archive ---

TRptDownloadArchivClubsForm::TRptDownloadArchivClubsForm(QWidget* owner, const TDownloadInfo& info)
    : TOLRptArchivImportClubsForm(owner, info.RunName, ImportInfo(info, dkArchivClubs)),
      fld_ArchivBez(AddServerGroupAndArchivBez(*this, info.Link())) {}

void TRptDownloadArchivClubsForm::CreateObjects() {
    TOLRptArchivImportClubsForm::CreateObjects();
    // ArchivDaten is read only after the base has created its objects.
    fld_ArchivBez->setText(ArchivTitel(ArchivDaten));
}

TRptDownloadArchivTeilnForm::TRptDownloadArchivTeilnForm(QWidget* owner, const TDownloadInfo& info)
    : TOLRptArchivImportTeilnehmerForm(owner, info.RunName, ImportInfo(info, dkArchivTeiln)),
      fld_ArchivBez(AddServerGroupAndArchivBez(*this, info.Link())) {}

void TRptDownloadArchivTeilnForm::CreateObjects() {
    TOLRptArchivImportTeilnehmerForm::CreateObjects();
    fld_ArchivBez->setText(ArchivTitel(ArchivDaten));
}
