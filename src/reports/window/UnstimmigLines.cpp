/*
 * Looks for contradictions in the data of the open competition and logs each one under a bold
 * title.
 */
#include "reports/window/UnstimmigLines.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/Unstimmigkeiten.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/RptFontStyle.h"
#include "reports/model/ZNReportWriter.h"

void WriteUnstimmigkeiten(TZNReportWriter& writer, bool hasFehler) {
    const std::vector<TUnstimmigkeit> all = FindUnstimmigkeiten(ReadWettkampfStand(*AktWK()));
    // With hasFehler, an empty result writes nothing, not even the title, so "keine Fehler" can't
    // follow other errors.
    if (all.empty() && hasFehler) return;
    writer.WriteLog(RptMark::Bold + MLText("Was nicht zusammenpasst"));
    writer.WriteLeer();
    for (const TUnstimmigkeit& each : all) writer.WriteLog(each.Text());
    if (all.empty()) writer.WriteLog(MLText("+++ keine Fehler"));
    writer.WriteLeer();
}
