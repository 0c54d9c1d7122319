#include "entries/panels/KatTypPanel.h"

#include "data/schema/FieldNames.h"
#include "entries/panels/StoreDetails.h"
#include "entries/rules/ClubDetails.h"
#include "framework/basics/ZNML.h"

constexpr int LeastWidth = 240;

TKatTypPanel::TKatTypPanel(TBaseWorkForm& form, TKarteiTable& katTypDB)
    : TDetailPanel(form, Kat::KatTyp1, LeastWidth), katTypDB_(katTypDB) {
    auto* group = Named("gb_KatTyp", new TZNGroupbox("Cat_type"));
    group->SetShowOpenButton(false);
    felder_.Add(group, "fld_KatTyp", {{KatTyp::IdNr, "Nr", true}, {KatTyp::Name, "Bezeichnung"}});
    Watch(felder_, true);
    fld_Nr = felder_.Edit(KatTyp::IdNr);
    fld_Nr->setReadOnly(true);
    fld_Name = felder_.Edit(KatTyp::Name);
    btn_NeuerKatTyp = Named("btn_NeuerKatTyp", new TZNButton);
    btn_NeuerKatTyp->setText("Neuer Kategorientyp");
    btn_NeuerKatTyp->setToolTip("Einen neuen Kategorientyp anlegen");
    btn_NeuerKatTyp->OnClick = [this] { btn_NeuerKatTypClick(); };
    Items->addWidget(group);
    Items->addWidget(btn_NeuerKatTyp, 0, Qt::AlignLeft);
    Items->addStretch(1);
}

void TKatTypPanel::Fill() {
    if (!katTypDB_.Active()) return;
    SetCaption(Record().FieldByName(Kat::KatLang).AsString());
    felder_.SetLimits(katTypDB_);
    const QVariant name =
        Link().IsNull() ? QVariant() : katTypDB_.Lookup(KatTyp::IdNr, Link().Value(), KatTyp::Name);
    fld_Nr->setText(name.isNull() ? QString() : Link().AsString());
    fld_Name->setText(name.toString());
    fld_Name->setPlaceholderText({});
    fld_Name->setEnabled(!name.isNull() || IsAlwaysEnabled);
    btn_NeuerKatTyp->setEnabled(true);
}

void TKatTypPanel::btn_NeuerKatTypClick() {
    Form.EditRecord(Record());
    TZNGridView& view = *Form.WorkGrid->ActiveView();
    TZNGridColumn& column = view.Column(Kat::KatTyp1);
    column.SetVisible(true);
    view.FocusColumn(&column);
    BeginNeu([this] { felder_.Clear(); });
    fld_Name->setPlaceholderText(MLText("Geben Sie eine Bezeichnung ein!"));
    fld_Name->setEnabled(true);
    btn_NeuerKatTyp->setEnabled(false);
    fld_Name->setFocus(Qt::TabFocusReason);
}

void TKatTypPanel::Check() {
    if (!IsGeaendert() && !IsNeu()) return;
    if (fld_Nr->IsNull() && !Link().IsNull()) return Show(Record());
    Form.CheckEingabe(fld_Name);
    Form.CheckFehler();
}

// A name for a class that has no type makes a new one too.
QVariant TKatTypPanel::Write(TOwnTable& katTypDB) {
    const QVariant idNr = fld_Nr->IsNull() ? QVariant() : QVariant(fld_Nr->text().toInt());
    return SaveKatTypName(katTypDB, idNr, fld_Name->text().trimmed());
}

void TKatTypPanel::Save() {
    if (!IsGeaendert()) return;
    TOwnTable katTypDB(katTypDB_);
    const bool isNeu = fld_Nr->IsNull();
    QVariant idNr;
    StoreDetails(&Form, {&katTypDB}, [&] { idNr = Write(katTypDB); });
    Saved();
    katTypDB_.Refresh();
    if (isNeu) Link().SetValue(idNr); // the panel follows
}

void TKatTypPanel::SaveWith(TOwnTable& katTypDB, const std::function<void()>& store) {
    if (!IsGeaendert()) return store();
    const QVariant link = Link().Value();
    try {
        const QVariant idNr = Write(katTypDB);
        if (fld_Nr->IsNull()) Link().SetValue(idNr);
        store();
    } catch (...) {
        Link().SetValue(link);
        throw;
    }
    Saved();
    TryChanges(katTypDB_, [this] { katTypDB_.Refresh(); }); // all is stored in any case
}
