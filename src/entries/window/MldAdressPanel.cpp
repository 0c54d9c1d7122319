// The address of the focused runner.
#include "data/rules/StaffelTables.h"
#include "data/rules/TableChanges.h"
#include "entries/rules/ClubDetails.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/DatasetTexts.h"

constexpr int LeastWidth = 260;

void TQVMldTeilnehmerForm::BuildAdressPanel() {
    spAdresse->SetShowSlideButton(false);
    spAdresse->SetOpenedLimits(LeastWidth, QWIDGETSIZE_MAX);
    btn_CloseAdresse = AddCloseRow(spAdresse, "btn_CloseAdresse", "Adresse ausblenden");
    btn_CloseAdresse->OnClick = [this] { btn_CloseAdresseClick(); };
    auto* group = Named("gb_Adresse", new TZNGroupbox("Adresse"));
    group->SetShowOpenButton(false);
    QVBoxLayout* area = AddScrollArea(spAdresse);
    area->addWidget(group);
    area->addStretch(1);
    AdressFelder.Add(group, "fld_Adresse",
                     {{"Strasse", "Strasse"},
                      {"Zus", "Address_Line2"},
                      {"PLZ", "PLZ"},
                      {"Ort", "Ort"},
                      {"EMail", "EMail"},
                      {"Tel", "Tel"},
                      {"Mobil", "Tel_Mobile"},
                      {"Fax", "Fax"}});
    AdressFelder.OnTyped = [this] { AdresseTyped(); };
    AdressFelder.OnEnter = [this] {
        if (Geaendert()) miPostClick();
    };
}

void TQVMldTeilnehmerForm::ShowAdresse() {
    if (spAdresse->isHidden() || !TeilnStDB.Active() || !AdressDB.Active()) return;
    if (IsTeilnStEdited()) return;
    const QScopedValueRollback updating(FAdressUpdating, true);
    AdressFelder.SetLimits(AdressDB);
    AdressFelder.Clear();
    spAdresse->SetCaption(
        TeilnStDB.IsEmpty() ? QString() : GetNameStr(TeilnStDB, fld_NameLayout->NameLayout()));
    const QVariant idNr = TeilnStDB.FieldByName("AdressIdNr").Value();
    if (!idNr.isNull() && AdressDB.Locate("IdNr", idNr)) AdressFelder.Show(AdressDB);
}

// The runner counts as changed, so that he is saved with his address.
void TQVMldTeilnehmerForm::AdresseTyped() {
    if (FAdressUpdating) return;
    try {
        TeilnStDB.Edit();
        TField& name = TeilnStDB.FieldByName("Name");
        if (!TeilnStDB.Modified()) name.SetValue(name.Value());
    } catch (...) {
        ShowAdresse(); // nobody types in vain
        throw;
    }
}

void TQVMldTeilnehmerForm::SaveAdresse() {
    if (spAdresse->isHidden()) return;
    TField& link = TeilnStDB.FieldByName("AdressIdNr");
    TFeldTexte texts = AdressFelder.Texts();
    if (IsLeer(texts)) {
        if (link.IsNull() || !IsGeaendert(texts)) return;
        if (HasOtherAdressat(TeilnStDB)) return link.Clear();
    } else {
        for (const char* field : {"Vorname", "Name"}) {
            texts[field] = {TeilnStDB.FieldByName(field).AsString(), {}};
        }
    }
    TOwnTable adressDB(AdressDB);
    StoreDetails({&adressDB}, [&] {
        const QVariant idNr = ::SaveAdresse(adressDB, link.Value(), texts);
        if (idNr != link.Value()) link.SetValue(idNr);
    });
    AdressDB.Refresh();
}

// --- Opening and closing ---

void TQVMldTeilnehmerForm::miAdresseClick() {
    if (!miAdresse->isChecked()) return btn_CloseAdresseClick();
    TZNGridColumn& column = tvTeilnSt->Column("AdressIdNr");
    if (column.Visible()) tvTeilnSt->FocusColumn(&column);
    spAdresse->show();
    ShowAdresse();
    EnableControls();
}

void TQVMldTeilnehmerForm::btn_CloseAdresseClick() {
    const bool canClose = CheckGeaendert();
    miAdresse->setChecked(!canClose);
    if (!canClose) return;
    CloseAdressPanel();
    EnableControls();
}

void TQVMldTeilnehmerForm::CloseAdressPanel() {
    spAdresse->hide();
    miAdresse->setChecked(false);
}
