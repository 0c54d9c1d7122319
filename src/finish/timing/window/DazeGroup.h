// The settings of the Daze unit that sends the punches.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNNumberEdit.h"

class IniFile;

class TDazeGroup : public TZNGroupbox {
public:
    explicit TDazeGroup(int codeDigits);

    TZNRadioButton *rb_DazeFest, *rb_DazeSamlingsbox;
    TZNLabel* lbl_Dazetag;
    TZNIntegerEdit* fld_DazeCodeNr;
    TZNRadioButton *rb_dazeTyp250, *rb_dazeTypDazetag, *rb_dazeTypOnline;

    TEvent<> OnCodeModeChange, OnTypChange;

    int ChosenTyp() const; // see DazeTyp
    // If the user has chosen a fixed code for all punches, returns this code (0 if its field is
    // empty), otherwise `sentCode`.
    int EffectiveCodeNr(int sentCode) const;

    void ReadSettings(const IniFile& ini, const QString& section);
    void WriteSettings(IniFile& ini, const QString& section) const;

private:
    void ShowDazeCodeMode();
};
