// The window "Startliste erstellen": draws, checks and exchanges bib numbers. The first tab shows
// the number range of each class, the second the teams of a class. A list beside them shows the
// status of the classes.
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
    void RefreshViews() override;
    void AfterRebuild() override;
    void UpdateColumnHeader(TBoardColumn& column) override;
    void WorkGridFocusedViewChanged() override;
    void EnableOwnControls() override;

private:
    // The frame
    void BuildKatListView();
    void BuildTeamView();
    void BuildKatPanel();
    void BuildMenu();

    // The displayed view and class
    bool IsOverview() const { return WorkGrid->ActiveView() == tvOrg; }
    bool IsNumberedByKat() const;
    const TStartKat* AktKat() const { return startData_.Find(aktKatNr_); } // or null
    TKatCheck CheckOf(const TStartKat& kat) const;
    void ShowKatsOnBoard();
    void ShowKatList();
    void ShowTeams();
    void ShowKatDetails();
    void FocusKat(int katNr); // in all views
    void ShowDrawRestrictions();
    const TStartRow* RowOf(TGridRecord record) const; // or null
    void StyleTeamCell(TGridCell& cell) const;

    // Commands
    bool CanDrawAllKats() const;
    bool CanRenumberKat() const;
    void RebuildAndCheckAllowed(const std::function<bool()>& isAllowed);
    int AskFirstNrOrAbort(TZNMenuItem* item, int offered);
    int AskFirstNrOfAllKatsOrAbort(TZNMenuItem* item, bool byClass);
    TStartNrDraw CreateDraw() const;
    using TDrawCommand = std::function<void(TStartNrDraw& draw)>;
    // Asks the user to confirm a command that deletes data or gives a bib number another map.
    // `renumbered` lists teams that get new numbers because another team was dragged.
    void ConfirmVerluste(const TVerluste& verluste, const TDrawCommand& command,
                         const QStringList& renumbered = {});
    void RunDraw(const TDrawCommand& command);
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
    // Classes with a bib number that occurs twice, or that a team of another class has too.
    std::set<int> katsWithDoubleNumbers_;
    std::vector<TStartRow> rows_; // rows of tvKat
    int aktKatNr_ = 0;            // 0 if the board's focused cell is empty
    int DragRow = -1;
    int shownVakant_ = 0; // the setting as last stored
    bool IsWKExclusive = false;
    bool isDrawing_ = false;
    QWidget* pnStartNr_;
};
