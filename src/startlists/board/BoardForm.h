// The base of the work windows that show classes on a board, with a list at its right and a panel
// below. They edit nothing in a grid, and build all they show anew after each change. Windows in
// which the times are changed derive from TTimeBoardForm.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "framework/work/BaseWork.h"
#include "framework/work/ShownTimeSettings.h"
#include "startlists/board/StartBoard.h"

struct TBoardInfo {
    QString Title;        // native
    int Help;             // also the window's number
    const char* ListGrid; // names of the list; its width is stored as "<ListGrid>Width"
    const char* ListView;
    int BoxWidth = 120; // of columns
    int ListWidth = 170;
};

class TBoardForm : public TBaseWorkForm {
public:
    TZNGridView* tvOrg; // the first level of WorkGrid; further ones get tabs
    TStartBoard Board;
    TZNGrid* ListGrid;
    TZNGridView* ListView; // without columns and dataset
    TZNGroupbox* gb_Kat;   // the panel

protected:
    TBoardForm(QWidget* owner, const char* name, const TBoardInfo& info);

    // Reads the tables and fills the views; call it through Rebuild.
    virtual void FillViews() = 0;
    virtual void AfterRebuild() = 0; // the views are at rest again: the panel follows them
    // Unless overridden: the time alone.
    virtual void SetColumnCaption(TBoardColumn& column);
    virtual void ApplyZeitFormat() {} // to the window's edits and columns
    virtual void BeforeRefresh() {}   // when it opens, and on "Aktualisieren"; tables are fresh

    void Rebuild();          // from what the tables hold now
    bool Refreshing = false; // meanwhile: what the views tell is not the user's doing
    TShownTimeSettings ShownSettings; // the settings that the times on the board follow

    // Linked, opened, refreshed and closed with the window. They have no handlers that ask or tell.
    TKarteiTable KatDB;
    void AddTable(TKarteiTable& table, const QString& tableName);
    // Tells an error of the table engine and aborts.
    void ChangeTables(const std::function<void()>& change, const QString& tableName = Kat::Table);

    QString ZeitText(int zeit) const; // in the window's format; empty for none
    void SetZeitFormat(TZNWKZeitEdit* edit) const;

    // --- For constructors ---
    QHBoxLayout* AddPanelRow();
    // With its caption above it.
    template <class Edit>
    Edit* AddPanelField(QHBoxLayout* row, const char* name, const QString& caption, int width,
                        bool readOnly = true) {
        auto* edit = Named(name, new Edit);
        InsertPanelField(row, edit, caption, width, readOnly);
        return edit;
    }
    // Behind those that the work menu has; the picture is one of imlWorkStl.
    TZNMenuItem* AddWorkCommand(const char* name, const QString& caption, const QString& hint,
                                int image, std::function<void()> click);
    // Opens that report, after StoreWKSettings.
    TZNMenuItem* AddReportCommand(const char* name, const QString& caption, const QString& hint,
                                  int image, int code);
    // What the window sets of the competition's settings; also when it closes.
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
    void WorkSrcStateChange(TDataSet&) override {} // no record is ever edited in WorkDB

private:
    TZNGridView* CreateBoardView();
    void InsertPanelField(QHBoxLayout* row, TZNCustomEdit* edit, const QString& caption, int width,
                          bool readOnly);
    QString ListWidthKey() const { return ListGrid->objectName() + "Width"; }

    const TBoardInfo info_;
    TZNSplitter* splitter_;
    int listWidth_; // also while the list is hidden
    std::vector<TKarteiTable*> tables_;
    std::vector<TZNMenuItem*> reportItems_;
    bool isBuilt_ = false;
};

// The pictures of imlWorkStl.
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
