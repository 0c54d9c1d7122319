#include "entries/window/BezahltFrage.h"

#include "data/competition/QVWKDaten.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/ReportValues.h"

#include <ranges>

namespace {

constexpr std::size_t MostNames = 5;

QString Betrag(TCents cents) {
    return BetragFeldToRptStr(FromCents(cents));
}

// "12  OLG Altdorf 1  H21", or the first of many.
QString NamesOf(const TStaffelSummen& teams) {
    QStringList lines;
    for (const auto& [idNr, team] : teams | std::views::take(MostNames)) lines += team.Name;
    if (teams.size() > MostNames) {
        lines += MLText("und %1 weitere Staffeln").arg(teams.size() - MostNames);
    }
    return lines.join('\n');
}

QString QuestionText(const TStaffelSummen& teams) {
    TCents paid = 0, owed = 0;
    for (const auto& [idNr, team] : teams) {
        paid += team.Gezahlt;
        owed += team.Summe;
    }
    return NamesOf(teams) + "\n\n" +
           MLText("Bezahlt sind %1, zu bezahlen sind jetzt %2.").arg(Betrag(paid), Betrag(owed)) +
           '\n' +
           MLText(owed < paid ? "Ist der Unterschied zurueckgezahlt?"
                              : "Ist der Unterschied bezahlt?");
}

} // namespace

void FrageBezahlt(QWidget* owner, const TStaffelSummen& teams) {
    if (teams.empty()) return;
    if (FrageNein(owner, "Bezahlte Staffeln", QuestionText(teams))) BezahleRest(*AktWK(), teams);
}

bool FrageStartgelder(QWidget* owner, const TNeueStartgelder& teams) {
    return !teams.empty() &&
           FrageNein(owner, "Startgeld",
                     MLText("Soll das neue Startgeld auch fuer die Staffeln gelten, die schon "
                            "gemeldet sind (%1)?")
                         .arg(teams.size()));
}
