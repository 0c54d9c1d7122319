#include "startlists/checks/QVRptStlErstellenKatPruefen.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "reports/window/InconsistencyLines.h"

namespace {
constexpr int TeamLine = 1;
constexpr int KatLine = 2;
constexpr int MaxListed = 10; // teams without a bib number
} // namespace

TQVRptStlErstellenKatPruefenForm::TQVRptStlErstellenKatPruefenForm(QWidget* owner)
    : TStartCheckForm(
          owner, "QVRptStlErstellenKatPruefenForm",
          {.Title = "Startlisten-Auslosung pruefen", .ReportId = 4070001, .Help = 4070}) {}

void TQVRptStlErstellenKatPruefenForm::WriteAll() {
    WriteKatsWithoutStart("Kategorien ohne Startzeit", KatLine);
    WriteTitle(MLText("Modus der Startnummern-Vergabe:") + "  " +
               MLText(AktWK()->StlStartNrKat ? "nach Kategorien" : "nach Vereinen"));
    std::vector<TStartTeam> teams = ReadStartTeams(TeilnDB);
    SortByStartNr(teams);
    WriteTeamsWithoutStartNr(teams);
    WriteDoubleAndMissingStartNrs(teams);
    WriteInconsistencies(ReportWriter);
}

void TQVRptStlErstellenKatPruefenForm::WriteTeamsWithoutStartNr(
    const std::vector<TStartTeam>& teams) {
    WriteTeamsHeader("Staffeln ohne Startnummer");
    int count = 0;
    for (const TStartTeam& team : teams) {
        // The reserve class never starts.
        const bool needsStartNr = team.KatNr != ReserveKatNr;
        if (!team.StartNr && needsStartNr && ++count <= MaxListed) WriteTeam(team);
    }
    if (count > MaxListed) {
        ReportWriter.WriteLog("     .....>>.....>>.....>>..... + " +
                              QString::number(count - MaxListed));
    }
    EndSection(count > 0);
}

void TQVRptStlErstellenKatPruefenForm::WriteDoubleAndMissingStartNrs(
    const std::vector<TStartTeam>& teams) {
    WriteTeamsHeader("Doppelte oder fehlende Startnummern");
    bool hasFaults = false;
    for (std::size_t i = 1; i < teams.size(); ++i) {
        const int before = teams[i - 1].StartNr.value_or(0);
        const int nr = teams[i].StartNr.value_or(0);
        if (before == 0 || nr == 0 || nr - 1 == before) continue;
        hasFaults = true;
        if (nr == before) {
            WriteTeam(teams[i - 1]);
            WriteTeam(teams[i]);
        } else {
            const QString gap = QString("%1 - %2: ").arg(before + 1).arg(nr - 1);
            WriteTeamLine({}, gap + MLText("Startnummern fehlen"), {});
        }
    }
    EndSection(hasFaults);
}

void TQVRptStlErstellenKatPruefenForm::WriteTeamsHeader(const QString& title) {
    WriteTitle(MLText(title));
    WriteTeamLine(MLText("Kategorie"), MLText("Staffel"), MLText("Stnr"));
    ReportWriter.WriteLeer();
}

void TQVRptStlErstellenKatPruefenForm::WriteTeam(const TStartTeam& team) {
    if (!TeilnDB.Locate(Teiln::IdNr, team.IdNr)) return;
    WriteTeamLine(GetKatLang(team.KatNr, KatDB), GetTeamBezText(TeilnDB, ClubDB),
                  ToValue(team.StartNr).toString(), team.IdNr);
}

void TQVRptStlErstellenKatPruefenForm::WriteTeamLine(const QString& kat, const QString& staffel,
                                                     const QString& startNr, int idNr) {
    TReportFelder zeile(ReportWriter, TeamLine);
    zeile.WriteFeld(kat, Feld::KatLang);
    zeile.WriteFeld(staffel, Feld::Staffel);
    zeile.WriteFeld(startNr, Feld::StartNr);
    zeile.WriteList(idNr);
}
