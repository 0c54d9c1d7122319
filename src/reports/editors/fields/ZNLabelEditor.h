// The window "Etiketten-Layout Editor": fields, pictures and sheet of the current label layout.
#pragma once

#include "reports/editors/fields/FieldsEditorForm.h"

class TZNLabelLayout;

class TZNLabelEditorForm : public TFieldsEditorForm {
public:
    TZNLabelEditorForm(QWidget* owner, TZNLabelLayout& layout);

    TZNMenuItem* miDrucker;
    TZNMenuItem* miSelectDefaultFont;
    TZNMenuItem* miLayoutDef;

    TZNSubMenu* smLabelField;
    TZNCombobox* fld_DefListe;
    TZNMenuItem* miFont;
    TZNMenuItem* miText;
    TZNSwitch* miswXAll;

protected:
    void LoadLayout() override;
    bool SaveLayout() override;
    void ShowFieldMenu(const TZNLabelField& field) override;

private:
    void BuildFieldPopupMenu();
    void FillDefListe();
    void UpdateLabelSize();
    void UpdateFieldMenu(const TZNLabelField& field);

    void ApplyChosenFeldname();
    void miFontClick();
    void miTextClick();
    void miSelectDefaultFontClick();
    void EditLayoutSettings();
    void PrintTestPage();

    TZNLabelLayout& OrgLabelLayout;
};
