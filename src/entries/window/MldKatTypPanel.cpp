// The class type of the focused class.
#include "entries/rules/ClubDetails.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/ZNSimpleControls.h"

constexpr int LeastWidth = 240;

void TQVMldTeilnehmerForm::BuildKatTypPanel() {
    spKatTyp->SetShowSlideButton(false);
    spKatTyp->SetOpenedLimits(LeastWidth, QWIDGETSIZE_MAX);
    auto* group = Named("gb_KatTyp", new TZNGroupbox("Cat_type"));
    group->SetShowOpenButton(false);
    QFormLayout* fields = AddFieldRows(group);
    fld_KatTypNr = Named("fld_KatTypNr", new TZNIntegerEdit);
    fld_KatTypNr->setReadOnly(true);
    fld_KatTypName = Named("fld_KatTypName", new TZNTextEdit);
    fields->addRow(new TZNLabel("Nr"), fld_KatTypNr);
    fields->addRow(new TZNLabel("Bezeichnung"), fld_KatTypName);
    fld_KatTypName->OnChange = [this] { KatTypTyped(); };
    fld_KatTypName->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        const bool isEnter = e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter;
        if (!isEnter || !Geaendert()) return;
        handled = true;
        if (e->isAutoRepeat()) return;
        miPostClick();
        FocusWorkGrid();
    };
    btn_NeuerKatTyp = Named("btn_NeuerKatTyp", new TZNButton);
    btn_NeuerKatTyp->setText("Neuer Kategorientyp");
    btn_NeuerKatTyp->setToolTip("Einen neuen Kategorientyp anlegen");
    btn_NeuerKatTyp->OnClick = [this] { btn_NeuerKatTypClick(); };
    spKatTyp->Items->addWidget(group);
    spKatTyp->Items->addWidget(btn_NeuerKatTyp, 0, Qt::AlignLeft);
    spKatTyp->Items->addStretch(1);
}

void TQVMldTeilnehmerForm::ShowKatTyp() {
    if (View() != vwKat || !KlKatDB.Active() || !KatTypListeDB.Active()) return;
    FKatTypGeaendert = FKatTypNeu = false;
    const QScopedValueRollback updating(FKatTypUpdating, true);
    spKatTyp->SetCaption(KlKatDB.FieldByName("KatLang").AsString());
    fld_KatTypName->MaxLength = KatTypListeDB.FieldByName("Name").Size();
    fld_KatTypName->setPlaceholderText({});
    const QVariant idNr = KlKatDB.FieldByName("KatTyp1").Value();
    const QVariant name = idNr.isNull() ? QVariant() : KatTypListeDB.Lookup("IdNr", idNr, "Name");
    fld_KatTypNr->SetValue(name.isNull() ? QVariant() : idNr);
    fld_KatTypName->setText(name.toString());
    fld_KatTypName->setEnabled(!name.isNull());
    btn_NeuerKatTyp->setEnabled(true);
}

void TQVMldTeilnehmerForm::KatTypTyped() {
    if (FKatTypUpdating) return;
    try {
        KlKatDB.Edit();
        TField& name = KlKatDB.FieldByName("KatLang");
        if (!KlKatDB.Modified()) name.SetValue(name.Value()); // it counts as changed
    } catch (...) {
        ShowKatTyp(); // nobody types in vain
        throw;
    }
    FKatTypGeaendert = true;
}

void TQVMldTeilnehmerForm::btn_NeuerKatTypClick() {
    KlKatDB.Edit();
    TZNGridColumn& column = tvKatDB->Column("KatTyp1");
    column.SetVisible(true);
    tvKatDB->FocusColumn(&column);
    FKatTypNeu = true; // from now on the panel doesn't follow the class
    KlKatDB.FieldByName("KatTyp1").Clear();
    {
        const QScopedValueRollback updating(FKatTypUpdating, true);
        fld_KatTypNr->SetValue({});
        fld_KatTypName->setText({});
    }
    fld_KatTypName->setPlaceholderText(MLText("Geben Sie eine Bezeichnung ein!"));
    fld_KatTypName->setEnabled(true);
    btn_NeuerKatTyp->setEnabled(false);
    EnableControls();
    fld_KatTypName->setFocus(Qt::TabFocusReason);
}

void TQVMldTeilnehmerForm::CheckKatTyp() {
    if (!FKatTypGeaendert) return;
    CheckEingabe(fld_KatTypName);
    CheckFehler();
}

void TQVMldTeilnehmerForm::SaveKatTyp() {
    if (!FKatTypGeaendert) return;
    TOwnTable katTypDB(KatTypListeDB);
    StoreDetails({&katTypDB}, [&] {
        const QVariant idNr = FKatTypNeu ? QVariant() : fld_KatTypNr->Value();
        fld_KatTypNr->SetValue(SaveKatTypName(katTypDB, idNr, fld_KatTypName->text().trimmed()));
    });
    FKatTypGeaendert = FKatTypNeu = false;
    KatTypListeDB.Refresh();
}

int TQVMldTeilnehmerForm::KatTypNr() const {
    return VarToInt(fld_KatTypNr->Value());
}
