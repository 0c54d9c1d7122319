// The base class of the editors for labels and for the pictures of a report: canvas, rulers, zoom,
// and all commands for pictures.
#pragma once

#include "reports/editors/LayoutEditorForm.h"
#include "reports/editors/fields/ZNLabelFieldsEditor.h"

class TFieldsEditorForm : public TLayoutEditorForm {
public:
    TZNMenuBar* mnFelder;
    TZNMenuItem* miInsert;
    TZNMenuItem* miInsertGrafik;
    TZNMenuItem* miInsertDazeLabel;
    TZNMenuItem* miDelete;
    TZNMenuItem* miDuplicate;
    TZNMenuItem* miAdjustFields;
    TZNMenuItem* miZoomIn;
    TZNMenuItem* miZoomOut;
    TZNMenuItem* miRecall;
    TZNRuler* VertRuler;
    TZNLabelFieldsEditor* LabelFieldsEditor;

    TZNSubMenu* smGrafikLayout;
    TZNTextEdit* fld_GrafikDateiname;

protected:
    TFieldsEditorForm(QWidget* owner, const char* name, int helpContext, TReportLayouts& layouts);

    TLabelFields& Fields() const { return LabelFieldsEditor->Fields; }
    // The base class only shows a menu for pictures.
    virtual void ShowFieldMenu(const TZNLabelField& field);
    // Shows the menu slightly to the right of this pixel of the canvas.
    void PopupAt(TZNSubMenu& menu, QPoint place);
    void CheckOutsideFields();

    void AfterLoadAndSave() override { CheckOutsideFields(); }
    void UpdateMenuState() override; // also updates the canvas
    void FocusLayout() override { LabelFieldsEditor->setFocus(); }

private:
    void BuildFieldsMenu();
    void BuildAlignMenu();
    void BuildGrafikMenu();
    QPoint ScrollOffset() const;
    void Zoom(int step);
    void RecallOutsideFields();
    QString TypedGrafikDateiname() const;
    void SelectGrafikDatei();

    int Zoompointer = 0;
};
