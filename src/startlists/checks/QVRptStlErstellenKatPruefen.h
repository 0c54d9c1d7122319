// The check "Startlisten-Auslosung pruefen": classes without a start time, teams without a number,
// and the numbers that the whole field has twice or not at all.
#pragma once

#include "startlists/checks/StartCheckList.h"
#include "startlists/rules/StartField.h"

class TQVRptStlErstellenKatPruefenForm : public TStartCheckForm {
public:
    explicit TQVRptStlErstellenKatPruefenForm(QWidget* owner);

protected:
    void WriteAll() override;

private:
    // The teams are in the order of their numbers.
    void WriteWithoutNumber(const std::vector<TStartTeam>& teams);
    void WriteDoubleAndMissing(const std::vector<TStartTeam>& teams);
    void BeginTeams(const QString& title);
    void WriteTeam(const TStartTeam& team);
    void WriteTexts(const QString& kat, const QString& staffel, const QString& startNr,
                    int idNr = TReportZeile::KeinSatz);

    TKarteiTable& TeilnDB = Table(Teiln::Table);
    TKarteiTable& ClubDB = Table(Club::Table);
};
