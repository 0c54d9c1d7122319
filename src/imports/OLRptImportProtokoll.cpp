// Writes the protocol of an import run.
#include "data/export/FeldIds.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "imports/ImportFile.h"
#include "imports/OLRptImportBase.h"
#include "platform/files/Files.h"
#include "reports/window/ReportFelder.h"

namespace {

constexpr int ErrorLayout = 1;
constexpr int CountLayout = 2;
constexpr int TagsPerLine = 8;
constexpr auto Indent = "     ";

// Moves the last lines, from index `firstNew`, to the top, since many users read only the
// beginning.
void MoveToTop(TZNReportWriter& report, std::size_t firstNew) {
    std::vector<TReportZeile>& lines = report.ZeilenListe;
    std::ranges::rotate(lines, lines.begin() + static_cast<std::ptrdiff_t>(firstNew));
}

QString CountText(int count) {
    return count < 0 ? QString() : QString::number(count);
}

} // namespace

// --- Lines ---

void TOLRptImportBaseForm::WriteLeer(int count) {
    for (int i = 0; i < count; ++i) ReportWriter.WriteLeer();
}

void TOLRptImportBaseForm::WriteTitel(const QString& text) {
    TReportFelder zeile(ReportWriter, TReportFelder::Header);
    zeile.WriteFeld(MLText(text), Feld::Text);
    zeile.WriteList(TReportZeile::KeinSatz);
    WriteLeer(1);
}

void TOLRptImportBaseForm::WriteErrorLine(const QString& line, const QString& reason) {
    AddErrorLine({line, reason, false});
}

void TOLRptImportBaseForm::AddErrorLine(const TErrorLine& error) {
    if (collectsErrors_) return errorLines_.push_back(error);
    TReportFelder zeile(ReportWriter, ErrorLayout);
    zeile.WriteFeld(TabToSemicolon(error.Line), Feld::ImportZeile);
    zeile.WriteFeld(MLText(error.Reason), Feld::ImportGrund);
    zeile.WriteList(TReportZeile::KeinSatz);
}

// Writes the rejected lines. If TryLine() has marked no line as rejected, writes all lines.
void TOLRptImportBaseForm::WriteErrorLines() {
    collectsErrors_ = false;
    const std::vector<TErrorLine> lines = std::exchange(errorLines_, {});
    const bool hasMarkedLines = std::ranges::any_of(lines, &TErrorLine::IsRejected);
    const TErrorLine* first = nullptr;
    int count = 0;
    bool isOneReason = ImportInserts + ImportUpdates == 0;
    for (const TErrorLine& line : lines) {
        if (hasMarkedLines && !line.IsRejected) continue;
        if (!first) first = &line;
        isOneReason &= line.Reason == first->Reason;
        ++count;
    }
    isOneReason &= count > 1;
    const auto writeOthers = [&] {
        for (const TErrorLine& line : lines) {
            if (!isOneReason || (hasMarkedLines && !line.IsRejected)) AddErrorLine(line);
        }
    };
    if (!isOneReason) return writeOthers();
    ReportWriter.WriteLog("*** " + MLText("Zeilen, die alle aus demselben Grund nicht importiert "
                                          "wurden: %1")
                                       .arg(count));
    ReportWriter.WriteLog("*** " + MLText(first->Reason));
    const QString advice = AdviceFor(first->Reason);
    if (!advice.isEmpty()) ReportWriter.WriteLog("*** " + MLText(advice));
    WriteLeer(1);
    AddErrorLine(*first);
    writeOthers();
}

void TOLRptImportBaseForm::WriteCountColumns(const QString& label, const QStringList& columns) {
    TReportFelder zeile(ReportWriter, CountLayout);
    zeile.WriteFeld(label, Feld::Text);
    for (int i = 0; i < columns.size(); ++i) zeile.WriteFeld(columns[i], Feld::Anzahl, i + 1);
    zeile.WriteList(TReportZeile::KeinSatz);
}

void TOLRptImportBaseForm::WriteCaptionLine(const QString& first, const QString& second,
                                            const QString& third) {
    WriteCountColumns({}, {MLText(first), MLText(second), MLText(third)});
}

void TOLRptImportBaseForm::WriteCountLine(const QString& label, int first, int second, int third) {
    WriteCountColumns(MLText(label), {CountText(first), CountText(second), CountText(third)});
}

void TOLRptImportBaseForm::WriteCountLine(const QString& label, const TImportCounts& counts) {
    WriteCountLine(label, counts.Inserts, counts.Updates, counts.Fehler);
}

// --- Lists of warnings ---

void TOLRptImportBaseForm::WriteItems(const QString& label, const QStringList& items, int perLine,
                                      int maxItems) {
    const int count = static_cast<int>(items.size());
    WriteCountLine(label, count);
    for (int i = 0; i < std::min(count, maxItems); i += perLine) {
        ReportWriter.WriteLog(Indent + items.mid(i, perLine).join(' '));
    }
    if (count <= maxItems) return;
    ReportWriter.WriteLog(Indent + (".....>>.....>>.....>>..... + " + CountText(count - maxItems)));
}

void TOLRptImportBaseForm::WriteNumberList(const QString& label, const QStringList& numbers,
                                           int maxItems) {
    WriteItems(label, numbers, 10, maxItems);
}

void TOLRptImportBaseForm::WriteTextList(const QString& label, const QStringList& texts,
                                         int maxItems) {
    WriteItems(label, texts, 1, maxItems);
}

// --- What the run has cost ---

void TOLRptImportBaseForm::LogChange(const QString& kind, const char* what, const QString& item) {
    const QString label = MLText(kind) + ": " + MLText(what);
    auto changes = std::ranges::find(changes_, label, &TChanges::Label);
    if (changes == changes_.end()) changes = changes_.insert(changes_.end(), {label, {}});
    changes->Items += item;
}

void TOLRptImportBaseForm::LogDeletion(const QString& kind, const QString& name) {
    LogChange(kind, "Geloescht", name);
}

void TOLRptImportBaseForm::LogRenaming(const QString& kind, const QString& from,
                                       const QString& to) {
    LogChange(kind, "Umbenannt", from + " -> " + to);
}

void TOLRptImportBaseForm::WriteLoggedChanges() {
    for (const TChanges& changes : std::exchange(changes_, {})) {
        ReportWriter.WriteLeer();
        WriteTextList(changes.Label, changes.Items, changes.MaxItems);
    }
}

// --- The blocks of every run ---

void TOLRptImportBaseForm::WriteSettingsBlock() {
    WriteLeer(1);
    WriteTitel("Einstellungen");
    ReportWriter.WriteLog(MLText("Datei") + ' ' + ToSystemPath(ImportDateiname));
    for (const QString& option : ImportHandler.ImportOptions) ReportWriter.WriteLog(option);
    if (isDeletionDisabled_) {
        ReportWriter.WriteLog("*** " + MLText("Wiederholter Import: Es wird nichts geloescht"));
    }
}

void TOLRptImportBaseForm::WriteScanResult(bool isFaulty) {
    ReportWriter.WriteLog(isFaulty ? "*** " + MLText("Fehlerhafte oder falsche XML-Datei")
                                   : "+++ " + MLText("Keine Fehler"));
    WriteLeer(1);
    const QStringList& tags = XMLImport->TagList;
    if (!tags.isEmpty()) ReportWriter.WriteLog("--- " + MLText("Diese XML-Tags wurden ignoriert:"));
    for (int i = 0; i < tags.size(); i += TagsPerLine) {
        ReportWriter.WriteLog(tags.mid(i, TagsPerLine).join(' '));
    }
    WriteLeer(1);
    if (!isFaulty) return;
    const std::size_t before = ReportWriter.ZeilenListe.size();
    WriteLeer(1);
    WriteTitel("*** " + MLText("XML-Import wurde abgebrochen"));
    MoveToTop(ReportWriter, before);
}

void TOLRptImportBaseForm::WriteResultHead(const QString& label, int count, qint64 milliseconds) {
    const QTime time = QTime(0, 0).addMSecs(static_cast<int>(milliseconds));
    WriteLeer(2);
    WriteTitel("Ergebnis");
    ReportWriter.WriteLog(MLText(label) + ": " + QString::number(count));
    ReportWriter.WriteLog(MLText("Zeit") + ": " + time.toString("HH:mm:ss,zzz"));
    WriteLeer(1);
}

void TOLRptImportBaseForm::WriteResult(qint64 milliseconds) {
    WriteResultHead("Anzahl Import-Zeilen", ImportAnz, milliseconds);
    WriteCaptionLine("Eingefuegt", InsertOnly ? "Gefunden" : "Geaendert", "Fehlers");
    WriteCountLine(txImportResult, ImportInserts, ImportUpdates, ImportFehler);
    WriteTotals();
    WriteLeer(2);
    WriteWarnings();
    WriteLoggedChanges();
    WriteLeer(1);
}

void TOLRptImportBaseForm::WriteAbortedProtokoll(const QString& error, bool isEncodingError) {
    WriteErrorLines();
    WriteLoggedChanges();
    const std::size_t before = ReportWriter.ZeilenListe.size();
    WriteLeer(1);
    WriteTitel("*** " + MLText("Import wurde abgebrochen"));
    ReportWriter.WriteLog("+++ " + MLText("Fehler") + ": " + MLText(error).simplified());
    if (isEncodingError) ReportWriter.WriteLog("!!!!! " + MLText(ConvertToUtf8Text) + " !!!!!");
    MoveToTop(ReportWriter, before);
}
