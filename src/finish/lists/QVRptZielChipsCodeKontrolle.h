// "Code-Kontrolle": checks the cards against their courses again, and corrects the result codes OK
// and "Fehlst". Runners whose result code people have set, and cards that can't be checked, are
// listed but not changed.
#pragma once

#include "finish/lists/ChipsRunForm.h"

class TQVRptZielChipsCodeKontrolleForm : public TChipsRunForm {
public:
    explicit TQVRptZielChipsCodeKontrolleForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    bool InspectForCorrection(const TZielLaeufer& laeufer) override;
    std::vector<TCorrectedRunner> CorrectRunners(TCardTables& db,
                                                 std::span<const int> idNrs) override;
    void AfterWrite() override;

private:
    void WriteRunners(const char* title, const std::vector<int>& idNrs);

    std::vector<int> manuallyDecided_;
    std::vector<int> unchecked_; // runners without a course to check the card against
};
