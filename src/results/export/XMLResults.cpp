/*
 * Completes a team's XML by replacing text: each function builds the finished element, or nothing,
 * and puts it where a placeholder stands. For values of a leg, the number at the end of the
 * placeholder's name tells the legs apart. FillResultPosition also appends the end tag of the
 * team, so it has to come last.
 */
#include "results/export/XMLResults.h"

#include "data/export/QVExportXMLV3.h"
#include "data/export/XMLWriter.h"

static void Replace(QString& xml, const QString& element, const TXMLWriter& by) {
    TXMLWriter placeholder;
    // The search text includes the tags, so the placeholder of leg 1 isn't found within that of
    // leg 11.
    placeholder.Value(element, XMLPlatzhalter);
    xml.replace(placeholder.Text(), by.Text());
}

// A place of 0 or less gives an empty text, for which ValueIfAny writes no element.
static QString PlatzText(int platz) {
    return platz > 0 ? QString::number(platz) : QString();
}

void FillOverallResult(QString& xml, int leg, const TErgWert& gesamt, TWKZeitFormat format,
                       bool evenIfEmpty) {
    TXMLWriter result;
    if (evenIfEmpty || !gesamt.IsEmpty()) {
        result.Begin("OverallResult");
        result.ValueIfAny("Time", WKZeitToSekStr(gesamt.Wert, XMLZeitFormat(format)));
        result.ValueIfAny("TimeBehind", WKZeitToSekStr(gesamt.Diff, XMLZeitFormat(format)));
        result.ValueIfAny("Position", PlatzText(gesamt.Pl));
        result.Value("Status", NcKenToIOFStatus(gesamt.NCKen));
        result.End();
    }
    Replace(xml, "OverallResult" + QString::number(leg), result);
}

void FillLegPosition(QString& xml, int leg, int platz) {
    TXMLWriter position;
    position.ValueIfAny("Position", PlatzText(platz), {{"type", "Leg"}});
    Replace(xml, "LegPosition" + QString::number(leg), position);
}

void FillSplitTimes(QString& xml, int teilnStIdNr, const QString& lines) {
    xml.replace("<SplitTime %%%% /SplitTime><" + QString::number(teilnStIdNr) + ">\r\n", lines);
}

void FillResultPosition(QString& xml, int platz) {
    TXMLWriter position;
    position.ValueIfAny("ResultPosition", PlatzText(platz));
    Replace(xml, "ResultPosition", position);
    xml += XMLEndTag("TeamResult");
}
