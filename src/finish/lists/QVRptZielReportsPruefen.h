// "Fehlende Teilnehmer", the finish check. Lists how many runners of each class may still be out,
// who they are, and who has come in without a start, a finish or a card.
//
// For runners who may be out, the list shows how long they have been running and where they were
// seen last. Starts and finishes known only from a station or a radio control are marked with "#".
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
    TReportFelder BuildLaeuferZeile(const TZielLaeufer& laeufer) override;

private:
    void WriteSummary();
    void WriteSections();
    void WriteUnknownCards();
    void WriteVerdict();
    QString ResultAndLastSeenText(const TZielLaeufer& laeufer) const;

    // These members have values only while the report is being built.
    QDateTime now_;
    std::optional<TFinishCheck> check_;
    std::optional<TSightingText> sightingText_;
    std::map<TFinishIssue, std::vector<const TZielLaeufer*>> sections_; // of the selected runners
};
