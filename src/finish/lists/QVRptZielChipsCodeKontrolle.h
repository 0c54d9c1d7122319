// "Code-Kontrolle": checks the cards against their courses again. Only the result codes OK and
// "Fehlst" follow; the cards stay as they are. Where people have decided otherwise, it only tells,
// and so it does of cards that can't be checked.
#pragma once

#include "finish/lists/ChipsRunForm.h"

class TQVRptZielChipsCodeKontrolleForm : public TChipsRunForm {
public:
    explicit TQVRptZielChipsCodeKontrolleForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    bool NeedsCorrection(const TZielLaeufer& laeufer) override;
    std::vector<TCorrectedRunner> CorrectRunners(TCardTables& db,
                                                 std::span<const int> idNrs) override;
    void AfterWrite() override;

private:
    void WriteRunners(const char* title, const std::vector<int>& idNrs);

    std::vector<int> manuallyDecided_; // runners
    std::vector<int> unchecked_; // without a course that they have
};
