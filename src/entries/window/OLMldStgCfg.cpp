#include "entries/window/OLMldStgCfg.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/ZNPanels.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"

namespace {

constexpr int NameWidth = 280;
constexpr int PreisWidth = 100;
constexpr int NameLength = 60;
constexpr int PreisLength = 9;

TZNCurrencyEdit* CreatePreisEdit(const QByteArray& name) {
    auto* preis = Named(name.constData(), new TZNCurrencyEdit);
    preis->MaxLength = PreisLength;
    preis->setFixedWidth(PreisWidth);
    return preis;
}

} // namespace

TOLMldStgCfgForm::TOLMldStgCfgForm(QWidget* owner) : TBaseDlgForm(owner, "OLMldStgCfgForm") {
    setWindowTitle("Einstellungen zur Startgeldabrechnung");
    auto* group = Named("gb_Sondergebuehren", new TZNGroupbox("Sondergebuehren"));
    group->SetUserCanFold(false);
    Items->addWidget(group);
    auto* rows = new QGridLayout;
    rows->setHorizontalSpacing(8);
    rows->setVerticalSpacing(4);
    group->Items->addLayout(rows);
    rows->addWidget(new TZNLabel("Bezeichnung"), 0, 1);
    rows->addWidget(new TZNLabel("Betrag_Price"), 0, 2);

    auto* mietChip = Named("fld_MietChipName", new TZNTextEdit);
    mietChip->setEnabled(false);
    fld_MietChipPreis = CreatePreisEdit("fld_MietChipPreis");
    rows->addWidget(mietChip, 1, 1);
    rows->addWidget(fld_MietChipPreis, 1, 2);
    for (int k = 0; k < 5; ++k) {
        const QByteArray number = QByteArray::number(k + 1);
        auto* name = Named(("fld_SGName" + number).constData(), new TZNTextEdit);
        name->MaxLength = NameLength;
        name->setMinimumWidth(NameWidth);
        auto* preis = CreatePreisEdit("fld_SGPreis" + number);
        rows->addWidget(new TZNLabel(QString(number)), k + 2, 0);
        rows->addWidget(name, k + 2, 1);
        rows->addWidget(preis, k + 2, 2);
        fld_SGName[static_cast<std::size_t>(k)] = name;
        fld_SGPreis[static_cast<std::size_t>(k)] = preis;
    }
}

void TOLMldStgCfgForm::InitForm() {
    HelpContext = 2060;
}

void TOLMldStgCfgForm::InitData() {
    TQVWKDaten& wk = *AktWK();
    wk.ReadWKCfg();
    shown_ = wk.Settings();
    FindPart<TZNTextEdit>(this, "fld_MietChipName")->setText(MLText("Leihgebuehr fuer Chips"));
    fld_MietChipPreis->SetValue(wk.MietChipPreis);
    for (std::size_t k = 0; k < 5; ++k) {
        fld_SGName[k]->setText(wk.SondergeldName[k]);
        fld_SGPreis[k]->SetValue(wk.SondergeldPreis[k]);
    }
}

void TOLMldStgCfgForm::ValidateData() {
    if (AktWK()->IsRemote() &&
        ZNMsgDlg(this, mdtFrage, "Einstellungen auf dem Server",
                 "Sie sind dabei, Einstellungen zu aendern, die auf einem Netzwerk-Server "
                 "liegen.\\\\nWeiter?") != mrYes) {
        Abort();
    }
    CheckEingabe(fld_MietChipPreis);
    for (TZNTextEdit* name : fld_SGName) CheckEingabe(name);
    for (TZNCurrencyEdit* preis : fld_SGPreis) CheckEingabe(preis);
}

// Reads the settings again, since others may have changed them while the dialog was open.
void TOLMldStgCfgForm::SaveData() {
    TQVWKDaten& wk = *AktWK();
    wk.ReadWKCfg();
    wk.MietChipPreis = fld_MietChipPreis->Value().toDouble();
    for (std::size_t k = 0; k < 5; ++k) {
        wk.SondergeldName[k] = fld_SGName[k]->text();
        wk.SondergeldPreis[k] = fld_SGPreis[k]->Value().toDouble();
    }
    wk.MergeChangesOfOtherPCs(shown_);
    wk.WriteWKCfg(HelpContext);
}
