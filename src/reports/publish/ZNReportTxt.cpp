#include "reports/publish/ZNReportTxt.h"

#include "data/export/FeldIds.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/TextWriter.h"
#include "framework/config/ProgTexts.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "platform/files/Files.h"
#include "reports/model/PageControl.h"
#include "reports/output/ZNFilePrintBox.h"
#include "reports/publish/PublishedFields.h"

namespace {

constexpr int LeastWidth = 60; // characters; also the width of horizontal lines

// Joins the entries of the shown columns from left to right, each followed by a blank.
QString JoinShownEntries(const TRptLabelListe& liste,
                         const std::function<QString(int index)>& entry, qsizetype fieldCount) {
    QString line;
    for (const int index : ShownColumnsInOrder(liste)) {
        if (index < fieldCount) line += entry(index) + ' ';
    }
    return line;
}

void WidenForHeadings(TRptLabelListe& liste) {
    if (!liste.HeaderAusgeben) return;
    for (TRptLabel& column : liste) {
        column.AnzSpalten = std::max(column.AnzSpalten, static_cast<int>(column.Caption.size()));
    }
}

// Returns the width of each column in characters. A long text extends into the free space behind
// it. Right-aligned fields and the last text are never shortened.
std::vector<int> FieldWidths(const TRptLabelListe& liste, const QStringList& fields) {
    const auto sizeOf = [&](int column) { return static_cast<int>(fields.value(column).size()); };
    std::vector<int> widths;
    for (int i = 0; i < liste.Count(); ++i) {
        const int minimum = liste[i].Format == pmLeft ? 0 : sizeOf(i);
        widths.push_back(std::max(liste[i].AnzSpalten, minimum));
    }
    const std::vector<int> order = ShownColumnsInOrder(liste);
    for (auto column = order.begin(); column != order.end(); ++column) {
        int& width = widths[*column];
        if (liste[*column].Format != pmLeft) continue;
        bool isLast = true;
        for (auto next = column + 1; next != order.end() && isLast; ++next) {
            const int usedWidth = sizeOf(*next);
            const bool hasRoom = usedWidth == 0 || liste[*next].Format == pmRight;
            const int room = hasRoom ? std::max(0, widths[*next] - usedWidth) : 0;
            const int borrowed = std::clamp(sizeOf(*column) - width, 0, room);
            width += borrowed;
            widths[*next] -= borrowed;
            isLast = usedWidth == 0;
        }
        const bool isNumber = liste[*column].FeldId == Feld::BahnLaenge; // "6,100 km 185 Hm"
        if (isLast || isNumber) width = std::max(width, sizeOf(*column));
    }
    return widths;
}

// Shortens a text in the middle, because a team's name ends with its number.
QString PadOrShorten(const QString& text, int width, int format) {
    constexpr int LeastParts = 5;
    if (format != pmLeft || text.size() <= width || width < LeastParts)
        return PadStr(text, width, format);
    const int end = width / 2;
    return text.left(width - end - 1) + QChar(0x2026) + text.right(end);
}

} // namespace

TZNReportTxt::TZNReportTxt(TZNReportWriter& reportWriter, TReportHead head)
    : ReportWriter(reportWriter),
      Head(std::move(head)),
      ZeilenBreite(std::max(LeastWidth, reportWriter.HeaderLabelListe.GetSpaltenAnz())) {
    for (TRptLabelListe& liste : ReportWriter.RptLabelListe) {
        WidenForHeadings(liste);
        ZeilenBreite = std::max(ZeilenBreite, liste.GetSpaltenAnz());
    }
    ReportWriter.UploadFiles.clear();
}

void TZNReportTxt::Print() {
    const TWaitCursor wait;
    const std::vector<TReportZeile> zeilen = ReportWriter.ZeilenListe;
    TTextWriter file(ReportWriter.TXTFilename, teAnsi);
    if (ReportWriter.PublishUniqueFileNames) {
        // The report is written to a file with a time stamp in its name. Also creates an empty file
        // without the time stamp, so that the file dialog lists the plain name.
        if (!QFileInfo::exists(PathAsOnDisk(file.FileName))) file.Save();
        file.FileName = PrefixFileName(file.FileName, GetDateTimeStamp());
    }

    const TFormPtr box(CreateForm<TZNFilePrintBox>(
        ReportWriter.ReportForm, ReportWriter.TXTFilename, ReportWriter.ListTitel));
    box->InitBar(1, static_cast<int>(zeilen.size()));
    box->Show();
    if (!zeilen.empty()) {
        WriteTitleBlock(file);
        WriteColumnHeadings(file);
    }
    for (const TReportZeile& zeile : zeilen) {
        box->StepStatus(false);
        if (!IsPageControl(zeile.zTyp)) file.WriteLine(ReportLine(zeile));
    }
    file.Save();
    ReportWriter.UploadFiles.Add(file.FileName);
}

QString TZNReportTxt::JustifyLine(const QString& left, const QString& right) const {
    const qsizetype blanks = std::max<qsizetype>(1, ZeilenBreite - left.size() - right.size());
    return left + QString(blanks, ' ') + right;
}

void TZNReportTxt::WriteTitleBlock(TTextWriter& file) const {
    file.WriteLine(QString(ZeilenBreite, '-'));
    file.WriteLine(JustifyLine(Head.WKStr, ReportWriter.GetListDatumOrNow()));
    if (Head.PrintExtraLine2) file.WriteLine(JustifyLine(Head.L2LeftStr, Head.L2RightStr));
    file.WriteLine(ReportWriter.ListTitel);
    const QString program = MLText(FullProgramName());
    const QString dashes(std::max<qsizetype>(1, (ZeilenBreite - program.size()) / 2), '-');
    file.WriteLine((dashes + program + dashes).leftJustified(ZeilenBreite, '-'));
    file.WriteLine();
}

QString TZNReportTxt::FormatBodyEntry(const TRptLabel& column, const QString& text,
                                      int width) const {
    return ReportWriter.TxtInsertTabs ? '\t' + text.trimmed()
                                      : PadOrShorten(text, width, column.Format);
}

void TZNReportTxt::WriteColumnHeadings(TTextWriter& file) const {
    for (const TRptLabelListe& liste : ReportWriter.RptLabelListe) {
        if (!liste.HeaderAusgeben) continue;
        QStringList captions;
        for (const TRptLabel& column : liste) captions += column.Caption;
        const std::vector<int> widths = FieldWidths(liste, captions);
        const auto caption = [&](int i) {
            return FormatBodyEntry(liste[i], captions[i], widths[i]);
        };
        file.WriteLine(JoinShownEntries(liste, caption, liste.Count()));
    }
    file.WriteLine();
}

QString TZNReportTxt::ReportLine(const TReportZeile& zeile) const {
    if (zeile.zTyp == ztLeer) return {};
    if (zeile.zTyp == ztStrich) return QString(LeastWidth, '-') + ' ';

    QStringList fields;
    SplitStr(zeile.Zeilentext, '\t', QChar(), fields);
    for (QString& field : fields) field = TrimField(field);
    const bool hasColumns = zeile.zTyp == ztHeader || zeile.zTyp > ztListe;
    // A message is written even if the layout hides all columns.
    if (!hasColumns && fields.size() == 1) return fields[0] + ' ';

    const TRptLabelListe& liste = ReportWriter.ColumnsOfLineType(zeile.zTyp);
    const std::vector<int> widths = FieldWidths(liste, fields);
    const auto entry = [&](int i) {
        if (zeile.zTyp == ztHeader) return PadOrShorten(fields[i], widths[i], liste[i].Format);
        return hasColumns ? FormatBodyEntry(liste[i], fields[i], widths[i]) : fields[i];
    };
    return JoinShownEntries(liste, entry, fields.size());
}
