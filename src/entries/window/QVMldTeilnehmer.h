// The window "Meldungen": teams with their runners, clubs and classes.
//
// Three views of the competition lie in the work grid, one behind each tab. Below the teams are the
// runners of the focused one; at the right open the details of that team's club, at the runners the
// address of the focused one, and beside the classes their class type.
//
// Its sources by what they do. The rules that they call work on datasets alone: MldChecks.h,
// LaeuferCheck.h, StaffelTables.h, XtraLaeufer.h, Startgeld.h, ClubDetails.h and MoveKat.h.
//     QVMldTeilnehmer.cpp   life cycle, tables, settings
//     MldFrame.cpp          menus, settings panel, views and their columns
//     MldViews.cpp          changing views, what is enabled, layouts
//     MldRecords.cpp        saving, making and deleting teams, classes and clubs
//     MldLaeufer.cpp        the runners
//     MldXtraLaeufer.cpp    extra runners, order of runners, vacant places
//     MldStartgeld.cpp      fees
//     MldBezahlt.cpp        what the mark "Bezahlt" means
//     MldPanels.cpp         opening and closing the panels, which are in entries/panels/
//     MldArchiv.cpp         runners and clubs from the archive
//     MldChips.cpp          the chip reader; finding runners by their chips
//     MldMoveKat.cpp        merging classes
//
// How a save goes. Runner and team are one record to the user: while one is being edited the other
// is too. All checks and questions come first, and only then anything is stored: the runner with
// his address, the club's details, the team, and its runners when its class is another one.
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

    // The levels of WorkGrid.
    enum TView { vwTeiln, vwClub, vwKat };
    TView View() const { return static_cast<TView>(WorkGrid->ActiveLevel()); }

    // --- Tables. WorkDB has the teams. Rules that look at other records have their own datasets,
    // so that no filter stays behind in these ---
    TKarteiTable TeilnStDB;     // runners of the focused team
    TKarteiTable ClClubDB;      // the view of clubs
    TKarteiTable KlKatDB;       // the view of classes
    TKarteiTable ClubDB;        // lists to choose from
    TKarteiTable KatDB;         //
    TKarteiTable KatTypListeDB; //
    TKarteiTable AdressDB;      // addresses of runners and clubs
    TKarteiTable ChipDB;        // read cards

    // --- Views ---
    TZNGridView* tvClubDB;
    TZNGridView* tvKatDB;
    TZNGridView* tvClubListe;
    TZNGridView* tvKatListe;
    TZNGridView* tvKatTypListe;

    // --- Work menu ---
    TZNMenuPanel* mpTeiln; // what only the view of teams has
    TZNMenuItem* miVakant;
    TZNMenuItem* miNextChip;
    TZNTextEdit* fld_ChipSuchen;
    TZNMenuItem* miMoveKat;
    TMenuToggle* miClubDetails;
    TZNMenuItem* miNeuerClub;
    TMenuToggle* miClubAdressen; // view of clubs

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
    TZNSplitter* spTeilnSt;    // between teams and runners; the latter are in BottomPanel
    TClubPanel* spClubDetails; // at the right, as the next
    TKatTypPanel* spKatTyp;
    TAdressPanel* spAdresse = nullptr; // beside the runners
    TArchivPanel* Archiv;              // in spWorkBottom

protected:
    using Self = TQVMldTeilnehmerForm;

    // ================= Life cycle: QVMldTeilnehmer.cpp =================
    void InitForm() override;
    void InitStatusLine() override;
    void TranslateForm() override;
    void LinkTables() override;
    void OpenTables() override;
    void AfterCreate() override;
    void AfterShow() override;
    void AfterVisible() override;
    void ShowRaceIsOver();
    void BeforeClose() override;
    void CloseTables() override;
    void RefreshData() override;

    std::vector<TKarteiTable*> Tables(); // all of them
    void SetSondergeldCaptions();

    TZuschlag TypedStgAdd() const; // an empty field is 0
    void ShowStgAdd();
    void WriteStgAdd(); // when it was changed here
    TZuschlag stgAdd_;  // as the competition had it

    // ================= Controls and columns: MldFrame.cpp =================
    void BuildWorkMenue();
    void BuildSettings();
    void BuildPanels();
    void BuildLookupLists();
    void BuildTeilnView();
    void BuildClubView();
    void BuildKatView();

    // ================= Views: MldViews.cpp =================
    void WorkGridFocusedViewChanged() override;
    void EnableOwnControls() override;
    void GroupByChanged() override;
    void UpdateZeitColumn() override { CheckZeitFormat(); }
    void CheckZeitFormat(); // clock times need hours

    void ReadGridLayout() override;
    void SaveGridLayout() override;
    void RestoreOrgGridLayout() override;
    void CheckSlidePanels() override;
    void SetColumnLayout(bool isNachmeldung);

    void ViewChanged();
    void ShowHint() override;
    void UpdatePanels();        // what lies beside and below the view, for its record
    void FocusedTeilnChanged(); // another team
    void FocusedClubChanged();
    void FocusedKatChanged();
    void LocateClubOrKatOfTeam(); // of the focused team

    TView formerView_ = vwTeiln;

    // ================= Records: MldRecords.cpp =================
    void PostRecord() override;
    void CancelRecord() override;
    void DeleteFocusedRecord() override;
    void BeforeInsert() override;
    void InitNewRecord() override;
    void ValidateRecord() override;
    void BeforeDelete() override;
    QString DeletedRecordText() const override;
    QString RecordText(const TDataSet& table) const override;
    QString DeletedVerluste() const override;
    void WorkDBAfterPost(TDataSet& table) override;

    void ConnectRecordEvents();

    // The checks and questions before the team is stored, without storing anything. Also the runner
    // is only stored after them: the team's save then doesn't ask again.
    void CheckTeiln();
    void RejectUntouchedTeiln(IEingabeCheck& check) const;
    bool IsNewRecordEmpty() const override;
    bool isTeilnChecked_ = false;
    void CheckKat();
    // Runs a change of teams and runners in one transaction. What fails is told and aborts.
    void ChangeInTransaction(const std::function<void(TStaffelTables& staffeln)>& change);
    // The same, where teams go or get another class (TeamFollowUp.h).
    void ChangeWithFollowUp(const std::function<void(TStaffelTables& staffeln)>& change);
    // Deletes the team that people have seen so, or gives up its place.
    void RemoveIfUnchanged(const QVariant& team, const QString& seen,
                           const std::function<void(TStaffelTables& staffeln)>& remove);
    void StoreTeiln(const std::function<void()>& store);
    int NextClubNr();
    void RefreshSavedTeiln();
    void RefreshLists(const TDataSet& changed);
    void DeleteTeiln();
    void DeleteClub();
    void DeleteKat();

    // Of the record that is being edited or was just saved. It is made anew with each, so that
    // nothing of the one before counts.
    struct {
        // Before it was edited: the class, or the team with these. -1 in a new one.
        int KatNr = -1, ClubNr = -1;
        bool IsNrProposed = false;       // of a new team or club: nobody has typed it
        int TakenStartNr = 0;            // the new team was proposed it, and has another one
        QVariant KatStartgeld = {};      // the team's, unless a person has typed another one
        bool HasVakantPlace =
            false;             // the team takes a vacant place, and is marked as late entries are
        TCents Gezahlt = 0;    // by the club, before
    } edited_;
    // What the next new record starts with.
    QVariant neuKatNr, neuClubNr, neuAnzL, neuKatTyp, neuStartgeld, neuStartgeld2;
    QString neuKatKurz, neuKatLang;

    // ================= Runners: MldLaeufer.cpp =================
    // Makes everything in BottomPanel: menu bar with the buttons for extra runners, runners,
    // spAdresse. TeilnStDB has the details of the window.
    void BuildTeilnSt();
    void BuildTeilnStMenue();
    void BuildTeilnStView();
    void ConnectLaeuferEvents();
    // Shows the runners of the focused team as they are stored now; not while one is being edited.
    void ShowTeilnSt();
    void RefreshTeilnSt() { ShowTeilnSt(); }
    // The checks and questions before the runner is stored, without storing anything.
    void CheckTeilnSt();
    // F8 in the teams. In the next new one it goes back to the one just saved.
    void FocusLaeufer();
    void LaeuferKeyDown(const QKeyEvent& e, bool& handled);
    void LaeuferBackTab(const QKeyEvent& e, bool& handled);
    void TeilnStBeforePost();
    void CancelUnchangedLaeufer();
    void ReplacePersonalData(const TPersonKey& former);
    TFormerRunners formerRunners_;
    void StoreTeilnSt(const std::function<void()>& store);
    void DetailAfterPost() override;
    void RestoreTeilnStLayout();
    // Whether archive or chip reader can fill in the focused runner: not while there is none, or a
    // cell is typed wrong.
    bool CanFillLaeufer();

    TZNGrid* TeilnStGrid = nullptr;
    TZNGridView* tvTeilnSt = nullptr;
    TZNMenuBar* mnTeilnSt = nullptr;
    TWorkColumnChooser* smTeilnStColumns = nullptr;
    TMenuToggle* miAdresse = nullptr;
    TChipReading ChipReading; // for the chip reader
    TChipRecordAction chipRecordAction_ = caKeep;

    // ================= Extra runners, order, vacant places: MldXtraLaeufer.cpp =================
    void miVakantClick();
    void btn_MoveClick(int direction); // -1 up, 1 down
    void btn_XtraInsertClick();
    void btn_XtraDeleteClick();
    // False, with a beep or a message, when the focused runner can't be moved or deleted now.
    bool CanChangeLaeufer(bool isXtra);
    void ChangeLaeufer(int lNr, const std::function<void(TStaffelTables& staffeln)>& change);

    TZNGraphicButton* btn_MoveUp = nullptr;
    TZNGraphicButton* btn_MoveDown = nullptr;
    TZNGraphicButton* btn_XtraInsert = nullptr;
    TZNGraphicButton* btn_XtraDelete = nullptr;

    // ================= Fees: MldStartgeld.cpp =================
    // Of the team that teilnDB stands on; katDB has the classes.
    double CalcStartgeld(bool useStartgeld2, TDataSet& teilnDB, TDataSet& katDB);
    // Puts the fee into the team that is being edited, unless it is negative.
    void SetStartgeld();
    void KatNrChanged(); // the user has chosen another class for the team
    void fld_Startgeld2Click();
    void SetFeeForVakantPlace(); // a team that is about to be saved there

    // ================= What is paid: MldBezahlt.cpp =================
    // Returns what the focused team costs as it is stored, or 0 if it isn't marked.
    TCents ReadBezahlt() const;
    // Returns the hint after a save in the table that has changed a paid sum, otherwise nothing.
    QString BezahltChangeText(const TDataSet& table) const;
    // What the focused team had paid when it got the focus, or 0 if it wasn't marked. Several
    // rented cards are one sum for the customer.
    TCents teamBezahlt_ = 0;

    double GetClubBezahlt(int clubNr);          // what its teams have paid
    std::optional<QHash<int, TCents>> bezahlt_; // by club, until the view or its data are new

    // ================= Panels: MldPanels.cpp =================
    std::array<TDetailPanel*, 3> DetailPanels() const {
        return {spClubDetails, spKatTyp, spAdresse};
    }
    void ConnectPanelEvents();
    void EnablePanels(); // close buttons, toggles and buttons of the runners

    void ShowClubDetails();
    void OpenClubPanel();
    void miClubDetailsClick(); // the toggles of both views
    void miNeuerClubClick() { BeginNewClub({}); }
    void BeginNewClub(const QString& name);
    void ConfirmNewClub(const QString& name); // typed for a team, and unknown
    void btn_CloseClubClick();
    void CloseClubPanel(); // without asking

    void ShowAdresse();
    void miAdresseClick();
    void btn_CloseAdresseClick();
    void CloseAdressPanel();

    // ================= Archive: MldArchiv.cpp =================
    void BuildArchiv();
    void LinkArchiv();
    void OpenArchiv(bool testSize);
    void CloseArchiv() { Archiv->Close(); }
    void SwitchArchivModus();
    void SetArchivClubFilter();
    void EnableArchiv();
    void InsertArchivTeiln();
    QString LegOfArchivTeiln();
    void InsertArchivClub();
    bool isFromArchiv_ = false;      // it has brought the ids of the runner who is being edited
    bool usesArchivClubNrs_ = false; // as the window opened: new clubs keep clear of them

    // ================= Chips: MldChips.cpp =================
    void BuildChipSystem();
    void CreateChipTreiber();
    void UpdateChipDevices();
    void StartChipSystem();
    void StartReader();
    void HandleDeviceChange(const QString& name, bool came);
    void miCSEinstellungenClick();
    void HandleMessage(TZNMessage& message) override;
    void ProcessReadChip();
    bool FormKeyDown(QKeyEvent* e) override;
    bool IsChipNrFocused() const;
    bool IsTyping() const; // where a card would take the cursor away
    void SetGelesenenChip();
    void FocusNextLaeufer();

    void SearchChip();
    void miNextChipClick();
    void tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled) override;
    // To the first runner with the chip, or without one for Null: of all, or behind the focused
    // one.
    bool FocusLaeuferWithChip(const QVariant& chipNr, bool fromStart);
    bool IsTeamSearched(TGridRecord team, const QVariant& chipNr) const;
    bool FocusChipInTeam(const QVariant& chipNr, int firstRow); // of the focused team
    void FocusChipNr();

    QDeadlineTimer typingDeadline_; // until then somebody types, or is about to
    bool CSActive = false;    // the user has started the reader; it comes back with its plug
    bool isChipBusy_ = false; // with the reader or a card, while events go on

    // ================= Merging classes: MldMoveKat.cpp =================
    void miMoveKatClick();

private:
    TDataSource TeilnStSrc{&TeilnStDB};
};
