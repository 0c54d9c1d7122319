// The base class of the layout editors.
//
// An editor is modal and changes the layouts of its report window directly. Afterwards the window
// reads its layout file again, which discards unsaved changes.
#pragma once

#include "framework/basics/FontText.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/controls/edits/ZNCustomEdit.h"
#include "framework/dialogs/TitleForm.h"
#include "reports/editors/ZNLayoutControls.h"

class TPrinterDlgBase;
class TReportLayouts;

// Indexes of the menu items' pictures in imlReportButtons.
enum TEditorImage {
    eiNone = -1,
    eiPrint = 1,
    eiLabel = 3,
    eiNew = 10,
    eiDelete = 11,
    eiUndo = 12,
    eiText = 15,
    eiSave,
    eiClose,
    eiSettings,
    eiCopy,
    eiColumns,
    eiFont,
    eiPicture,
    eiZoomIn,
    eiZoomOut,
    eiRecall,
    eiLeft,
    eiCenter,
    eiRight,
    eiBottom,
    eiWidth,
};

class TLayoutEditorForm : public TZNTitleForm {
public:
    TZNMenuBar* mnBearbeiten;
    TZNMenuPanel* mpLayoutname;
    TZNTextEdit* fld_LayoutName;
    TZNMenuItem* miPost;
    TZNMenuItem* miCancel;
    TZNMenuItem* miClose;
    TZNRuler* HorzRuler;
    TZNLayoutScroller* LayoutScroller;
    TZNTextPanel* stf_Geaendert;
    TZNTextPanel* stf_Hint;

    bool Geaendert() const { return FGeaendert; } // still valid after the editor has closed

    int ShowModal() override;

protected:
    // `name` is also the editor's section in the settings file.
    TLayoutEditorForm(QWidget* owner, const char* name, int helpContext, TReportLayouts& layouts);

    // --- Functions that each editor implements ---

    virtual void LoadLayout() = 0; // shows the current layout in the window
    // Stores the layout in the report and in its file. Returns false if the file can't be written.
    // Aborts if the user cancels.
    virtual bool SaveLayout() = 0;
    virtual void RereadLayoutFile();   // reads the file again; LoadLayout is called afterwards
    virtual void AfterLoadAndSave() {} // the window is visible by then
    virtual void UpdateMenuState();
    virtual void FocusLayout() = 0; // called after every command

    // --- For building the window ---

    QHBoxLayout* WorkArea; // the scroll area is its last item

    // Adds a menu item. After its command has run, the layout gets the focus back.
    TZNMenuItem* AddItem(TControlPlace to, const char* name, const QString& caption,
                         const QString& hint, TEditorImage image, std::function<void()> click);
    // Adds an item whose command marks the layout as changed.
    TZNMenuItem* AddEditItem(TControlPlace to, const char* name, const QString& caption,
                             const QString& hint, TEditorImage image, std::function<void()> edit);
    // Adds an item to the upper bar, before "Speichern".
    TZNMenuItem* AddBarItem(const char* name, const QString& caption, const QString& hint,
                            TEditorImage image, std::function<void()> click);
    static TZNMenuPanel* AddItemColumn(TZNSubMenu* menu);
    void AddAlignmentItems(TControlPlace to, std::function<void(int format)> setFormat);
    void ShowAlignment(int format, bool enabled = true);

    // --- For the commands of derived editors ---

    void SetGeaendert(bool geaendert = true);
    void AskSaveChanges(); // aborts if the user wants to save the changes and that fails

    // Return std::nullopt if the user cancels.
    std::optional<TZNFont> AskFont(const TZNMenuItem& item, const TZNFont& font);
    std::optional<QString> AskText(const TZNMenuItem& item, const QString& caption,
                                   const QString& text);
    // Changes the printer settings without printing.
    bool AskPrinterSettings(const TZNMenuItem& item, TPrinterDlgBase& dialog);

    static auto RestoreMouseAtExit() {
        return qScopeGuard([place = QCursor::pos()] { QCursor::setPos(place); });
    }

    bool Creating = true;          // while set, changes of controls don't come from the user
    bool ShowsOwnerCaption = true; // shows the report window's title after the editor's own

    void AfterConstruction() override;
    void BeforeDestruction() override;
    void FormCloseQuery(bool& canClose) override;
    void FormClose(TCloseAction& action) override;
    Qt::Edges ResizeEdges() const override { return TZNStyledPanel::AllSides; }
    void ShowEvent(QShowEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;

private:
    void BuildMenu();
    void BuildStatusLine();
    void RestoreWindowPlacement();
    void Load();
    void miPostClick();
    void miCancelClick();

    TReportLayouts& layouts_;
    TFormPtr<QWidget> Layer;
    TZNLabel* lbl_Format = nullptr;
    std::vector<TZNMenuItem*> formatItems_;
    bool FGeaendert = false;
    bool shown_ = false;
};
