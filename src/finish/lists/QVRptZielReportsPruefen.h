// "Fehlende Teilnehmer", the finish check: how many of each class may still be out, who they are
// and how that is known, and who has come in without a start, a finish or a card.
//
// A start or finish that only a station or a radio control knows is marked with "#". Who may be out
// has the time that he has been running, and where he was seen last.
#pragma once

#include "finish/checks/FinishCheck.h"
#include "finish/lists/QVRptZielReportsBase.h"
#include "finish/lists/SightingText.h"

class TQVRptZielReportsPruefenForm : public TQVRptZielReportsBaseForm {
public:
    explicit TQVRptZielReportsPruefenForm(QWidget* owner);

protected:
    void WriteSelectedRecords() override;
    void WriteRecord(int idNr, TGridRecord row) override;
    TReportFelder BuildTeilnZeile(const TZielLaeufer& laeufer) override;

private:
    void WriteSummary();
    void WriteSections();
    void WriteUnknownCards();
    void WriteVerdict();
    QString LastSeenText(const TZielLaeufer& laeufer) const;

    // During a build.
    QDateTime now_;
    std::optional<TFinishCheck> check_;
    std::optional<TSightingText> sightingText_;
    std::map<TFinishIssue, std::vector<const TZielLaeufer*>> sections_; // of the selected runners
};
