// Shows the archive's runners below the entries, so that users can find and enter them. Opens the
// archive's tables only on request. The window handles the menu items "Oeffnen", "Teilnehmer" and
// "Verein".
#pragma once

#include "data/competition/ArchivDaten.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/controls/edits/ZNCustomEdit.h"
#include "framework/grid/ZNGrid.h"

// Opens the archive that is chosen in the settings. If that fails, shows a message and aborts, and
// removes the archive from the settings unless a repair may help.
std::unique_ptr<TArchivDaten> OpenAktArchivOrForgetAndAbort();

// Either Enter key, without Shift, Ctrl or Alt.
bool IsPlainEnter(const QKeyEvent& e);

class TArchivPanel : public TZNMenuPanel {
public:
    explicit TArchivPanel(QWidget* window);
    ~TArchivPanel() override;

    TKarteiTable ArTeilnDB;                     // its current record is the focused runner
    TKarteiTable ArClubDB, ArKatDB, ArAdressDB; // painting changes their current records

    TZNMenuBar* mnArchiv;
    TZNMenuItem* miArchivOeffnen;
    TZNTextEdit* fld_ArchivSuchen;
    TZNMenuItem* miArchivTeiln; // Enter and a double click press it too
    TZNMenuItem* miArchivClub;
    TZNMenuItem* miArchivColumns;
    TZNMenuItem* miRestoreArchiv;
    TZNGrid* ArchivGrid;
    TZNGridView* tvArchiv;

    void LinkArchivTablesOrForget(); // goes on without an archive that can't be opened
    bool HasArchiv() const { return ArchivDaten != nullptr; }
    QString Caption() const;

    // OpenTables() is quick for any archive. ShowRunners() then fills the grid; with
    // readsVisibleOnly it reads only visible runners. If either function throws, the archive is
    // closed.
    void OpenTables();
    void ShowRunners(bool readsVisibleOnly);
    void Close();
    bool IsOpen() const { return ArTeilnDB.Active(); }
    void Refresh();

    void SetClubFilter(std::optional<int> clubNr); // std::nullopt shows all runners
    void EnableControls(bool canOpen, bool canTakeRunner);
    void RestoreDefaultLayout(const QString& iniFile);

private:
    std::array<TKarteiTable*, 4> Tables() { return {&ArKatDB, &ArClubDB, &ArAdressDB, &ArTeilnDB}; }
    void BuildMenue(QWidget* window);
    void BuildView();
    void ShowAsText(const char* field, std::function<QString(const QVariant& nr)> textOf);
    void SortByClickedColumn(TZNGridColumn& column, Qt::KeyboardModifiers modifiers, bool& handled);
    void Search(bool fromStart);
    bool IsSearchMatchFocused();
    void ShowNotFound();
    void SearchKeyDown(QKeyEvent* e, bool& handled);
    void GridKeyDown(QKeyEvent* e, bool& handled);
    bool HandleEnterKey(const QKeyEvent& e); // Enter enters the runner, Ctrl+Enter his club
    void ClickOrBeep(TZNMenuItem* item);

    std::unique_ptr<TArchivDaten> ArchivDaten;
    std::optional<int> aktArchivClubNr;
    // Texts that cells show instead of a number, by field and number. Cached for sorting all rows.
    QHash<std::pair<const char*, int>, QString> texts_;
};
