#include "entries/panels/AdressPanel.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/ClubDetails.h"
#include "framework/basics/DatasetTexts.h"

constexpr int MinPanelWidth = 260;

TAdressPanel::TAdressPanel(TBaseWorkForm& form, TKarteiTable& adressDB)
    : TDetailPanel(form, TeilnSt::AdressIdNr, MinPanelWidth), adressDB_(adressDB) {
    btn_CloseAdresse = AddCloseButtonRow(this, "btn_CloseAdresse", "Adresse ausblenden");
    auto* group = Named("gb_Adresse", new TZNGroupbox("Adresse"));
    group->SetUserCanFold(false);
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
    ConnectFelder(felder_, false);
}

void TAdressPanel::FillEdits() {
    if (!adressDB_.Active()) return;
    felder_.SetMaxLengths(adressDB_);
    felder_.Clear();
    SetCaption(Record().IsEmpty() ? QString()
                                  : GetNameStr(Record(), Form.fld_NameLayout->NameLayout()));
    if (!LinkField().IsNull() && adressDB_.Locate(Adress::IdNr, LinkField().Value()))
        felder_.Show(adressDB_);
    if (!replaced_ || Record().State() != dsEdit || !LinkField().IsNull()) return;
    for (const auto& [field, text] : replaced_->Texts) felder_.Edit(field)->setText(text.Text);
}

void TAdressPanel::ReplaceTextsAndUnlink(
    const std::function<QString(const QString& field, const TFeldText& shown)>& textOf) {
    if (!replaced_) replaced_ = {IsShared && IsShared() ? QVariant() : LinkField().Value(), {}};
    for (const auto& [field, shown] : felder_.Texts()) {
        replaced_->Texts[field] = {textOf(field, shown), {}};
    }
    LinkField().Clear();
    Show(Record());
}

void TAdressPanel::ReplaceAdresse(const TDataSet* source) {
    ReplaceTextsAndUnlink([source](const QString& field, const TFeldText&) {
        return source ? source->FieldByName(field).AsString() : QString();
    });
}

void TAdressPanel::ReplaceForNewRunner(const std::map<QString, QString>& newRunnersAddress) {
    if (replaced_ || (LinkField().IsNull() && newRunnersAddress.empty())) return;
    ReplaceTextsAndUnlink([&](const QString& field, const TFeldText& shown) {
        if (shown.IsGeaendert()) return shown.Text;
        const auto found = newRunnersAddress.find(field);
        return found == newRunnersAddress.end() ? QString() : found->second;
    });
}

void TAdressPanel::Write(TTableCursor& adressDB) {
    if (isHidden() && !replaced_) return RenameAdresse(adressDB, Record());
    if (replaced_ && !replaced_->ObsoleteIdNr.isNull() &&
        adressDB.Locate(Adress::IdNr, replaced_->ObsoleteIdNr)) {
        adressDB.Delete();
    }
    TFeldTexte texts = isHidden() ? replaced_->Texts : felder_.Texts();
    if (AreTextsEmpty(texts)) {
        if (LinkField().IsNull() || !::AreTextsChanged(texts)) return;
        if (IsShared && IsShared()) return LinkField().Clear();
    } else {
        for (const char* field : {Adress::Vorname, Adress::Name}) {
            texts[field] = {Record().FieldByName(field).AsString(), {}};
        }
    }
    const QVariant idNr = SaveAdresse(adressDB, LinkField().Value(), texts);
    if (idNr != LinkField().Value()) LinkField().SetValue(idNr);
}

void TAdressPanel::SaveInOpenTransaction(TTableCursor& adressDB,
                                         const std::function<void()>& storeAndCommit) {
    const QVariant link = LinkField().Value();
    try {
        Write(adressDB);
        storeAndCommit();
        replaced_.reset();
    } catch (...) {
        if (link != LinkField().Value()) LinkField().SetValue(link);
        throw;
    }
    // Ignores a failure, since everything is stored already.
    TryChanges(adressDB_, [this] { adressDB_.Refresh(); });
    ResetChanges();
}
