// "Code-Kontrolle": checks the cards against their courses again. Only the result codes OK and
// "Fehlst" follow; the cards stay as they are. Where people have decided otherwise, it only tells.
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
    std::vector<int> kept_; // runners
};
