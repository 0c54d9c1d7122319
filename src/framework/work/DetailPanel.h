// A panel beside the grid of a work window. It shows a record of another table to which the focused
// record refers, such as the club of a team.
//
// For the user, both are one record. Typing in the panel puts the grid's record into edit state,
// and the window's ValidateRecord() also checks and saves the panel. The window calls Show() when
// another record gets the focus, and after Cancel and Refresh.
#pragma once

#include "framework/work/PanelFelder.h"

class TDetailPanel : public TZNSlidePanel {
public:
    // Shows the data to which the table's current record refers, such as an address, and discards
    // typed text. If the user chooses other data in the grid, the panel follows by itself.
    void Show(TDataSet& record);
    void Close(); // discards typed text without a question

    void ShrinkIfTooWide(); // reduces a width of more than three quarters of the window
    // Also opens all groups of the panel.
    void FocusFirstEdit();

    bool IsGeaendert() const { return geaendert_; }   // the user has typed
    bool IsNewRecord() const { return isNewRecord_; } // the panel's record will be a new one

    TEvent<> OnShown;
    // Lets the user type even if the grid's record has no data in the panel yet.
    bool IsAlwaysEnabled = false;

protected:
    // Creates a hidden panel. The field linkField of the grid's record contains the key of the
    // panel's record.
    TDetailPanel(TBaseWorkForm& form, const QString& linkField, int minWidth);

    virtual void FillEdits() = 0; // from Record()
    TDataSet& Record() const { return *source_.DataSet(); }
    TField& LinkField() const { return Record().FieldByName(linkField_); }

    // Makes the panel count as changed when the user types in these edits. Enter saves the record,
    // and with enterFocusesGrid moves the focus to the grid.
    void ConnectFelder(TPanelFelder& felder, bool enterFocusesGrid);
    // Lets the user type a new record into the panel, such as a new club for the focused team.
    // `fill` sets the first texts of the edits.
    void BeginNewRecord(const std::function<void()>& fill);
    void ResetChanges() { geaendert_ = isNewRecord_ = false; }

    TBaseWorkForm& Form;

private:
    void HandleTyped();

    const QString linkField_;
    TDataSource source_;
    bool geaendert_ = false, isNewRecord_ = false;
    bool filling_ = false;
    bool isBeginning_ = false; // true while the user's first input puts the record into edit state
};
