// The base of the windows that follow one class and leg, with the running clocks of the class.
#pragma once

#include "speaker/window/RaceForm.h"

class TLegForm : public TRaceForm {
public:
    TZNIntegerEdit* fld_SuchStartNr;
    TZNCombobox* fld_AuswKat;
    TZNSpinEdit* fld_AuswLNr;
    TZNCheckbox* fld_NotstartAmEnde;
    TZNTextEdit* fld_KatZeit = nullptr; // created by AddClockFields()
    TZNTextEdit* fld_KatZeitLNr = nullptr;
    TZNTextEdit* fld_KatZeitDiff = nullptr;
    TZNTextEdit* fld_AnzFertig = nullptr;

protected:
    // The names of the settings begin with `topic`: "SpeakerClass", "SpeakerLeg".
    TLegForm(QWidget* owner, const char* name, const QString& topic);

    // Call it in Rebuild(). Updates the list of classes, the highest leg and the check box for mass
    // restarts.
    void RefreshKatChoice();
    void HandleChangedRaceKats() override;
    int ChosenKatNr() const; // -1 if there are no classes
    int ChosenLNr() const { return fld_AuswLNr->IntValue(); }
    QString ChoiceText() const; // "H21 Strecke 2"

    static TZNTextEdit* AddReadOnlyEdit(TControlPlace place, const char* name, const QString& hint,
                                        int width);
    void AddClockFields(TControlPlace place);
    void ShowClocks(const TRaceTexts::TClocks& clocks);
    virtual void UpdateKatzeitClocks() = 0;
    virtual bool FindStartNr(int startNr) = 0; // focuses the team's row

    void ReadSettings() override;
    void WriteSettings() override;
    void FreeObjects() override;

    QTimer KatzeitTimer;

private:
    void FocusTypedStartNr();
    void FillKatList(const TRaceKats& kats);

    const QString topic_;
    QString storedKat_; // from the settings, until the classes are known
};
