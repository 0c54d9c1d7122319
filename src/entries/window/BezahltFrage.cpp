#include "entries/window/BezahltFrage.h"

#include "data/competition/QVWKDaten.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/ReportValues.h"

namespace {

constexpr std::size_t MostNames = 5;

QString Betrag(TCents cents) {
    return BetragFeldToRptStr(FromCents(cents));
}

// "12  OLG Altdorf 1  H21", or the first of many.
QString NamesOf(const TUnterschiede& teams) {
    QStringList lines;
    for (std::size_t i = 0; i < std::min(teams.size(), MostNames); ++i) lines += teams[i].Name;
    if (teams.size() > MostNames) {
        lines += MLText("und %1 weitere Staffeln").arg(teams.size() - MostNames);
    }
    return lines.join('\n');
}

QString QuestionText(const TUnterschiede& teams) {
    TCents before = 0, now = 0;
    for (const TUnterschied& team : teams) {
        before += team.Vorher;
        now += team.Jetzt;
    }
    return NamesOf(teams) + "\n\n" +
           MLText("Statt %1 sind jetzt %2 zu bezahlen.").arg(Betrag(before), Betrag(now)) + '\n' +
           MLText(now < before ? "Ist der Unterschied zurueckgezahlt?"
                               : "Ist der Unterschied bezahlt?");
}

} // namespace

void FrageBezahlt(QWidget* owner, const TUnterschiede& unterschiede) {
    if (unterschiede.empty()) return;
    if (FrageNein(owner, "Bezahlte Staffeln", QuestionText(unterschiede))) {
        BezahleUnterschiede(*AktWK(), unterschiede);
    }
}
