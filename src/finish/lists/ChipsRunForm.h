// The base of windows that correct the cards of all selected runners as soon as the window is
// visible, and list those whose result has changed.
#pragma once

#include "finish/checks/BatchCorrections.h"
#include "finish/lists/QVRptZielChipsBase.h"

class TZNProgressbar;

class TChipsRunForm : public TQVRptZielChipsBaseForm {
public:
    TZNProgressbar* Progressbar;

    void CloseTables() override;

protected:
    TChipsRunForm(QWidget* owner, const char* name, const TListInfo& info);

    // Returns whether to pass the runner to CorrectRunners(). ChipTeilnRpt contains his card.
    virtual bool InspectForCorrection(const TZielLaeufer& laeufer) = 0;
    virtual std::vector<TCorrectedRunner> CorrectRunners(TCardTables& db,
                                                         std::span<const int> idNrs) = 0;

    void WriteBeginLine(const QString& text, const QString& rest = {}); // translates `text`
    bool IsCancelled = false; // only the first and last line are written then

    void InitStatusLine() override;
    void RestoreSelections() override { SelectEverybody(); }
    void WriteSelectedRecords() override;
    void ProcessLaeufer(const TZielLaeufer& laeufer) override;
    void AfterWrite() override;
    void AfterRefresh() override;

private:
    void QueueCorrection(int idNr);
    void CorrectQueuedRunners();

    std::optional<TCardTables> tables_;
    std::vector<int> queued_;
    std::vector<int> queuedXtras_; // corrected last, since they may take over the leg's record
    int Anz = 0;
};
