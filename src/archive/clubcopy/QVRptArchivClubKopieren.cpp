#include "archive/clubcopy/QVRptArchivClubKopieren.h"

#include "data/rules/ArchivClub.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/ReserveTeiln.h"
#include "data/schema/OLTables.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "framework/formats/RptFontStyle.h"
#include "tables/dataset/RecordReader.h"

#include <QElapsedTimer>

using TCopy = TQVRptArchivClubKopierenForm;

TCopy::TQVRptArchivClubKopierenForm(QWidget* owner)
    : TQVRptImportClubsForm(owner, "QVRptArchivClubKopierenForm",
                            {"Vereine vom Archiv in den Wettkampf kopieren", 8160001, 8160}) {}

// --- Tables ---

void TCopy::LinkTables() {
    TQVRptImportClubsForm::LinkTables();
    ArchivDaten.Create(AppCfg().LAstArchivVerz);
    archivTables_.Link(ArchivDaten);
}

void TCopy::OpenTables() {
    archivTables_.Open();
    TQVRptImportClubsForm::OpenTables();
}

void TCopy::CloseTables() {
    TQVRptImportClubsForm::CloseTables();
    archivTables_.Close();
}

bool TCopy::CanLockTables() {
    return !HasOpenTables(Daten().aktWKVerz) && TQVRptImportClubsForm::CanLockTables();
}

// --- A run ---

void TCopy::DoRefresh() {
    if (!hasRun_ || ConfirmRun()) TQVRptImportClubsForm::DoRefresh();
}

void TCopy::Run() {
    QElapsedTimer time;
    time.start();
    hasRun_ = true;
    InitImport();
    WriteSource();

    // An archive that can't be read to its end is found out before anything is deleted.
    QVariantList clubNrs;
    for (TRecordReader club(ArClubDB, QStringList{Club::ClubNr}); club.Next();) {
        clubNrs += club.Value(0);
    }
    BeforeImport();
    CopyClubs(clubNrs);
    AfterImport();

    WriteResultHead("Anzahl Vereine", static_cast<int>(clubNrs.size()), time.elapsed());
    WriteTitel("Warnungen");
    WriteLostClubs();
}

void TCopy::WriteSource() {
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(RptMark::Bold + MLText("Archiv") + ": " + ArchivDaten.Bez);
    ReportWriter.WriteLog(RptMark::Bold + MLText("Wettkampf") + ": " + Daten().Bez);
    ReportWriter.WriteLog("     " + MLText("Anzahl Vereine vorher") + ": " +
                          QString::number(ClubDB.RecordCount()));
}

void TCopy::EmptyClubs() {
    const bool hadBck = ClubDB.Locate(Club::ClubNr, BckClubNr);
    TQVRptImportClubsForm::EmptyClubs();
    if (hadBck) CheckBckClub(ClubDB);
}

void TCopy::CopyClubs(const QVariantList& clubNrs) {
    Wartebox->WriteLabel("Kopiere Vereine");
    Wartebox->WriteStatus({});
    RunSteps(static_cast<int>(clubNrs.size()), [&](int index) {
        const QVariant& clubNr = clubNrs[index];
        if (clubNr == VakantClubNr && ClubDB.Locate(Club::ClubNr, VakantClubNr)) return;
        if (!ArClubDB.Locate(Club::ClubNr, clubNr)) return; // deleted on another PC meanwhile
        try {
            InsertClubFromArchiv(true, ClubDB, AdressDB, ArClubDB, ArAdressDB);
        } catch (const EError&) {
            WriteErrorLine(clubNr.toString() + ' ' + GetClubText(clubNr, ArClubDB, true),
                           "Verein kann nicht eingefuegt werden");
        }
    });
}
