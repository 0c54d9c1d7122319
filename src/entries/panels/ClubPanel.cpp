#include "entries/panels/ClubPanel.h"

#include "data/rules/names/NamedRecords.h"
#include "data/schema/FieldNames.h"
#include "entries/panels/StoreInTransaction.h"
#include "entries/rules/ClubDetails.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"

constexpr int MinPanelWidth = 280;

TClubPanel::TClubPanel(TBaseWorkForm& form, TKarteiTable& clubDB, TKarteiTable& adressDB)
    : TDetailPanel(form, Club::ClubNr, MinPanelWidth), clubDB_(clubDB), adressDB_(adressDB) {
    btn_NeuerClub = Named("btn_NeuerClub", new TZNButton);
    btn_NeuerClub->setText("Neuer Verein");
    btn_NeuerClub->setToolTip("Einen neuen Verein anlegen");
    btn_CloseClub =
        AddCloseButtonRow(this, "btn_CloseClub", "Vereinsdetails ausblenden", btn_NeuerClub);

    QVBoxLayout* area = AddScrollArea(this);
    gb_Club = Named("gb_Club", new TZNGroupbox("Verein"));
    gb_Club->SetUserCanFold(false);
    area->addWidget(gb_Club);
    club_.Add(gb_Club, "fld_Club",
              {{Club::ClubNr, "Nr", true},
               {Club::Abk, "Abk"},
               {Club::Ort, "Vereinsname"},
               {Club::Nat, "Nat"},
               {Club::ClubOrt, "Club_Location"},
               {Club::Region, "Region"}});
    ConnectFelder(club_, true);
    for (std::size_t k = 0; k < AdressCount; ++k) {
        const QByteArray number = QByteArray::number(static_cast<int>(k) + 1);
        gb_Adressen[k] = Named("gb_ClubAdresse" + number, new TZNGroupbox("Adresse"));
        gb_Adressen[k]->SetUserCanFold(true);
        area->addWidget(gb_Adressen[k]);
        adressen_[k].Add(gb_Adressen[k], "fld_ClubAdresse" + number,
                         {{Adress::Vorname, "Vorname"},
                          {Adress::Name, "Nachname"},
                          {Adress::EMail, "EMail"},
                          {Adress::Strasse, "Strasse"},
                          {Adress::Zus, "Address_Line2"},
                          {Adress::PLZ, "PLZ"},
                          {Adress::Ort, "Ort"},
                          {Adress::Tel, "Tel"},
                          {Adress::Mobil, "Tel_Mobile"},
                          {Adress::Fax, "Fax"}});
        ConnectFelder(adressen_[k], true);
    }
    area->addStretch(1);
}

bool TClubPanel::IsClubRecord() const {
    return Record().TableName() == clubDB_.TableName();
}

// --- Showing ---

// Returns "Praesident (Adresse 1)" if users have given the address type its own name.
static QString AdressCaption(int k) {
    const QString customName = MLText("Club_Address" + QString::number(k));
    const QString defaultName = MLText("Adresse") + ' ' + QString::number(k);
    return VarEqual(customName, defaultName) ? defaultName : customName + " (" + defaultName + ')';
}

void TClubPanel::ClearEdits() {
    club_.SetMaxLengths(clubDB_);
    club_.Clear();
    for (TPanelFelder& adresse : adressen_) {
        adresse.SetMaxLengths(adressDB_);
        adresse.Clear();
    }
}

void TClubPanel::ShowAdressen(const TDataSet& club) {
    for (std::size_t k = 0; k < AdressCount; ++k) {
        const QVariant idNr = club.FieldByName(Club::AdressIdNr(static_cast<int>(k) + 1)).Value();
        if (!idNr.isNull() && adressDB_.Locate(Adress::IdNr, idNr)) adressen_[k].Show(adressDB_);
    }
}

void TClubPanel::FillEdits() {
    if (!clubDB_.Active() || !adressDB_.Active()) return;
    assignedNr_.clear();
    ClearEdits();
    const bool isClub = IsClubRecord();
    const bool hasClub =
        isClub || (!LinkField().IsNull() && clubDB_.Locate(Club::ClubNr, LinkField().Value()));
    if (isClub) {
        const auto text = [this](const char* field) {
            return Record().FieldByName(field).AsString();
        };
        SetCaption((text(Club::Abk) + ' ' + text(Club::Ort)).trimmed());
        ShowAdressen(Record());
    } else {
        SetCaption(MLText("Vereinsdetails"));
        if (hasClub) {
            club_.Show(clubDB_);
            ShowAdressen(clubDB_);
        }
    }
    gb_Club->setVisible(!isClub);
    btn_NeuerClub->setVisible(!isClub);
    club_.Edit(Club::ClubNr)->setEnabled(false);
    gb_Club->setEnabled(hasClub || IsAlwaysEnabled);
    for (std::size_t k = 0; k < AdressCount; ++k) {
        gb_Adressen[k]->setEnabled(hasClub || IsAlwaysEnabled);
        gb_Adressen[k]->SetCaption(AdressCaption(static_cast<int>(k) + 1));
        gb_Adressen[k]->SetIsOpen(!AreTextsEmpty(adressen_[k].Texts()));
    }
}

void TClubPanel::BeginNewClub(const QString& name) {
    BeginNewRecord([&] {
        ClearEdits();
        ProposeClubNr(0);
        // `name` may be written as in the list of clubs: "Altdorf, OLG".
        club_.Edit(Club::Abk)->setText(name.section(", ", 1));
        club_.Edit(Club::Ort)->setText(name.isEmpty() ? MLText("Verein") + ' ' + proposedNr_
                                                      : name.section(", ", 0, 0));
    });
    SetCaption(MLText("Neuer Verein"));
    gb_Club->setEnabled(true);
    for (TZNGroupbox* group : gb_Adressen) group->setEnabled(true);
    club_.Edit(Club::ClubNr)->setEnabled(true);
    club_.Edit(Club::Ort)->setFocus(Qt::TabFocusReason);
}

// --- Saving ---

TClubDetails TClubPanel::Details() const {
    TClubDetails details{.IsNeu = IsNewRecord(), .Club = club_.Texts()};
    const QString clubNr = details.Club.extract(Club::ClubNr).mapped().Text;
    if (!clubNr.isEmpty()) details.ClubNr = clubNr.toInt();
    for (std::size_t k = 0; k < AdressCount; ++k) details.Adressen[k] = adressen_[k].Texts();
    return details;
}

void TClubPanel::ProposeClubNr(int wanted) {
    TTableCursor clubs(clubDB_);
    proposedNr_ = QString::number(UnusedClubNr(clubs, wanted));
    club_.Edit(Club::ClubNr)->setText(proposedNr_);
}

void TClubPanel::CheckClubAndLinkIfNew() {
    if ((!IsGeaendert() && !IsNewRecord()) || IsClubRecord()) return;
    // If the user has chosen a club in the grid while the panel showed a new club or none, shows
    // the chosen one.
    const bool showsStoredClub = !IsNewRecord() && !Details().ClubNr.isNull();
    if (!showsStoredClub && !LinkField().IsNull() && LinkField().Value() != assignedNr_)
        return Show(Record());
    // If the user has kept the proposed number, proposes one again: another PC may have used it.
    const bool isProposed = IsNewRecord() && club_.Edit(Club::ClubNr)->text() == proposedNr_;
    if (isProposed) ProposeClubNr(proposedNr_.toInt());
    const TClubDetails details = Details();
    TZNGridView& view = *Form.WorkGrid->ActiveView();
    if (!IsNewRecord() && details.ClubNr.isNull()) {
        Form.SetSpalteFehler(view.Column(Club::ClubNr), "Verein unbekannt");
        Form.CheckFehler();
    }
    TPanelCheck check(Form, view, club_);
    CheckClub(check, clubDB_, details);
    if (IsNewRecord()) LinkField().SetValue(assignedNr_ = details.ClubNr);
}

void TClubPanel::Write(TTableCursor& clubDB, TTableCursor& adressDB) {
    if (IsClubRecord()) {
        SaveAndLinkAdressen(Record(), adressDB, Details().Adressen);
    } else {
        SaveClub(clubDB, adressDB, Details());
    }
}

// Ignores a failure, since everything is stored already.
void TClubPanel::RefreshAfterSave() {
    ResetChanges();
    for (TKarteiTable* table : {&adressDB_, &clubDB_}) {
        TryChanges(*table, [&] { table->Refresh(); });
    }
}

void TClubPanel::Save() {
    if (!IsGeaendert() && !IsNewRecord()) return;
    TTableCursor clubDB(clubDB_), adressDB(adressDB_);
    StoreInTransactionOrAbort(&Form, {&clubDB, &adressDB}, [&] { Write(clubDB, adressDB); });
    RefreshAfterSave();
}

void TClubPanel::SaveInOpenTransaction(TTableCursor& clubDB, TTableCursor& adressDB,
                                       const std::function<void()>& storeAndCommit) {
    if (!IsGeaendert() && !IsNewRecord()) return storeAndCommit();
    const auto links = IsClubRecord() ? AdressLinks(Record()) : std::vector<TField*>();
    const QVariantList before = ValuesOf(links);
    try {
        Write(clubDB, adressDB);
        storeAndCommit();
    } catch (...) {
        for (qsizetype i = 0; i < before.size(); ++i) links[i]->SetValue(before[i]);
        throw;
    }
    RefreshAfterSave();
}
