#include "services/oris/OrisDownloads.h"

#include "services/oris/OMWKDaten.h"

static constexpr auto ForeignText = "Auslaendische Vereine (nicht importiert)";

static bool AcceptOrCountForeign(const QString& code, int& foreign) {
    if (IsCsosCode(code)) return true;
    ++foreign;
    return false;
}

static void RejectLineIfForeign(const QString& code) {
    if (!IsCsosCode(code)) Reject(ForeignText);
}

// --- Clubs ---

void TOLRptOrisDownloadArchivClubsForm::InitImport() {
    TRptDownloadArchivClubsForm::InitImport();
    NoCsosAnz = 0;
}

bool TOLRptOrisDownloadArchivClubsForm::AcceptFile() {
    return TRptDownloadArchivClubsForm::AcceptFile() &&
           HasImportableLineOrReport(ForeignText, [](const TImportLine& line) {
               RejectLineIfForeign(line.Text(ClubFeld::Region));
           });
}

// The field for the region contains the club's code, by which foreign clubs are recognized.
bool TOLRptOrisDownloadArchivClubsForm::AcceptClub(const TImportLine& line) {
    return TRptDownloadArchivClubsForm::AcceptClub(line) &&
           AcceptOrCountForeign(line.Text(ClubFeld::Region), NoCsosAnz);
}

void TOLRptOrisDownloadArchivClubsForm::WriteTotals() {
    ReportWriter.WriteLeer();
    WriteCountLine(ForeignText, NoCsosAnz);
}

// --- Runners ---

void TOLRptOrisDownloadArchivTeilnForm::InitImport() {
    TRptDownloadArchivTeilnForm::InitImport();
    NoCsosAnz = 0;
}

bool TOLRptOrisDownloadArchivTeilnForm::AcceptFile() {
    return HasImportableLineOrReport(ForeignText, [](const TImportLine& line) {
        RejectLineIfForeign(line.Text(ArTeilnFeld::DBIdNr));
    });
}

bool TOLRptOrisDownloadArchivTeilnForm::AcceptLine(const TImportLine& line) {
    return AcceptOrCountForeign(line.Text(ArTeilnFeld::DBIdNr), NoCsosAnz);
}

void TOLRptOrisDownloadArchivTeilnForm::WriteTotals() {
    ReportWriter.WriteLeer();
    WriteCountLine(ForeignText, NoCsosAnz);
}
