// The box of a settings panel that says which Daze unit sends the punches, and whose code they get.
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

    // By the user.
    TEvent<> OnCodeModeChange, OnTypChange;

    int ChosenTyp() const;          // see DazeTyp
    int CodeOf(int sentCode) const; // the fixed one, if that is chosen; 0 when it is empty

    void ReadSettings(const IniFile& ini, const QString& section);
    void WriteSettings(IniFile& ini, const QString& section) const;

private:
    void ShowDazeCodeMode();
};
