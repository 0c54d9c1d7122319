// What the editors of labels and of a report's pictures share: the canvas between two rulers, its
// zoom, and all that can be done with pictures.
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
    virtual void ShowFieldMenu(const TZNLabelField& field); // the base knows that of pictures
    // At that pixel of the canvas, a little to the right.
    void PopupAt(TZNSubMenu& menu, QPoint place);
    void CheckOutsideFields();

    void AfterLoadAndSave() override { CheckOutsideFields(); }
    void UpdateMenuState() override; // shows the canvas anew too
    void FocusLayout() override { LabelFieldsEditor->setFocus(); }

private:
    void BuildFieldsMenu();
    void BuildAlignMenu();
    void BuildGrafikMenu();
    QPoint VisibleTopLeft() const;
    void Zoom(int step);
    void miRecallClick();
    QString TypedGrafikDateiname() const;
    void SelectGrafikDatei();

    int Zoompointer = 0;
};
