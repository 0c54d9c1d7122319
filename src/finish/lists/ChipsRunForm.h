// The base of the runs that correct all selected cards and list whom they have changed. A run
// starts as soon as its window is visible; further ones add their lines below.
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

    // Whether ChipTeilnRpt, which is checked, would be changed. Only these runners get to the next,
    // so that the others never hold up another PC.
    virtual bool NeedsCorrection(const TZielLaeufer& laeufer) = 0;
    virtual std::vector<TCorrectedRunner> CorrectRunners(TCardTables& db,
                                                         std::span<const int> idNrs) = 0;

    void WriteStartLine(const QString& text, const QString& rest = {}); // the first is native
    bool IsCancelled = false; // the run has its first and its last line only

    void InitStatusLine() override;
    void RestoreSelections() override { SelectEverybody(); }
    void WriteSelectedRecords() override;
    void WriteLaeufer(const TZielLaeufer& laeufer) override;
    void AfterWrite() override;
    void AfterRefresh() override;

private:
    void QueueCorrection(int idNr);
    void CorrectQueuedRunners();

    std::optional<TCardTables> tables_;
    std::vector<int> queued_;
    std::vector<int>
        queuedXtras_; // come last, since they may take over the record of the leg's own
    int Anz = 0;
};
