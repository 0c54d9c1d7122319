// The base of the windows that follow one class and leg: their choice, the search for a start
// number and the class's running clocks.
#pragma once

#include "speaker/window/RaceForm.h"

class TLegForm : public TRaceForm {
public:
    TZNIntegerEdit* fld_SuchStartNr;
    TZNCombobox* fld_AuswKat;
    TZNSpinEdit* fld_AuswLNr;
    TZNCheckbox* fld_NotstartAmEnde;
    TZNTextEdit* fld_KatZeit = nullptr; // from AddClockFields on
    TZNTextEdit* fld_KatZeitLNr = nullptr;
    TZNTextEdit* fld_KatZeitDiff = nullptr;
    TZNTextEdit* fld_AnzFertig = nullptr;

protected:
    // The settings are named after the topic: "SpeakerClass", "SpeakerLeg".
    TLegForm(QWidget* owner, const char* name, const QString& topic);

    // For Rebuild: offers the classes as they are now, limits the leg, and gives the chosen class.
    // Also shows the competition's rule for mass starts.
    // Without any it is -1.
    int RefreshChosenKat();
    void HandleKatsChange() override;
    int ChosenLNr() const { return fld_AuswLNr->IntValue(); }
    QString ChoiceText() const; // "H21 Strecke 2"

    static TZNTextEdit* AddReadOnlyEdit(TControlPlace to, const char* name, const QString& hint,
                                        int width);
    void AddClockFields(TControlPlace to);
    void ShowClocks(const TRaceTexts::TClocks& clocks);
    virtual void UpdateKatzeitClocks() = 0;
    virtual bool FindStartNr(int startNr) = 0; // focuses the team's row

    void ReadSettings() override;
    void WriteSettings() override;
    void FreeObjects() override;

    QTimer KatzeitTimer;

private:
    void FocusTypedStartNr();
    int FillKatList(const TRaceKats& kats); // returns the place of the chosen one

    const QString topic_;
    QString storedKat_; // until the classes are known
};
