// The dialog "Stempel neu senden": selects all punches that weren't transferred, or punches by
// time, control and card.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/dialogs/BaseDlg.h"

#include <optional>

// The selected punches. Empty values are Zeit::Keine or -1.
struct TResendChoice {
    bool NurFehlende = true; // only those not transferred; ignores the other values
    int Von = Zeit::Keine, Bis = Zeit::Keine; // times of day
    int CodeNr = -1, ChipNr = -1;
    int StartNr = -1, LNr = -1; // only set by the server's dialog

    // `sinceMidnight` counts from the midnight before the zero time. A Von or Bis before the zero
    // time is on the next day.
    bool Matches(qint64 sinceMidnight, int codeNr, int chipNr, int nullZeit) const;
};

class TOLPunchResendForm : public TBaseDlgForm {
public:
    explicit TOLPunchResendForm(QWidget* owner, const char* name = "OLPunchResendForm");

    TZNRadioButton *fld_Fehlende, *fld_Auswahl;
    TZNWKZeitEdit *fld_StempelVon, *fld_StempelBis;
    TZNIntegerEdit *fld_CodeNr, *fld_ChipNr;

    TResendChoice Choice; // after OK

protected:
    TZNIntegerEdit* AddNumberEdit(const char* name, const QString& caption, int digits);
    static int NumberOrMinusOne(const TZNIntegerEdit* edit);

    void ValidateData() override {}
    void SaveData() override;

private:
    template <class Edit>
    Edit* AddValueEdit(const char* name, const QString& caption);

    QFormLayout* fields_;
};

class TQVPunchResendServerForm : public TOLPunchResendForm {
public:
    explicit TQVPunchResendServerForm(QWidget* owner);

    TZNIntegerEdit *fld_StartNr, *fld_LNr;

protected:
    void ValidateData() override;
    void SaveData() override;
};

// These functions return std::nullopt if the user cancels.
std::optional<TResendChoice> ExecPunchResendDlg(QWidget* owner);
std::optional<TResendChoice> ExecPunchResendServerDlg(QWidget* owner);
