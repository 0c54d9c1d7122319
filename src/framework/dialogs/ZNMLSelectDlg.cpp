/*
 * Lists the translator's languages and converts between list rows and language numbers. The choice
 * is only returned by AskSprache(); nothing here switches the language.
 */
#include "framework/dialogs/ZNMLSelectDlg.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/forms/AllgemeinForms.h"

namespace {
constexpr int FirstLanguage = TMLTranslator::Native + 1; // the language in the first row
}

TMLSelectForm::TMLSelectForm(QWidget* owner) : TBaseDlgForm(owner, "MLSelectForm") {
    setWindowTitle("Waehlen Sie Ihre Sprache");
    resize(300, 240);
    fld_Sprache = Named("fld_Sprache", new TZNListbox);
    Connect(fld_Sprache, &QListWidget::itemDoubleClicked, this, [this] { btn_OKClick(); });
    Items->addWidget(fld_Sprache);
}

void TMLSelectForm::InitForm() {
    HelpContext = 10270;
    AllowResize = true;
}

void TMLSelectForm::InitData() {
    const TMLTranslator* translator = TMLTranslator::Instance();
    if (!translator) return;
    // Leaves out the first language, so row 0 stands for FirstLanguage.
    fld_Sprache->addItems(translator->LanguageList().mid(1));
    // If the current language is Native, the difference is -1, and the first row is selected
    // instead.
    fld_Sprache->setCurrentRow(std::max(0, translator->Language() - FirstLanguage));
}

int TMLSelectForm::Sprache() const {
    // Without a selected row, currentRow() is -1 and the result is TMLTranslator::Native.
    return fld_Sprache->currentRow() + FirstLanguage;
}

int AskSprache(const TZNGraphicButton* button) {
    const TFormPtr dialog(CreateForm<TMLSelectForm>(button ? button->window() : MainForm()));
    CopyFormIcon(button, dialog.get());
    // The form is tested again after ShowModal(), so its list is read only if it still exists.
    return dialog->ShowModal() == mrOk && dialog ? dialog->Sprache() : 0;
}
