#include "archive/clubcopy/QVRptArchivClubKopieren.h"

#include "data/export/ClubExport.h"
#include "data/schema/OLTables.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "framework/formats/RptFontStyle.h"
#include "tables/dataset/RecordReader.h"

#include <QElapsedTimer>

TQVRptArchivClubKopierenForm::TQVRptArchivClubKopierenForm(QWidget* owner)
    : TQVRptImportClubsForm(owner, "QVRptArchivClubKopierenForm",
                            {"Vereine vom Archiv in den Wettkampf kopieren", 8160001, 8160}) {}

// --- Tables ---

void TQVRptArchivClubKopierenForm::LinkTables() {
    TQVRptImportClubsForm::LinkTables();
    ArchivDaten.Create(AppCfg().LastArchivVerz);
    archivTables_.Link(ArchivDaten);
}

void TQVRptArchivClubKopierenForm::OpenTables() {
    archivTables_.Open();
    TQVRptImportClubsForm::OpenTables();
}

void TQVRptArchivClubKopierenForm::CloseTables() {
    TQVRptImportClubsForm::CloseTables();
    archivTables_.Close();
}

// --- A run ---

void TQVRptArchivClubKopierenForm::RunImport() {
    QElapsedTimer time;
    time.start();
    ImportFehler = ImportInserts = ImportUpdates = 0;
    InitImport();
    WriteSourceAndTarget();

    // Reads the whole archive first, so that nothing is changed if it is damaged.
    Zeilen = CSVLinesOfArchivClubs();
    BeforeImport();
    Wartebox->WriteLabel("Kopiere Vereine");
    Wartebox->WriteStatus({});
    // Fields that are empty in the archive don't clear the competition's values.
    TCSVFormat format = TCSVFormat::Configured();
    format.IsOwnExport = false;
    RunStepsInBatches(static_cast<int>(Zeilen.size()),
                      [&](int index) { ImportLine(TImportLine(Zeilen[index], format)); });
    AfterImport();

    WriteResultHead("Anzahl Vereine", static_cast<int>(Zeilen.size()), time.elapsed());
    WriteCaptionLine("Eingefuegt", "Gefunden", "Fehlers");
    WriteCountLine("Vereine", ImportInserts, ImportUpdates, ImportFehler);
    WriteTotals();
    ReportWriter.WriteLeer();
    WriteWarnings();
    WriteLoggedChanges();
}

void TQVRptArchivClubKopierenForm::WriteSourceAndTarget() {
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(RptMark::Bold + MLText("Archiv") + ": " + ArchivDaten.Bez);
    ReportWriter.WriteLog(RptMark::Bold + MLText("Wettkampf") + ": " + WKOrArchivDaten().Bez);
    ReportWriter.WriteLog("     " + MLText("Anzahl Vereine vorher") + ": " +
                          QString::number(ClubDB.RecordCount()));
}

QStringList TQVRptArchivClubKopierenForm::CSVLinesOfArchivClubs() {
    QVariantList clubNrs;
    for (TRecordReader club(ArClubDB); club.Next();) {
        clubNrs += club[Club::ClubNr];
    }
    QStringList lines;
    for (const QVariant& clubNr : clubNrs) {
        lines += ArchivDaten.InitCSVLine() + ClubCSVLine(clubNr, ArClubDB, &ArAdressDB, true);
    }
    return lines;
}

// Skips the clubs for vacant places and additional cards, which the program creates itself.
bool TQVRptArchivClubKopierenForm::AcceptClub(const TImportLine& line) {
    const int clubNr = line.Int(ClubFeld::ClubNr);
    return clubNr != VakantClubNr && clubNr != BckClubNr;
}
