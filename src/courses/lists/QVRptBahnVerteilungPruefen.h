// The report "Bahnverteilung pruefen": the teams' forkings and their errors.
#pragma once

#include "courses/lists/LegColumns.h"
#include "courses/lists/VerteilungListForm.h"
#include "courses/rules/Kombis.h"
#include "courses/rules/TeilNamen.h"

class TQVRptBahnVerteilungPruefenForm : public TVerteilungListForm {
public:
    explicit TQVRptBahnVerteilungPruefenForm(QWidget* owner);

protected:
    void AdjustColumnHeaders() override { legColumns_.SetCaptions(); }
    void BeforeWrite() override;
    void WriteRecord(int idNr, TGridRecord row) override;
    void AfterWrite() override;
    void AfterRefresh() override { legColumns_.WarnIfTooFewColumns(); }

private:
    // These three functions cover all teams, not only selected ones.
    void ComputeKombiStatusByTeam();
    void WriteWrongTeams();
    void WriteTeileWithoutPosten();
    void WriteLegLine(const TLaeuferKombis& laeufer);

    static constexpr int LegLine = 2;
    TLegColumns legColumns_{*this, LegLine, Feld::Kombi};
    QHash<int, TLaeuferKombis> laeufer_;
    QHash<int, TKombiStatus> kombiStatus_; // of all teams, by IdNr
    TTeilNamen teilNamen_;
};
