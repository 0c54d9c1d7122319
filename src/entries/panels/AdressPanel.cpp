#include "entries/panels/AdressPanel.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/ClubDetails.h"
#include "framework/basics/DatasetTexts.h"

constexpr int LeastWidth = 260;

TAdressPanel::TAdressPanel(TBaseWorkForm& form, TKarteiTable& adressDB)
    : TDetailPanel(form, TeilnSt::AdressIdNr, LeastWidth), adressDB_(adressDB) {
    btn_CloseAdresse = AddCloseRow(this, "btn_CloseAdresse", "Adresse ausblenden");
    auto* group = Named("gb_Adresse", new TZNGroupbox("Adresse"));
    group->SetShowOpenButton(false);
    QVBoxLayout* area = AddScrollArea(this);
    area->addWidget(group);
    area->addStretch(1);
    felder_.Add(group, "fld_Adresse",
                {{Adress::Strasse, "Strasse"},
                 {Adress::Zus, "Address_Line2"},
                 {Adress::PLZ, "PLZ"},
                 {Adress::Ort, "Ort"},
                 {Adress::EMail, "EMail"},
                 {Adress::Tel, "Tel"},
                 {Adress::Mobil, "Tel_Mobile"},
                 {Adress::Fax, "Fax"}});
    Watch(felder_, false);
}

void TAdressPanel::Fill() {
    if (!adressDB_.Active()) return;
    felder_.SetLimits(adressDB_);
    felder_.Clear();
    SetCaption(Record().IsEmpty() ? QString()
                                  : GetNameStr(Record(), Form.fld_NameLayout->NameLayout()));
    if (!Link().IsNull() && adressDB_.Locate(Adress::IdNr, Link().Value())) felder_.Show(adressDB_);
    if (!replaced_ || Record().State() != dsEdit || !Link().IsNull()) return;
    for (const auto& [field, text] : replaced_->Texts) felder_.Edit(field)->setText(text.Text);
}

void TAdressPanel::ReplaceBy(
    const std::function<QString(const QString& field, const TFeldText& shown)>& textOf) {
    if (!replaced_) replaced_ = {IsShared && IsShared() ? QVariant() : Link().Value(), {}};
    for (const auto& [field, shown] : felder_.Texts()) {
        replaced_->Texts[field] = {textOf(field, shown), {}};
    }
    Link().Clear();
    Show(Record());
}

void TAdressPanel::Replace(const TDataSet* source) {
    ReplaceBy([source](const QString& field, const TFeldText&) {
        return source ? source->FieldByName(field).AsString() : QString();
    });
}

void TAdressPanel::LeaveFormer(const std::map<QString, QString>& own) {
    if (replaced_ || (Link().IsNull() && own.empty())) return;
    ReplaceBy([&](const QString& field, const TFeldText& shown) {
        if (shown.IsGeaendert()) return shown.Text;
        const auto his = own.find(field);
        return his == own.end() ? QString() : his->second;
    });
}

void TAdressPanel::Write(TOwnTable& adressDB) {
    if (isHidden() && !replaced_) return RenameAdresse(adressDB, Record());
    if (replaced_ && !replaced_->ObsoleteIdNr.isNull() &&
        adressDB.Locate(Adress::IdNr, replaced_->ObsoleteIdNr)) {
        adressDB.Delete();
    }
    TFeldTexte texts = isHidden() ? replaced_->Texts : felder_.Texts();
    if (IsLeer(texts)) {
        if (Link().IsNull() || !::IsGeaendert(texts)) return;
        if (IsShared && IsShared()) return Link().Clear();
    } else {
        for (const char* field : {Adress::Vorname, Adress::Name}) {
            texts[field] = {Record().FieldByName(field).AsString(), {}};
        }
    }
    const QVariant idNr = SaveAdresse(adressDB, Link().Value(), texts);
    if (idNr != Link().Value()) Link().SetValue(idNr);
}

void TAdressPanel::SaveWith(TOwnTable& adressDB, const std::function<void()>& store) {
    const QVariant link = Link().Value();
    try {
        Write(adressDB);
        store();
        replaced_.reset();
    } catch (...) {
        if (link != Link().Value()) Link().SetValue(link);
        throw;
    }
    TryChanges(adressDB_, [this] { adressDB_.Refresh(); }); // all is stored in any case
    Saved();
}
