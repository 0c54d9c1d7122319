// "Posten werten": asks for a control that has failed, and credits it to everybody who misses it.
#pragma once

#include "finish/lists/ChipsRunForm.h"

class TQVRptZielChipsPostenWertenForm : public TChipsRunForm {
public:
    explicit TQVRptZielChipsPostenWertenForm(QWidget* owner);

protected:
    void RefreshReport() override;
    void BeforeWrite() override;
    bool InspectForCorrection(const TZielLaeufer& laeufer) override;
    std::vector<TCorrectedRunner> CorrectRunners(TCardTables& db,
                                                 std::span<const int> idNrs) override;

private:
    int InsCodeNr = -1;
};
