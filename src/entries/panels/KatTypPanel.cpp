/*
 * Shows the class type that the current class links to, and changes it or creates a new one.
 * FillEdits fetches the name by way of the class's link field, and an empty number field later
 * tells Save and SaveInOpenTransaction that the type is new. Both store through Write, and the
 * type goes first, because the class can only link to the number that Write returns.
 */
#include "entries/panels/KatTypPanel.h"

#include "data/schema/FieldNames.h"
#include "entries/panels/StoreInTransaction.h"
#include "entries/rules/ClubDetails.h"
#include "framework/basics/ZNML.h"

constexpr int MinPanelWidth = 240;

TKatTypPanel::TKatTypPanel(TBaseWorkForm& form, TKarteiTable& katTypDB)
    : TDetailPanel(form, Kat::KatTyp1, MinPanelWidth), katTypDB_(katTypDB) {
    auto* group = Named("gb_KatTyp", new TZNGroupbox("Cat_type"));
    group->SetUserCanFold(false);
    felder_.Add(group, "fld_KatTyp", {{KatTyp::IdNr, "Nr", true}, {KatTyp::Name, "Bezeichnung"}});
    ConnectFelder(felder_, true);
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

void TKatTypPanel::FillEdits() {
    if (!katTypDB_.Active()) return;
    SetCaption(Record().FieldByName(Kat::KatLang).AsString());
    felder_.SetMaxLengths(katTypDB_);
    // Null if the class has no type, but also if its number isn't in the table. Both cases show
    // empty fields.
    const QVariant name = LinkField().IsNull()
                              ? QVariant()
                              : katTypDB_.Lookup(KatTyp::IdNr, LinkField().Value(), KatTyp::Name);
    fld_Nr->setText(name.isNull() ? QString() : LinkField().AsString());
    fld_Name->setText(name.toString());
    fld_Name->setPlaceholderText({});
    fld_Name->setEnabled(!name.isNull() || IsAlwaysEnabled);
    btn_NeuerKatTyp->setEnabled(true);
}

void TKatTypPanel::btn_NeuerKatTypClick() {
    // Comes first, so that an abort leaves the panel and the grid's column as they were.
    Form.EditRecordOrAbort(Record());
    TZNGridView& view = *Form.WorkGrid->ActiveView();
    TZNGridColumn& column = view.Column(Kat::KatTyp1);
    column.SetVisible(true);
    view.FocusColumn(&column);
    BeginNewRecord([this] { felder_.Clear(); });
    fld_Name->setPlaceholderText(MLText("Geben Sie eine Bezeichnung ein!"));
    fld_Name->setEnabled(true);
    btn_NeuerKatTyp->setEnabled(false);
    fld_Name->setFocus(Qt::TabFocusReason);
}

void TKatTypPanel::Check() {
    if (!IsGeaendert() && !IsNewRecord()) return;
    // The number field is empty, yet the class has a link, for example because a type was chosen
    // in the grid meanwhile. The record is shown again and the typed name isn't checked.
    if (fld_Nr->IsNull() && !LinkField().IsNull()) return Show(Record());
    Form.CheckEingabe(fld_Name);
    Form.CheckFehler();
}

// If the class has no type, typing a name creates a new type.
QVariant TKatTypPanel::Write(TTableCursor& katTypDB) {
    const QVariant idNr = fld_Nr->IsNull() ? QVariant() : QVariant(fld_Nr->text().toInt());
    return SaveKatTyp(katTypDB, idNr, fld_Name->text().trimmed());
}

void TKatTypPanel::Save() {
    if (!IsGeaendert()) return;
    TTableCursor katTypDB(katTypDB_);
    // Has to be read before the link is set below, since that fills the number field.
    const bool isNeu = fld_Nr->IsNull();
    QVariant idNr;
    // The change may run more than once if a table is locked. Each run sets idNr again, so the
    // number of the last one counts.
    StoreInTransactionOrAbort(&Form, {&katTypDB}, [&] { idNr = Write(katTypDB); });
    ResetChanges();
    katTypDB_.Refresh();
    if (isNeu) LinkField().SetValue(idNr); // this also updates the panel
}

void TKatTypPanel::SaveInOpenTransaction(TTableCursor& katTypDB,
                                         const std::function<void()>& storeAndCommit) {
    // The class itself may have changed, so it is stored even if the type is not.
    if (!IsGeaendert()) return storeAndCommit();
    const QVariant link = LinkField().Value();
    try {
        const QVariant idNr = Write(katTypDB);
        // Must precede storeAndCommit, which writes the class together with this link.
        if (fld_Nr->IsNull()) LinkField().SetValue(idNr);
        storeAndCommit();
    } catch (...) {
        // Otherwise the class would keep the number of a type that was not stored.
        LinkField().SetValue(link);
        throw;
    }
    ResetChanges();
    // Ignores a failure, since everything is stored already.
    TryChanges(katTypDB_, [this] { katTypDB_.Refresh(); });
}
