// A panel beside the grid of a work window, with what a record refers to in another table: the club
// of a team, the address of a runner.
//
// To the user both are one record. Typing in the panel puts the record into edit state, and the
// window's Save stores both: its ValidateRecord calls Check with its other checks and Save behind
// them. It calls Show when another record has the focus, and after Cancel and Refresh.
#pragma once

#include "framework/work/PanelFelder.h"

class TDetailPanel : public TZNSlidePanel {
public:
    // What belongs to the active record; what was typed is dropped. A hidden panel only notes the
    // dataset. It follows by itself when the record's link is changed in the grid.
    void Show(TDataSet& record);
    virtual void Check() {} // marks what is wrong and aborts; stores nothing
    void Close();           // without asking

    void LimitWidth(); // it takes no more than three quarters of the window
    // Opens all its groups, so that Tab reaches every edit, and goes to the first one.
    void FocusFirstEdit();

    bool IsGeaendert() const { return geaendert_; } // somebody has typed
    bool IsNewRecord() const { return isNewRecord_; } // it makes a new record in its table

    TEvent<> OnShown;
    // People can type although the record refers to nothing yet; what follows is the panel's
    // affair.
    bool IsAlwaysEnabled = false;

protected:
    // It is hidden at first. linkField is the record's field with the number of what is shown.
    TDetailPanel(TBaseWorkForm& form, const QString& linkField, int leastWidth);

    virtual void Fill() = 0; // the edits, from Record()
    TDataSet& Record() const { return *source_.DataSet(); }
    TField& LinkField() const { return Record().FieldByName(linkField_); }

    // Their edits count as the panel's. Enter saves, and with toGrid goes back to the grid.
    void ConnectFelder(TPanelFelder& felder, bool toGrid);
    // Clears the link, and the panel no longer follows it. fill presets the edits.
    void BeginNewRecord(const std::function<void()>& fill);
    void ResetChanges() { geaendert_ = isNewRecord_ = false; }

    TBaseWorkForm& Form;

private:
    void HandleTyped();

    const QString linkField_;
    TDataSource source_;
    bool geaendert_ = false, isNewRecord_ = false;
    bool filling_ = false;
    bool isBeginning_ = false; // what was typed begins the editing of the record
};
