#include "reports/model/ZNReportWriter.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "reports/model/ReportPreview.h"

#include <algorithm>

// --- Building ---

void TZNReportWriter::AddLine(int zTyp, const QString& zeile, int idNr) {
    QString text = zeile;
    text.squeeze(); // appending the columns has reserved up to twice the memory
    ZeilenListe.push_back({zTyp, idNr, std::move(text)});
    if (IsLogWindow && ReportGrid) ReportGrid->LineAppended();
}

// Deletes many lines at a time, so that appending to a full log window stays quick.
void TZNReportWriter::ReduceLines() {
    const int lines = static_cast<int>(ZeilenListe.size());
    if (!IsLogWindow || lines <= LogLinesLimit) return;
    const int count = std::min(LogLinesLimit / 5, lines);
    ZeilenListe.erase(ZeilenListe.begin(), ZeilenListe.begin() + count);
    if (ReportGrid) ReportGrid->FirstLinesRemoved(count);
}

void TZNReportWriter::ScrollAndProcessMessages() {
    if (ReportGrid) ReportGrid->ScrollToEnd();
    ProcessMessages(); // the user may have closed the window, and the report with it
}

QString TZNReportWriter::GetListDatumOrNow() const {
    return ListDatum.isEmpty() ? GetDateTimeText() : ListDatum;
}

void TZNReportWriter::ClearReport() {
    ZeilenListe.clear();
    if (ReportGrid) ReportGrid->LinesCleared();
    WriteLeer();
}

void TZNReportWriter::BeginUpdate() {
    if (ReportGrid) ReportGrid->BeginUpdate(IsLogWindow);
}

void TZNReportWriter::EndUpdate() {
    WriteLeer();
    if (ReportGrid) ReportGrid->EndUpdate(IsLogWindow);
}

void TZNReportWriter::RefreshReport() {
    if (ReportGrid) ReportGrid->Repaint();
}

void TZNReportWriter::WriteHeader(const QString& zeile, int idNr) {
    AddLine(ztHeader, zeile, idNr);
}

void TZNReportWriter::WriteList(int n, const QString& zeile, int idNr) {
    AddLine(ztListe + n, zeile, idNr);
    ReduceLines();
}

void TZNReportWriter::WriteLeer() {
    AddLine(ztLeer, {});
}

void TZNReportWriter::WriteStrich() {
    AddLine(ztStrich, " "); // a single field, since outputs draw the line for each field
}

void TZNReportWriter::WriteFF() {
    AddLine(ztFF, {});
}

void TZNReportWriter::WriteCondFF(int anz) {
    AddLine(ztCondFF, QString::number(anz));
}

void TZNReportWriter::ResetPageNo() {
    AddLine(ztResetPageNo, {});
}

std::size_t TZNReportWriter::BeginUnbrokenBlock() {
    WriteCondFF(0);
    return ZeilenListe.size() - 1;
}

void TZNReportWriter::EndUnbrokenBlock(std::size_t block) {
    std::size_t last = ZeilenListe.size() - 1;
    while (last > block && ZeilenListe[last].zTyp == ztLeer) --last;
    ZeilenListe[block].Zeilentext = QString::number(last - block);
}

void TZNReportWriter::WriteLog(const QString& zeile, bool showAtOnce, int idNr) {
    if (!zeile.isEmpty()) {
        AddLine(ztLog, zeile, idNr);
        ReduceLines();
    }
    if (!IsLogWindow || !showAtOnce) return;
    UpdateMaxLineWidth(static_cast<int>(zeile.size()) * ColW);
    ScrollAndProcessMessages();
}

void TZNReportWriter::WriteLogFormat(const QString& zeile, bool showAtOnce, int idNr) {
    WriteList(1, zeile, idNr);
    if (IsLogWindow && showAtOnce) ScrollAndProcessMessages();
}

// --- Layouts and lines ---

const TRptLabelListe& TZNReportWriter::ColumnsOfLineType(int zTyp) const {
    if (zTyp == ztHeader) return HeaderLabelListe;
    const int n = zTyp - ztListe;
    return RptLabelListe[IsInRange(n, 1, RptLabelListe.Anzahl) ? n : 1];
}

int TZNReportWriter::VisibleLineCount() const {
    return static_cast<int>(std::count_if(RptLabelListe.begin(), RptLabelListe.end(),
                                          [](const auto& liste) { return liste.IsVisible(); }));
}

bool TZNReportWriter::CanHaveRecords(int zTyp) const {
    return (zTyp == ztHeader || zTyp > ztListe) && !ColumnsOfLineType(zTyp).IsEmpty();
}

QString TZNReportWriter::FindFirstzTypLine(int zTyp) const {
    if (!CanHaveRecords(zTyp)) return {};
    for (const TReportZeile& zeile : ZeilenListe) {
        if (zeile.zTyp == zTyp && (zeile.IdNr > 0 || zeile.IdNr == TReportZeile::Fortsetzung))
            return zeile.Zeilentext;
    }
    return {};
}

int TZNReportWriter::CountzTypRecords(int zTyp) const {
    if (!CanHaveRecords(zTyp)) return 0;
    return static_cast<int>(
        std::count_if(ZeilenListe.begin(), ZeilenListe.end(), [&](const TReportZeile& zeile) {
            return zeile.zTyp == zTyp && zeile.IdNr >= 0;
        }));
}

QString TZNReportWriter::GetExportDateiname() const {
    const QString& name = ExportTyp == TExportTyp::CSV     ? CSVFilename
                          : ExportTyp == TExportTyp::prtxt ? PresseExportFilename
                                                           : XMLFilename;
    return ExportUniqueFileNames ? PrefixFileName(name, GetDateTimeStamp()) : name;
}
