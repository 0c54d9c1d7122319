// The window "Meldungen": teams with their runners, clubs and classes.
//
// The work grid has three views, each behind a tab: teams, clubs and classes. Below the teams are
// the runners of the focused team. Panels open on request: on the right the team's club, beside the
// runners the focused runner's address, and beside the classes the class type.
//
// The rules are in entries/rules and StaffelTables.h.
//
// For the user, runner and team are one record: while one of them is being edited, the other is
// too. Saving begins with all checks and questions. Only then everything is stored: the runner with
// his address, the club's details, the team and, if its class has changed, all its runners.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "entries/panels/AdressPanel.h"
#include "entries/panels/ArchivPanel.h"
#include "entries/panels/ClubPanel.h"
#include "entries/panels/KatTypPanel.h"
#include "entries/panels/SharedViews.h"
#include "entries/rules/FormerRunners.h"
#include "entries/rules/LaeuferCheck.h"
#include "entries/rules/MldChecks.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/work/BaseWork.h"
#include "framework/work/MenuToggle.h"

class TBaseChipTreiber;
class TStaffelTables;
struct TPersonKey;

class TQVMldTeilnehmerForm : public TBaseWorkForm {
public:
    explicit TQVMldTeilnehmerForm(QWidget* owner);
    ~TQVMldTeilnehmerForm() override;

    // The tabs of WorkGrid, in their order.
    enum TView { vwTeiln, vwClub, vwKat };
    TView View() const { return static_cast<TView>(WorkGrid->ActiveLevel()); }

    // --- Tables ---
    // WorkDB, in the base class, contains the teams.
    TKarteiTable TeilnStDB;     // runners of the focused team
    TKarteiTable ClClubDB;      // the view of clubs
    TKarteiTable KlKatDB;       // the view of classes
    TKarteiTable ClubDB;        // lookup list of clubs
    TKarteiTable KatDB;         // lookup list of classes
    TKarteiTable KatTypListeDB; // lookup list of class types
    TKarteiTable AdressDB;      // addresses of runners and clubs
    TKarteiTable ChipDB;        // cards that were read

    // --- Views ---
    TZNGridView* tvClubDB;
    TZNGridView* tvKatDB;
    TZNGridView* tvClubListe;
    TZNGridView* tvKatListe;
    TZNGridView* tvKatTypListe;

    // --- Work menu ---
    TZNMenuPanel* mpTeiln; // menu items for the view of teams
    TZNMenuItem* miVakant;
    TZNMenuItem* miNextChip;
    TZNTextEdit* fld_ChipSuchen;
    TZNMenuItem* miMoveKat;
    TMenuToggle* miClubDetails;
    TZNMenuItem* miNeuerClub;
    TMenuToggle* miClubAdressen; // for the view of clubs

    // --- Chip reader ---
    TZNMenuItem* miChipSystem; // in the title bar, with the next four in its sub-menu
    TZNMenuItem* miCSEinstellungen;
    TZNMenuItem* miCSStarten;
    TZNMenuItem* miCSLesegeraet;
    TZNCombobox* fld_CSDevice;
    TZNCSLed* CSLed;
    std::unique_ptr<TBaseChipTreiber> ChipTreiber;

    // --- Settings panel ---
    TZNGroupbox* gb_Meldungen;
    TZNCheckbox* fld_SetArchivGemietet;
    TZNCheckbox* fld_MldSetBezahlt;
    TZNCheckbox* fld_Startgeld2;
    TZNCheckbox* fld_MldUseStgAdd;
    TZNCombobox* fld_StgAddUnit; // percent, currency
    TZNCurrencyEdit* fld_StgAdd;
    TZNGroupbox* gb_Staffeln;
    TZNSortModeCombo* fld_SortModeTeiln;
    TZNGroupbox* gb_Archiv;
    TZNCheckbox* fld_ArchivQuickLoad;
    TZNCheckbox* fld_MldAutoArchiv;
    TZNCheckbox* fld_MldQuickEnter;
    TZNCheckbox* fld_ArchivFilterClub;
    TZNCheckbox* fld_UseArchivKat; // hidden
    TZNCheckbox* fld_UseArchivClubNr;
    TZNSortModeCombo* fld_SortModeArchiv;

    // --- The areas beside and below the grid ---
    TZNSplitter* spTeilnSt;    // between the teams and the runners (BottomPanel)
    TClubPanel* spClubDetails; // on the right, like spKatTyp
    TKatTypPanel* spKatTyp;
    TAdressPanel* spAdresse = nullptr; // beside the runners
    TArchivPanel* Archiv;              // in spWorkBottom

protected:
    using Self = TQVMldTeilnehmerForm;

    // --- Life cycle: QVMldTeilnehmer.cpp ---
    void InitForm() override;
    void InitStatusLine() override;
    void TranslateForm() override;
    void LinkTables() override;
    void OpenTables() override;
    void AfterCreate() override;
    void AfterShow() override;
    void AfterVisible() override;
    void ReportIfRaceIsOver();
    void BeforeClose() override;
    void CloseTables() override;
    void RefreshData() override;

    std::vector<TKarteiTable*> Tables();
    void SetSondergeldCaptions();

    TZuschlag TypedStgAdd() const; // an empty field is 0
    void ShowStgAdd();
    void WriteTypedStgAddToWK(); // stores the surcharge if the user has changed it
    TZuschlag stgAdd_;           // surcharge, as last read from the competition

    // --- Controls and columns: MldFrame.cpp ---
    void BuildWorkMenue();
    void BuildSettings();
    void BuildPanels();
    void BuildLookupLists();
    void BuildTeilnView();
    void BuildClubView();
    void BuildKatView();

    // --- Views: MldViews.cpp ---
    void WorkGridFocusedViewChanged() override;
    void EnableOwnControls() override;
    void GroupByChanged() override;
    void UpdateZeitColumn() override { CheckZeitFormat(); }
    void CheckZeitFormat(); // selects a format with hours for clock times

    void ReadGridLayout() override;
    void SaveGridLayout() override;
    void RestoreOrgGridLayout() override;
    void CheckSlidePanels() override;
    void SetColumnLayout(bool isNachmeldung);

    void HandleViewChange();
    void ShowDefaultHint() override;
    void UpdatePanels();
    void HandleFocusedTeilnChange();
    void HandleFocusedClubChange();
    void HandleFocusedKatChange();
    void LocateClubOrKatOfTeam();

    TView formerView_ = vwTeiln;

    // --- Records: MldRecords.cpp ---
    void PostRecord() override;
    void CancelRecord() override;
    void DeleteFocusedRecord() override;
    void BeforeInsert() override;
    void InitNewRecord() override;
    void ValidateRecord() override;
    void BeforeDelete() override;
    QString CurrentRecordText() const override;
    QString FocusedRecordText(const TDataSet& table) const override;
    QString VerlusteIfDeleted() const override;
    void WorkDBAfterPost(TDataSet& table) override;

    void ConnectRecordEvents();

    // Asks the user to confirm unusual values. Doesn't store the team.
    void CheckConfirmAndCompleteTeiln();
    void RejectUntouchedTeiln(IEingabeCheck& check) const;
    bool IsOnEmptyNewRecord() const override;
    bool isTeilnChecked_ = false; // the team was checked while its runner was being saved
    void ConfirmKatAndUpdateTeams();
    // Runs `change` in one transaction. If it fails, shows a message and aborts.
    void RunInTransactionOrAbort(const std::function<void(TStaffelTables& staffeln)>& change);
    // Like RunInTransactionOrAbort(), for a change that deletes teams or moves them to another
    // class. Also updates the data that depend on them (TTeamFollowUp).
    void RunWithTeamFollowUpOrAbort(const std::function<void(TStaffelTables& staffeln)>& change);
    // Calls `remove`, which deletes the team or makes it a vacant place. If another PC has changed
    // the team since the user saw it, aborts instead. `seen` is the hash of the record that the
    // user saw.
    void RemoveOrAbortIfChanged(const QVariant& team, const QString& seen,
                                const std::function<void(TStaffelTables& staffeln)>& remove);
    void StoreTeiln(const std::function<void()>& store);
    int NextClubNr();
    void RefreshTeilnStAfterSave();
    void ReportIfStartNrWasTaken();
    void RefreshLists(const TDataSet& changed);
    void DeleteTeiln();
    void ConfirmAndDeleteClub();
    void ConfirmAndDeleteKat();

    // About the record that is being edited or was just saved. Reset for each record.
    struct {
        // Former numbers of the edited class, or of the edited team's class and club. -1 for a new
        // record.
        int KatNr = -1, ClubNr = -1;
        bool IsNrProposed = false;  // nobody has typed the number of a new team or club
        int TakenStartNr = 0;       // proposed to the new team, but taken by another PC
        QVariant KatStartgeld = {}; // the team's fee, before the user types another one
        // SetFeeAndPaidForTakenPlace() sets this when the team takes a vacant place, so that a
        // second call doesn't mark the team as paid again.
        bool HasVakantPlace = false;
        TCents Gezahlt = 0; // paid by the club before the edit
    } edited_;
    // Initial values of new records.
    QVariant neuKatNr, neuClubNr, neuAnzL, neuKatTyp, neuStartgeld, neuStartgeld2;
    QString neuKatKurz, neuKatLang;

    // --- Runners: MldLaeufer.cpp ---
    // Builds BottomPanel, and makes TeilnStDB the window's detail table.
    void BuildTeilnStControls();
    void BuildTeilnStMenue();
    void BuildTeilnStView();
    void ConnectLaeuferEvents();
    // Shows the focused team's runners as they are stored now, unless one of them is being edited.
    void ShowTeilnSt();
    void RefreshTeilnSt() { ShowTeilnSt(); }
    void CheckAndConfirmTeilnSt();
    // Saves a new club, then moves the focus from the team to its runners (F8). If an empty new
    // team has the focus, discards it and moves to the runners of the last saved team.
    void SaveNewClubAndFocusLaeufer();
    void LaeuferKeyDown(const QKeyEvent& e, bool& handled);
    void BackTabToPreviousLaeufer(const QKeyEvent& e, bool& handled);
    void TeilnStBeforePost();
    void CancelUnchangedLaeufer();
    void ReplaceDataForNewRunner(const TPersonKey& former);
    TFormerRunners formerRunners_;
    void StoreTeilnSt(const std::function<void()>& store);
    void RefreshDetailsAndPostMaster() override;
    void RestoreDefaultTeilnStLayout();
    // Commits typed input before the archive or card reader fills in the focused runner. Returns
    // false if the input is invalid or no runner is focused.
    bool PrepareToFillLaeufer();

    TZNGrid* TeilnStGrid = nullptr;
    TZNGridView* tvTeilnSt = nullptr;
    TZNMenuBar* mnTeilnSt = nullptr;
    TWorkColumnChooser* smTeilnStColumns = nullptr;
    TMenuToggle* miAdresse = nullptr;
    TChipReading ChipReading; // the last card from the reader
    TChipRecordAction chipRecordAction_ = caKeep;

    // --- Extra runners, order, vacant places: MldXtraLaeufer.cpp ---
    void miVakantClick();
    void btn_MoveClick(int direction); // -1 up, 1 down
    void btn_XtraInsertClick();
    void btn_XtraDeleteClick();
    // Returns false, after a beep or a message, if the focused runner can't be moved or deleted.
    // `isForXtra` says whether the change is meant for extra runners or for all others.
    bool PrepareLaeuferChange(bool isForXtra);
    void ChangeLaeuferAndFocus(int lNr,
                               const std::function<void(TStaffelTables& staffeln)>& change);

    TZNGraphicButton* btn_MoveUp = nullptr;
    TZNGraphicButton* btn_MoveDown = nullptr;
    TZNGraphicButton* btn_XtraInsert = nullptr;
    TZNGraphicButton* btn_XtraDelete = nullptr;

    // --- Fees: MldStartgeld.cpp ---
    double CalcStartgeld(bool useStartgeld2, TDataSet& teilnDB, TDataSet& katDB);
    // Writes the fee into the team being edited, unless it is negative.
    void SetStartgeldFromKat();
    void AdjustStartgeldToKat(); // the user has chosen another class for the team
    void fld_Startgeld2Click();
    void SetFeeAndPaidForTakenPlace();

    // --- What is paid: MldBezahlt.cpp ---
    // Returns the total costs of the focused team as it is stored, or 0 if it isn't marked as paid.
    TCents ComputeTeamBezahlt() const;
    // Returns a hint if saving a record of this table has changed a paid amount.
    QString BezahltChangeText(const TDataSet& table) const;
    void ShowTeamBezahltHint(); // or the usual hint if the team's paid amount is the same
    // What the focused team had paid before the user's first edit. Saving doesn't update this
    // amount, so the hint after each save shows the whole difference.
    TCents teamBezahlt_ = 0;

    double GetClubBezahlt(int clubNr);          // paid by the club's teams
    std::optional<QHash<int, TCents>> bezahlt_; // by club; a cache, reset with the view or its data

    // --- Panels: MldPanels.cpp ---
    std::array<TDetailPanel*, 3> DetailPanels() const {
        return {spClubDetails, spKatTyp, spAdresse};
    }
    void ConnectPanelEvents();
    void EnablePanels(); // close buttons, toggles and buttons of the runners

    void ShowClubDetails();
    void OpenClubPanel();
    void miClubDetailsClick(); // for miClubDetails and miClubAdressen
    void miNeuerClubClick() { BeginNewClub({}); }
    void BeginNewClub(const QString& name);
    void BeginNewClubIfConfirmed(const QString& name);
    void btn_CloseClubClick();
    void CloseClubPanel(); // without asking

    void ShowAdresse();
    void miAdresseClick();
    void btn_CloseAdresseClick();
    void CloseAdressPanel();

    // --- Archive: MldArchiv.cpp ---
    void BuildArchiv();
    void LinkArchivTablesOrForget();
    void OpenArchiv(bool testSize);
    void CloseArchiv() { Archiv->Close(); }
    void ApplyArchivQuickLoadChoice();
    void SetArchivClubFilter();
    void EnableArchivControls();
    void FillLaeuferFromArchiv();
    QString OtherLegOfArchivTeiln();
    void InsertArchivClub();
    bool isFromArchiv_ = false; // the runner being edited has his ids from the archive
    // Clubs from the archive keep their numbers, and new clubs get numbers beyond the archive's.
    bool usesArchivClubNrs_ = false;

    // --- Card reader: MldChips.cpp ---
    void BuildChipSystemMenu();
    void CreateChipTreiber();
    void UpdateChipDevices();
    void StartChipSystem();
    void StartReader();
    void HandleDeviceChange(const QString& name, bool isConnected);
    void miCSEinstellungenClick();
    void HandleMessage(TZNMessage& message) override;
    void ProcessReadChip();
    bool FormKeyDown(QKeyEvent* e) override;
    bool IsChipNrFocused() const;
    bool WouldCardInterruptTyping() const;
    void SetGelesenenChip();
    void FocusNextLaeufer();

    void SearchChip();
    void FocusNextLaeuferWithoutChip();
    void tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled) override;
    // Focuses the first runner with this card or, if `chipNr` is Null, without a card. Searches all
    // teams if `fromStart`, otherwise from the focused runner on.
    bool FocusLaeuferWithChip(const QVariant& chipNr, bool fromStart);
    bool IsTeamInChipSearch(TGridRecord team, const QVariant& chipNr) const;
    bool FocusChipInTeam(const QVariant& chipNr, int firstRow); // of the focused team
    void FocusChipNr();

    QDeadlineTimer typingDeadline_; // the user is assumed to be typing until then
    bool CSActive = false;    // the user has started the reader; it restarts when plugged in again
    bool isChipBusy_ = false; // while the reader starts or a card is processed

    // --- Merging classes: MldMoveKat.cpp ---
    void AskAndMoveTeamsOfKat();

private:
    TDataSource TeilnStSrc{&TeilnStDB};
};
