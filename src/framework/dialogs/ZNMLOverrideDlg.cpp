/*
 * Builds a page of label and edit pairs for each entry of a table, and lets the user replace the
 * program's texts for these keys. InitForm() first reloads the language without the user's names,
 * so that InitData() can show the original texts as placeholders. The user's own names come from
 * the translator's ini file, and SaveData() writes them back there.
 */
#include "framework/dialogs/ZNMLOverrideDlg.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"

namespace {

// Each entry makes one tab. A key serves as the text to translate, as the key in the ini file and
// as part of the edit's name: "Text1" gives "fld_Text1". A new key needs no other change in this
// file.
const struct {
    const char* Caption;
    std::vector<const char*> Keys;
} PagesOfFields[] = {
    {"Teilnehmers", {"Text1", "Text2", "Text3", "Num1", "Num2", "Num3"}},
    {"Wertung", {"nc_User1", "nc_User2", "nc_User3"}},
    {"Kategorien", {"Start_fee2"}},
    {"Vereine",
     {"Club_Num1", "Club_Num2", "Club_Text1", "Club_Text2", "Club_Address1", "Club_Address2",
      "Club_Address3"}},
    {"Adressen", {"Address_Line2"}},
};

constexpr int PageMargin = 10;
constexpr int EditWidth = 220;

} // namespace

TMLOverrideForm::TMLOverrideForm(QWidget* owner) : TBaseDlgForm(owner, "MLOverrideForm") {
    setWindowTitle("Namen fuer Extrafelder");
    Pages = Named("Pages", new TZNPageControl);
    Pages->setUsesScrollButtons(false); // makes the dialog as wide as all tabs
    Items->addWidget(Pages);
    for (const auto& [caption, keys] : PagesOfFields) {
        auto* page = new QWidget;
        auto* column = new QVBoxLayout(page);
        column->setContentsMargins(PageMargin, PageMargin, PageMargin, PageMargin);
        QFormLayout* rows = AddFormRows(column);
        column->addStretch();
        for (const char* key : keys) {
            auto* label = new TZNLabel(key);
            auto* edit = Named(qPrintable(QString("fld_") + key), new TZNTextEdit);
            edit->setMinimumWidth(EditWidth);
            rows->addRow(label, edit);
            fields_.push_back({key, label, edit});
        }
        Pages->addTab(page, caption);
    }
}

// Loads the original texts, without the user's changes. Empty edits show these texts in grey.
void TMLOverrideForm::InitForm() {
    HelpContext = 10260;
    TMLTranslator* translator = TMLTranslator::Instance();
    if (!translator) return;
    translator->SetAllowOverrides(false);
    // Only the switch is put back here. The texts loaded by SetLanguage() remain the original ones
    // until the language is set again.
    const auto again = qScopeGuard([&] { translator->SetAllowOverrides(true); });
    translator->SetLanguage(AppCfg().Sprache);
}

void TMLOverrideForm::TranslateForm() {
    // The tab's present text is the key for its translation, so this must run while the tabs still
    // have their untranslated captions.
    for (int i = 0; i < Pages->count(); ++i) Pages->setTabText(i, MLText(Pages->tabText(i)));
}

void TMLOverrideForm::InitData() {
    TMLTranslatorCfg names;
    names.Open(GetMLTranslatorIniName());
    for (const TField& field : fields_) {
        field.Label->setText(field.Key);
        // The edit gets the name from the ini file, whereas the placeholder comes from the loaded
        // texts, which lack the user's names.
        field.Edit->setText(names.Translate(field.Key));
        field.Edit->setPlaceholderText(MLText(field.Key));
    }
    fields_.front().Edit->setFocus(); // otherwise the tabs would get the focus
}

void TMLOverrideForm::SaveData() {
    TMLTranslatorCfg names;
    names.Open(GetMLTranslatorIniName());
    // Empty edits are passed on too, so that a name the user has cleared doesn't simply keep its
    // old value unnoticed.
    for (const TField& field : fields_) names.SaveTranslation(field.Key, field.Edit->text());
    names.Close();
}
