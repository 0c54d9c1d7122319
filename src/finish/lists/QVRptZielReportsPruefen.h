// "Fehlende Teilnehmer", the finish check: how many of each class are still out, who they are, and
// who has come in without a start, a finish or a card.
//
// A start or finish that only a station or a radio control knows is marked with "#". Who is still
// out has the time that he has been running.
#pragma once

#include "finish/checks/FinishCheck.h"
#include "finish/checks/SeenPunches.h"
#include "finish/lists/QVRptZielReportsBase.h"

class TQVRptZielReportsPruefenForm : public TQVRptZielReportsBaseForm {
public:
    explicit TQVRptZielReportsPruefenForm(QWidget* owner);

protected:
    void WriteSelectedRecords() override;
    void WriteLaeufer(const TZielLaeufer& laeufer) override;
    TReportFelder MakeTeilnZeile(const TZielLaeufer& laeufer) override;

private:
    void WriteSummary();

    std::optional<TSeenPunches> punches_;
    std::map<TZielMangel, std::vector<const TZielLaeufer*>> sections_; // during a build
};
