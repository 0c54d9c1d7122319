// Base of the work windows that show classes on a board. The board has a column for each time, with
// a cell for each class or leg. To its right is a list, and below is a panel. Neither the board nor
// the list can be edited. The derived TTimeBoardForm lets the user change times in the panel or by
// dragging classes.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/work/BaseWork.h"
#include "framework/work/ShownTimeSettings.h"
#include "startlists/board/StartBoard.h"

struct TBoardInfo {
    QString Title;        // German; translated when shown
    int Help;             // help context and window number
    const char* ListGrid; // object name of the list, also for its stored width
    const char* ListView;
    int BoxWidth = 120; // of the columns
    int ListWidth = 170;
};

class TBoardForm : public TBaseWorkForm {
public:
    TZNGridView* tvOrg; // first level of WorkGrid; further levels are tabs
    TStartBoard Board;
    TZNGrid* ListGrid;
    TZNGridView* ListView; // has neither columns nor a dataset at first
    TZNGroupbox* gb_Kat;   // the panel

protected:
    TBoardForm(QWidget* owner, const char* name, const TBoardInfo& info);

    // Reads the tables and fills the views. Call Rebuild() instead.
    virtual void RefreshViews() = 0;
    virtual void AfterRebuild() = 0; // updates the panel
    // Shows only the time unless overridden.
    virtual void UpdateColumnHeader(TBoardColumn& column);
    virtual void ApplyZeitFormat() {} // for the window's edits and columns
    // Called when the window opens and for "Aktualisieren", after the tables were refreshed.
    virtual void BeforeRefresh() {}

    void Rebuild();
    // True while the views are being filled, when their events don't come from the user.
    bool Refreshing = false;
    TShownTimeSettings ShownSettings; // for the times on the board

    TKarteiTable KatDB;
    // Makes the window open, refresh and close the table. The table's event handlers must not show
    // messages.
    void AddTable(TKarteiTable& table, const QString& tableName);
    // Runs `change`. If the table engine fails, shows its error and throws EAbort.
    void RunOrAbort(const std::function<void()>& change, const QString& tableName = Kat::Table);

    QString ZeitText(int zeit) const; // in the window's format; empty if there is no time
    void SetUpZeitEdit(TZNWKZeitEdit* edit) const;

    // --- For constructors ---
    QHBoxLayout* AddPanelRow();
    template <class Edit>
    Edit* AddPanelField(QHBoxLayout* row, const char* name, const QString& caption, int width,
                        bool readOnly = true) {
        auto* edit = Named(name, new Edit);
        InsertPanelField(row, edit, caption, width, readOnly);
        return edit;
    }
    // `image` is an image of imlWorkStl.
    TZNMenuItem* AddWorkCommand(const char* name, const QString& caption, const QString& hint,
                                int image, std::function<void()> click);
    // Appends a command that stores the settings and opens a report.
    TZNMenuItem* AddReportCommand(const char* name, const QString& caption, const QString& hint,
                                  int image, int code);
    // Stores the competition's settings that this window edits. Also called when the window closes.
    virtual void StoreWKSettings() {}

    // --- Hooks of the base ---
    void InitForm() override;
    void StoreOrgGridLayout() override;
    void LinkTables() override;
    void OpenTables() override;
    void ReadGridLayout() override;
    void AfterVisible() override;
    void BeforeClose() override;
    void SaveGridLayout() override;
    void CloseTables() override;
    void RefreshData() override;
    void UpdateZeitColumn() override;
    void EnableOwnControls() override;
    void WorkSrcStateChange(TDataSet&) override {} // WorkDB is never edited

private:
    TZNGridView* CreateBoardView();
    void InsertPanelField(QHBoxLayout* row, TZNCustomEdit* edit, const QString& caption, int width,
                          bool readOnly);
    QString ListWidthKey() const { return ListGrid->objectName() + "Width"; }

    const TBoardInfo info_;
    TZNSplitter* splitter_;
    int listWidth_; // also kept while the list is hidden
    std::vector<TKarteiTable*> tables_;
    std::vector<TZNMenuItem*> reportItems_;
    bool isBuilt_ = false;
};

// Images of imlWorkStl.
namespace StlImage {
enum {
    StartList,
    Clock = 4,
    Class,
    OK,
    Warning,
    Nothing,
    Error,
    Finish,
    List,
    Shift,
    Club,
    Repair
};
}
