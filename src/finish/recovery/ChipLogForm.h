// The base of the windows that list the cards of a chip log with their runners, and insert the
// selected cards into the competition (CardInsertion.h).
#pragma once

#include "finish/recovery/CardInsertion.h"
#include "finish/update/LogDateiForm.h"

class TMemoryCards;

class TChipLogForm : public TLogDateiForm {
public:
    TZNRadioButton *fld_ChipUnbReserve, *fld_ChipUnbIgnorieren;
    TZNRadioButton *fld_InsertUpdate, *fld_InsertOnly, *fld_upDateOnly, *fld_UpdateNeuer,
        *fld_AllToReserve;

protected:
    TChipLogForm(QWidget* owner, const char* name, const TListInfo& info, TTexts texts);

    void AddInsertSettings(); // to gb_Settings, after the window's own settings
    virtual TInsertOptions ChosenInsertOptions() const;

    bool IsNotfallLog = false;   // the log has cards of the emergency mode
    bool IsReaderMemory = false; // the cards must be written to this PC's chip log first

    void FillMemAuswahl() override;
    void AfterShow() override;
    void AfterVisible() override;
    bool ConfirmStart() override;
    void WriteSettingLines() override;
    void WriteSelectedRecords() override;

private:
    using TModeButton = std::pair<TZNRadioButton*, TInsertMode>;
    TModeButton ChosenMode() const;
    void LogCards(TMemoryCards& memory, const std::vector<int>& recordIdNrs);
    void WriteRejection(TCardTables& db, const TChipSatz& card, const TInsertedCard& refused);

    TZNLabel* lbl_UpdateNeuer;
    std::vector<TModeButton> modes_;
};
