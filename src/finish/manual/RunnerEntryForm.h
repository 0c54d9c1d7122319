// The base of log windows in which an official types times, one runner after the other: a bar with
// start number, leg and time that Enter leads through, and the choice among extra runners. The leg
// stays for the next one, and the time doesn't.
//
// A window adds its own edits to BottomPanel, and saves in SaveEntry:
//
//     CheckInputs({fld_StartNr});
//     const int leg = LocateTeamAndLeg();
//     CheckZielTyped();
//     LocateRunner(leg);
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

    // Checks, stores and logs what is typed; raises or aborts with nothing changed. The tables are
    // open and refreshed.
    virtual void SaveEntry() = 0;
    void Save();          // runs it, and goes back to the start number
    void CheckSettingsUnchanged(); // else the time is shown anew, told and asked for again
    // When it is stored, and when another start number follows a refused one: what was typed for
    // that runner isn't meant for the next.
    virtual void ClearEntry();

    // --- Steps of SaveEntry. They mark what is wrong, and abort ---

    void CheckInputs(std::initializer_list<QWidget*> required); // the time can be read, too
    int LocateTeamAndLeg();                                     // and its class; returns the leg
    void CheckZielTyped();
    void LocateRunner(int leg); // see TXtraChoice
    // Of a time of day that is the last one, or the first one behind that start: see TRaceDay.
    int TypedZeit(int start = Zeit::Keine) const;
    [[noreturn]] void RejectInput(QWidget* control, const QString& text); // native

    static void FocusEdit(TZNCustomEdit* edit); // with its text selected

    // A time, or "-" for none. Enter in an empty edit says nothing.
    bool IsZielTyped() const { return isZielDeleted_ || !fld_Ziel->IsNull(); }
    void ClearZiel(bool isDeleted = false);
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

    TShownTimeSettings Settings; // by which the time is typed

private:
    void StartNrLeft();
    // The bib number with what was typed for it; empty if nothing was.
    QString EntryText(const QVariant& startNr) const;

    bool isZielDeleted_ = false;
    // The bib number to which the typed values belong. None once they are stored, and while the
    // number itself is wrong.
    QVariant entryNr_;
    bool isRefused_ = false; // Save() has refused them
    QMetaObject::Connection focusWatch_;
};
