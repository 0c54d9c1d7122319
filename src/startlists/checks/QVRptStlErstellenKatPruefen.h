// The check "Startlisten-Auslosung pruefen": classes without a start time, teams without a number,
// and the numbers that the whole field has twice or not at all.
#pragma once

#include "startlists/checks/StartCheckList.h"
#include "startlists/rules/StartData.h"

class TQVRptStlErstellenKatPruefenForm : public TStartCheckForm {
public:
    explicit TQVRptStlErstellenKatPruefenForm(QWidget* owner);

protected:
    void WriteAll() override;

private:
    // The teams are in the order of their numbers.
    void WriteTeamsWithoutStartNr(const std::vector<TStartTeam>& teams);
    void WriteDoubleAndMissingStartNrs(const std::vector<TStartTeam>& teams);
    void WriteTeamsHeader(const QString& title);
    void WriteTeam(const TStartTeam& team);
    void WriteTeamLine(const QString& kat, const QString& staffel, const QString& startNr,
                       int idNr = TReportZeile::KeinSatz);

    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
};
