#include "reports/publish/NarrowScreen.h"

#include "reports/publish/PublishedFields.h"

#include <algorithm>

namespace {

// All in the size of the letters.
constexpr double Padding = 0.3;
constexpr double LongText = 6;      // from here on texts are broken
constexpr double CaptionSize = 0.8; // their letters are smaller
constexpr double LongCaption = 3;   // from here on they are broken, even in a word

double WidthOf(const QString& text) {
    double width = 0;
    for (const QChar c : text) {
        width += QString(" .,:;'()/-|iIjl").contains(c) ? 0.35
                 : QString("mwMW%@").contains(c)        ? 0.92
                 : c.isUpper()                          ? 0.73
                                                        : 0.58;
    }
    return width;
}

double WidestWord(const QString& text) {
    double width = 0;
    for (const QString& word : text.split(' ')) width = std::max(width, WidthOf(word));
    return width;
}

QString Em(double width) {
    return QString::number(width, 'f', 1) + "em";
}

} // namespace

TNarrowScreen::TNarrowScreen(int pageWidth)
    : lines_{
          QString("@media screen and (max-width: %1px) {").arg(pageWidth),
          "body { margin: 4px 4px 50px 4px; }",
          "#navigation { top: auto; bottom: 0px; }",
          "table { width: 100%; font-size: 8.5pt; }",
          "td, th { width: auto; font-size: 8.5pt; padding-left: 1px; padding-right: 1px; }",
          "th { overflow: hidden; white-space: normal; overflow-wrap: anywhere;",
          "     font-size: 6.5pt; }",
          ".t0 { table-layout: auto; }",
          ".rest { display: none; }",
      } {}

void TNarrowScreen::AddTable(const TZNReportWriter& report, int n,
                             const std::vector<int>& columns) {
    struct TNeed {
        double Text = 0, Word = 0;
    };
    std::vector<TNeed> needs(columns.size());
    for (const TReportZeile& zeile : report.ZeilenListe) {
        if (zeile.zTyp != ztListe + n) continue;
        const QStringList fields = zeile.Zeilentext.split('\t');
        for (std::size_t i = 0; i < columns.size(); ++i) {
            const QString text = TrimField(fields.value(columns[i]));
            needs[i].Text = std::max(needs[i].Text, WidthOf(text));
            needs[i].Word = std::max(needs[i].Word, WidestWord(text));
        }
    }

    const TRptLabelListe& liste = report.RptLabelListe[n];
    double least = 0;
    QString rules;
    for (std::size_t i = 0; i < columns.size(); ++i) {
        TNeed& need = needs[i];
        if (liste.HeaderAusgeben && need.Text > 0) {
            const double caption =
                std::min(LongCaption, CaptionSize * WidestWord(liste[columns[i]].Caption));
            need.Text = std::max(need.Text, caption);
            need.Word = std::max(need.Word, caption);
        }
        const bool isBroken = need.Text >= LongText && need.Word < need.Text;
        const double width = isBroken ? std::max(need.Word, LongText) : need.Text;
        least += width + Padding;
        rules += QString(".k%1%2 { width: %3; } ")
                     .arg(n)
                     .arg(i)
                     .arg(isBroken ? QString("auto") : Em(width + Padding));
        if (need.Text == 0) // its caption has no room either
            rules += QString(".t%1 th:nth-child(%2) { font-size: 0; } ").arg(n).arg(i + 1);
    }
    if (rules.isEmpty()) return;
    lines_ += QString(".t%1 { min-width: %2; }").arg(n).arg(Em(least));
    lines_ += rules.trimmed();
}

QStringList TNarrowScreen::StyleLines() const {
    return lines_ + QStringList("}");
}
