// The check "Startlisten-Auslosung pruefen" lists classes without a start time, teams without a
// bib number, and numbers that occur twice or are missing.
#pragma once

#include "startlists/checks/StartCheckList.h"
#include "startlists/rules/StartData.h"

class TQVRptStlErstellenKatPruefenForm : public TStartCheckForm {
public:
    explicit TQVRptStlErstellenKatPruefenForm(QWidget* owner);

protected:
    void WriteAll() override;

private:
    // `teams` must be sorted by bib number.
    void WriteTeamsWithoutStartNr(const std::vector<TStartTeam>& teams);
    void WriteDoubleAndMissingStartNrs(const std::vector<TStartTeam>& teams);
    void WriteTeamsHeader(const QString& title);
    void WriteTeam(const TStartTeam& team);
    void WriteTeamLine(const QString& kat, const QString& staffel, const QString& startNr,
                       int idNr = TReportZeile::KeinSatz);

    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
};
