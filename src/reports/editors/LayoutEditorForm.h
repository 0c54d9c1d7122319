// What the windows of the layout editors share: the layout's name, saving and resetting, the
// question at closing, the scroller with its ruler and the status line.
//
// An editor is modal and works on the layouts of its report window, in place. That window reads its
// layout file again afterwards, so only what was saved survives.
#pragma once

#include "framework/basics/FontText.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/controls/edits/ZNCustomEdit.h"
#include "framework/dialogs/TitleForm.h"
#include "reports/editors/ZNLayoutControls.h"

class TPrinterDlgBase;
class TReportLayouts;

// Pictures of menu items, in imlReportButtons.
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

    bool Geaendert() const { return FGeaendert; } // also after it has closed

    int ShowModal() override;

protected:
    // The name is that of its section in the settings file of the help context.
    TLayoutEditorForm(QWidget* owner, const char* name, int helpContext, TReportLayouts& layouts);

    // --- What an editor does its own way ---

    virtual void LoadLayout() = 0; // from the layouts into the window
    // Back into the layouts and their file. False when that can't be written; aborts when the user
    // thinks better of it.
    virtual bool SaveLayout() = 0;
    virtual void ResetLayout();        // reads the file again; LoadLayout follows
    virtual void AfterLoadAndSave() {} // the window can be seen
    virtual void UpdateMenuState();
    virtual void FocusLayout() = 0; // after every command

    // --- For building the window ---

    QHBoxLayout* WorkArea; // ends with the scroller

    // The command runs, and the layout has the focus again.
    TZNMenuItem* AddItem(TControlPlace to, const char* name, const QString& caption,
                         const QString& hint, TEditorImage image, std::function<void()> click);
    // One that always changes the layout.
    TZNMenuItem* AddEditItem(TControlPlace to, const char* name, const QString& caption,
                             const QString& hint, TEditorImage image, std::function<void()> edit);
    // An item of the upper bar, in front of "Speichern".
    TZNMenuItem* AddBarItem(const char* name, const QString& caption, const QString& hint,
                            TEditorImage image, std::function<void()> click);
    static TZNMenuPanel* AddItemColumn(TZNSubMenu* menu);
    // "Ausrichtung" with a button for each format of a text.
    void AddAlignmentItems(TControlPlace to, std::function<void(int format)> setFormat);
    void ShowAlignment(int format, bool enabled = true);

    // --- For its commands ---

    void SetGeaendert(bool geaendert = true);
    void AskSaveChanges(); // aborts when the user wants them saved and they aren't

    // Dialogs with the picture of the item; nothing when the user cancels.
    std::optional<TZNFont> AskFont(const TZNMenuItem& item, const TZNFont& font);
    std::optional<QString> AskText(const TZNMenuItem& item, const QString& caption,
                                   const QString& text);
    bool AskPrinterSettings(const TZNMenuItem& item, TPrinterDlgBase& dialog); // without printing

    // The mouse is back where it was at the end of the scope.
    static auto RestoreMouseAtExit() {
        return qScopeGuard([place = QCursor::pos()] { QCursor::setPos(place); });
    }

    bool Creating = true;          // what controls tell is not the user's doing
    bool ShowsOwnerCaption = true; // in the title, behind its own

    void Construct() override;
    void Destruct() override;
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
