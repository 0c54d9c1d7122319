// The window "Startliste erstellen": start numbers are drawn, checked and exchanged. The board
// shows the range of each class, the second tab the teams of one, the list at the right their
// status.
//
// QVStlErstellenKat.cpp has what is shown, DrawCommands.cpp what changes numbers.
#pragma once

#include "framework/controls/edits/ZNNumberEdit.h"
#include "framework/grid/GridDrag.h"
#include "startlists/board/BoardForm.h"
#include "startlists/rules/DrawStatus.h"

class TQVStlErstellenKatForm : public TBoardForm {
public:
    explicit TQVStlErstellenKatForm(QWidget* owner);

    TZNCombobox* fld_StlVakant;
    TZNGrid* const AuswKatGrid = ListGrid;
    TZNGridView* const tvAuswKat = ListView;
    TZNGridView* tvKat;

    TZNTextEdit* fld_KatKurz;
    TZNIntegerEdit* fld_Anz;
    TZNIntegerEdit* fld_Vakant;
    TZNWKZeitEdit* fld_StartZ1;
    TZNIntegerEdit* fld_StartNr1;
    TZNIntegerEdit* fld_StartNrL;
    TZNTextPanel* fld_StlStartNrClub;
    TZNTextPanel* fld_StlStatus;

    TZNMenuItem* miStlStartNr;
    TZNMenuItem* miStlStartNrAlle;
    TZNMenuItem* miStlStartNrKat;
    TZNMenuItem* miStlStartNrClub;
    TZNMenuItem* miStlVerschiebenKat;
    TZNMenuItem* miStlAnpassen;
    TZNMenuItem* miStlPruefen;
    TZNMenuItem* miRptUebersicht;
    TZNProgressbar* ProgressBar;

    TGridDrag Drag;

protected:
    static constexpr int Code = 4070;

    void InitStatusLine() override;
    void OpenTables() override;
    void AfterCreate() override;
    void AfterVisible() override;
    void CloseQuery(bool& canClose) override;
    void StoreWKSettings() override;
    void ApplyZeitFormat() override;

    void BeforeRefresh() override;
    void FillViews() override;
    void AfterRebuild() override;
    void SetColumnCaption(TBoardColumn& column) override;
    void WorkGridFocusedViewChanged() override;
    void EnableOwnControls() override;

private:
    // The frame
    void BuildKatList();
    void BuildTeamView();
    void BuildPanel();
    void BuildMenu();

    // What is shown
    bool IsOverview() const { return WorkGrid->ActiveView() == tvOrg; }
    bool IsNumberedByKat() const;
    const TStartKat* AktKat() const { return startData_.Find(aktKatNr_); } // or null
    TKatCheck CheckOf(const TStartKat& kat) const;
    void ShowOverview();
    void ShowKatList();
    void ShowTeams();
    void ShowDetails();
    void FocusKat(int katNr); // in all views
    void ShowOpeningNotice();
    const TStartRow* RowOf(TGridRecord record) const; // or null
    void DrawTeamCell(TGridCell& cell) const;

    // Commands
    bool CanDrawAllKats() const;
    bool CanRenumberKat() const;
    void CheckStillAllowed(const std::function<bool()>& isAllowed);
    int AskFirstNr(TZNMenuItem* item, int offered); // aborts without one
    int AskFirstNrOfAllKats(TZNMenuItem* item, bool byClass);
    TStartNrDraw CreateDraw() const;
    using TDrawCommand = std::function<void(TStartNrDraw& draw)>;
    // Before a command costs start numbers, or vacant places where somebody is entered, or gives
    // numbers another map than the one that may be printed for them. The others are teams that get
    // other numbers because one was dragged.
    void ConfirmVerluste(const TVerluste& verluste, const TDrawCommand& command,
                         const QStringList& others = {});
    void RunDraw(const TDrawCommand& work);
    void ShowVakantChanges(const std::vector<TVakantChange>& changes);
    void miStlStartNrAlleClick();
    void miStlStartNrClubClick();
    void miStlStartNrKatClick();
    void miStlVerschiebenKatClick();
    void miStlAnpassenClick();
    void HandleDragStart(QString& text);
    void HandleDragOver(const TGridDragPlace& at, bool& accept);
    QStringList AlsoRenumberedTeams(const std::vector<TNewStartNr>& changes) const;
    void HandleDrop(const TGridDragPlace& at);

    TKarteiTable TeilnDB;
    TKarteiTable ClubDB;
    TStartData startData_;
    std::set<int> katsWithDoubleNumbers_; // the classes that have a number twice or share one
    std::vector<TStartRow> rows_; // of tvKat
    int aktKatNr_ = 0;            // 0 on an empty cell of the board
    int DragRow = -1;
    int shownVakant_ = 0; // the choice as it was stored last
    bool IsWKExclusive = false;
    bool isDrawing_ = false;
    QWidget* pnStartNr_;
};
