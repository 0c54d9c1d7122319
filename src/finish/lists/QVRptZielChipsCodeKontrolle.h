// "Code-Kontrolle": checks the cards against their courses again. Only the result codes OK and
// "Fehlst" follow; the cards stay as they are. Where people have decided otherwise, it only tells,
// and so it does of cards that can't be checked. Where nobody can tell whether they have, it asks.
#pragma once

#include "finish/lists/ChipsRunForm.h"

class TQVRptZielChipsCodeKontrolleForm : public TChipsRunForm {
public:
    explicit TQVRptZielChipsCodeKontrolleForm(QWidget* owner);

protected:
    void BeforeWrite() override;
    bool IsDue(const TZielLaeufer& laeufer) override;
    std::vector<TCorrectedRunner> Correct(TCardTables& db, std::span<const int> idNrs) override;
    void AfterWrite() override;

private:
    void AskDoubtful();
    void WriteRunners(const char* title, const std::vector<int>& idNrs);

    std::vector<int> kept_;      // runners
    std::vector<int> doubtful_;  // see IsFehlstInDoubt
    std::vector<int> unchecked_; // without a course that they have
};
