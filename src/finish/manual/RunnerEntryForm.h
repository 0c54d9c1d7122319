// The base of log windows in which an official types times for one runner after the other. It
// provides a bar with bib number, leg and time, and the choice among extra runners. After an entry,
// the leg stays, and the time is cleared.
//
// A window adds further input controls to BottomPanel, and saves in SaveEntry:
//
//     CheckInputs({fld_StartNr});
//     const int leg = LocateTeamAndCheckLeg();
//     CheckZielIsTyped();
//     LocateRunnerOrAbort(leg);
//     … store, and write the log
#pragma once

#include "data/export/QVExport.h"
#include "finish/manual/XtraChoice.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/work/ShownTimeSettings.h"
#include "reports/window/LogForm.h"

class TRunnerEntryForm : public TLogForm {
public:
    TZNIntegerEdit* fld_StartNr;
    TZNIntegerEdit* fld_LNr;
    TZNWKZeitEdit* fld_Ziel;
    TXtraChoice XtraChoice{*this};

protected:
    TRunnerEntryForm(QWidget* owner, const char* name, const TListInfo& info,
                     const QString& zeitCaption);

    // Checks, stores and logs the typed values. Must change nothing if it throws or aborts.
    virtual void SaveEntry() = 0;
    void Save();                            // calls SaveEntry(), and focuses the bib number
    void ApplyNewSettingsAndAbortIfTyped(); // does nothing if the time settings are unchanged
    // Called after saving, and if the user types another bib number after a refused entry.
    virtual void ClearTypedValues();

    // --- Steps of SaveEntry. They mark what is wrong, and abort ---

    void CheckInputs(std::initializer_list<QWidget*> required);
    int LocateTeamAndCheckLeg(); // also locates the class; returns the leg
    void CheckZielIsTyped();
    void LocateRunnerOrAbort(int leg);
    // Returns the typed time as a competition time. In a race of more than 24 hours, deduces the
    // day from `start`, or from the current time if `start` is missing (TRaceDay).
    int TypedZeitWithDeducedDay(int start = Zeit::Keine) const;
    [[noreturn]] void RejectInputAndAbort(QWidget* control,
                                          const QString& text); // translates `text`

    static void FocusEdit(TZNCustomEdit* edit); // with its text selected

    // Returns whether the user has typed a time, or "-" to delete it.
    bool IsZielTyped() const { return isZielDeleted_ || !fld_Ziel->IsNull(); }
    void ClearZiel(bool deletesZielOnSave = false);
    virtual QStringList TypedValues() const; // what the next Save() would store

    TKarteiTable& KatDB = AddTable(Kat::Table);
    TKarteiTable& ClubDB = AddTable(Club::Table);
    TKarteiTable& TeilnDB = AddTable(Teiln::Table);
    TKarteiTable& TeilnStDB = AddTable(TeilnSt::Table);
    TQVExportDBs Runner() const { return {TeilnDB, TeilnStDB, ClubDB, KatDB}; }

    bool FormKeyDown(QKeyEvent* e) override;
    void StoreOrgGridLayout() override;
    void ReadGridLayout() override;
    void SaveGridLayout() override;
    void ApplyZeitFormat() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;
    void FocusGrid() override;
    void FreeObjects() override;

    TShownTimeSettings Settings;

private:
    void ConfirmOrClearFormerValues();
    QString TypedValuesText(const QVariant& startNr) const;

    bool isZielDeleted_ = false;
    // The bib number for which the values were typed. Null after storing, and while the number is
    // unknown.
    QVariant entryNr_;
    bool isRefused_ = false; // Save() has refused the typed values
    QMetaObject::Connection focusWatch_;
};
