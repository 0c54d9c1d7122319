// The window "Zwischenzeiten manuell eingeben": an official types a radio punch, which replaces the
// runner's punch at that control. The time "-" deletes it.
#pragma once

#include "finish/manual/RunnerEntryForm.h"
#include "online/manual/ManualPunch.h"

class TQVSpMonManuellForm : public TRunnerEntryForm {
public:
    explicit TQVSpMonManuellForm(QWidget* owner);

    TZNIntegerEdit* fld_CodeNr;
    TZNCheckbox* fld_AutoZeit;

protected:
    void SaveEntry() override;
    void FocusGrid() override;
    void FreeObjects() override;

private:
    void fld_AutoZeitClick();
    void WritePunchLines(const TManualPunch& punch, int altZeit);

    TKarteiTable& SpKatDB = AddTable(SpKat::Table, SpKat::ByKatNr);
    QTimer ZielzeitTimer;
};
