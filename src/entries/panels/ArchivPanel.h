// The runners of the archive below the entries, to look up and take over.
//
// It is bound to the archive that was used last, and has its tables open only on request. What
// "Oeffnen", "Teilnehmer" and "Verein" do is the window's matter.
#pragma once

#include "data/competition/ArchivDaten.h"
#include "framework/controls/ZNMenus.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/controls/edits/ZNCustomEdit.h"
#include "framework/grid/ZNGrid.h"

// The archive that the settings name. One that can't be opened is told, aborts, and is no longer
// theirs; but a damaged one stays the one that "Reparieren" works on.
std::unique_ptr<TArchivDaten> OpenAktArchiv();

// Either Enter key, without Shift, Ctrl or Alt.
bool IsPlainEnter(const QKeyEvent& e);

class TArchivPanel : public TZNMenuPanel {
public:
    explicit TArchivPanel(QWidget* window);
    ~TArchivPanel() override;

    TKarteiTable ArTeilnDB;                     // stands on the focused runner
    TKarteiTable ArClubDB, ArKatDB, ArAdressDB; // painting moves them

    TZNMenuBar* mnArchiv;
    TZNMenuItem* miArchivOeffnen;
    TZNTextEdit* fld_ArchivSuchen;
    TZNMenuItem* miArchivTeiln; // Enter and a double click press it
    TZNMenuItem* miArchivClub;
    TZNMenuItem* miArchivColumns;
    TZNMenuItem* miRestoreArchiv;
    TZNGrid* ArchivGrid;
    TZNGridView* tvArchiv;

    void LinkArchiv(); // an archive that can't be used is told of, and forgotten
    bool HasArchiv() const { return ArchivDaten != nullptr; }
    QString Caption() const;

    // The tables open first, which is quick whatever their size; then the runners are shown. With
    // gridMode only those are read that can be seen. What fails is raised, and leaves it closed.
    void OpenTables();
    void ShowRunners(bool gridMode);
    void Close();
    bool IsOpen() const { return ArTeilnDB.Active(); }
    void Refresh();

    void SetClubFilter(std::optional<int> clubNr); // none shows all
    void EnableControls(bool canOpen, bool canTakeRunner);
    void RestoreLayout(const QString& iniFile); // the designed one

private:
    std::array<TKarteiTable*, 4> Tables() { return {&ArKatDB, &ArClubDB, &ArAdressDB, &ArTeilnDB}; }
    void BuildMenue(QWidget* window);
    void BuildView();
    void ShowAsText(const char* field, std::function<QString(const QVariant& nr)> textOf);
    void HeaderClick(TZNGridColumn& column, Qt::KeyboardModifiers modifiers, bool& handled);
    void Search(bool fromStart);
    bool IsSearchMatchFocused(); // by what stands in the box
    void ShowNotFound();
    void SearchKeyDown(QKeyEvent* e, bool& handled);
    void GridKeyDown(QKeyEvent* e, bool& handled);
    bool HandleEnterKey(const QKeyEvent& e); // Enter takes the runner, Ctrl+Enter his club
    void ClickOrBeep(TZNMenuItem* item);

    std::unique_ptr<TArchivDaten> ArchivDaten;
    std::optional<int> aktArchivClubNr;
    QHash<std::pair<const char*, int>, QString> texts_; // by field and number: sorting asks for all
};
