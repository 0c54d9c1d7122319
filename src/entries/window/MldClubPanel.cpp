// The details of a club with its three addresses: of the focused team's, or in the view of clubs
// the addresses of the focused one. ClubDetails.h has the rules.
#include "base/Abort.h"
#include "data/rules/ClubSearch.h"
#include "entries/rules/ClubDetails.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBErrors.h"

constexpr int LeastWidth = 280;

// --- Controls ---

void TQVMldTeilnehmerForm::BuildClubPanel() {
    spClubDetails->SetShowSlideButton(false);
    spClubDetails->SetOpenedLimits(LeastWidth, QWIDGETSIZE_MAX);
    btn_NeuerClub = Named("btn_NeuerClub", new TZNButton);
    btn_NeuerClub->setText("Neuer Verein");
    btn_NeuerClub->setToolTip("Einen neuen Verein anlegen");
    btn_NeuerClub->OnClick = [this] { miNeuerClubClick(); };
    btn_CloseClub =
        AddCloseRow(spClubDetails, "btn_CloseClub", "Vereinsdetails ausblenden", btn_NeuerClub);
    btn_CloseClub->OnClick = [this] { btn_CloseClubClick(); };

    QVBoxLayout* area = AddScrollArea(spClubDetails);
    const auto addGroup = [&](const char* name, const QString& caption, TPanelFelder& felder) {
        auto* group = Named(name, new TZNGroupbox(caption));
        area->addWidget(group);
        felder.OnTyped = [this] { ClubTyped(); };
        felder.OnEnter = [this] {
            if (!Geaendert()) return;
            miPostClick();
            FocusWorkGrid();
        };
        return group;
    };
    gb_Club = addGroup("gb_Club", "Verein", ClubFelder);
    gb_Club->SetShowOpenButton(false);
    ClubFelder.Add(gb_Club, "fld_Club",
                   {{"ClubNr", "Nr", true},
                    {"Abk", "Abk"},
                    {"Ort", "Ort"},
                    {"Nat", "Nat"},
                    {"ClubOrt", "Club_Location"},
                    {"Region", "Region"}});
    for (std::size_t k = 0; k < 3; ++k) {
        const QByteArray number = QByteArray::number(static_cast<int>(k) + 1);
        gb_ClubAdressen[k] = addGroup("gb_ClubAdresse" + number, "Adresse", ClubAdressen[k]);
        gb_ClubAdressen[k]->SetShowOpenButton(true);
        ClubAdressen[k].Add(gb_ClubAdressen[k], "fld_ClubAdresse" + number,
                            {{"Vorname", "Vorname"},
                             {"Name", "Nachname"},
                             {"EMail", "EMail"},
                             {"Strasse", "Strasse"},
                             {"Zus", "Address_Line2"},
                             {"PLZ", "PLZ"},
                             {"Ort", "Ort"},
                             {"Tel", "Tel"},
                             {"Mobil", "Tel_Mobile"},
                             {"Fax", "Fax"}});
    }
    area->addStretch(1);

    for (TDataSource* source : {&TeilnSrc, &ClubSrc, &KatSrc}) {
        source->OnDataChange = [this](TDataChange change, TField* field) {
            RecordChanged(change, field);
        };
    }
}

// Sums and panels follow what is changed in the grid, unless the panel itself is being edited.
void TQVMldTeilnehmerForm::RecordChanged(TDataChange change, const TField* field) {
    if (change == dcRecord || change == dcRecords) bezahlt_.reset();
    if (change != dcField) return;
    if (field->FieldName() == "ClubNr" && !FClubGeaendert && !FClubNeu) {
        ShowClubDetails();
    } else if (field->FieldName() == "KatTyp1" && !FKatTypGeaendert && !FKatTypNeu) {
        ShowKatTyp();
    }
}

// "Praesident (Adresse 1)" where people have given the address a name of its own.
static QString AdressCaption(int k) {
    const QString own = MLText("Club_Address" + QString::number(k));
    const QString usual = MLText("Adresse") + ' ' + QString::number(k);
    return VarEqual(own, usual) ? usual : own + " (" + usual + ')';
}

// --- Showing ---

void TQVMldTeilnehmerForm::ShowClubDetails() {
    if (spClubDetails->isHidden() || !ClubDB.Active() || !AdressDB.Active()) return;
    FClubGeaendert = FClubNeu = false;
    const QScopedValueRollback updating(FClubUpdating, true);
    ClubFelder.SetLimits(ClubDB);
    ClubFelder.Clear();
    for (TPanelFelder& adresse : ClubAdressen) {
        adresse.SetLimits(AdressDB);
        adresse.Clear();
    }
    FillClub();

    const bool isTeiln = View() == vwTeiln;
    gb_Club->setVisible(isTeiln);
    btn_NeuerClub->setVisible(isTeiln);
    ClubFelder.Edit("ClubNr")->setEnabled(false);
    const bool hasClub = !isTeiln || ClubDetailsNr() != -1;
    gb_Club->setEnabled(hasClub);
    for (std::size_t k = 0; k < 3; ++k) {
        gb_ClubAdressen[k]->setEnabled(hasClub);
        gb_ClubAdressen[k]->SetCaption(AdressCaption(static_cast<int>(k) + 1));
        gb_ClubAdressen[k]->SetIsOpen(!IsLeer(ClubAdressen[k].Texts()));
    }
    miNeuerClub->setEnabled(true);
    EnablePanels();
}

void TQVMldTeilnehmerForm::FillClub() {
    TDataSet* club = &ClClubDB;
    if (View() == vwTeiln) {
        spClubDetails->SetCaption(MLText("Vereinsdetails"));
        const QVariant clubNr = WorkDB.FieldByName("ClubNr").Value();
        if (clubNr.isNull() || !ClubDB.Locate("ClubNr", clubNr)) return;
        club = &ClubDB;
        ClubFelder.Show(ClubDB);
    } else {
        spClubDetails->SetCaption(
            (ClClubDB.FieldByName("Abk").AsString() + ' ' + ClClubDB.FieldByName("Ort").AsString())
                .trimmed());
    }
    for (std::size_t k = 0; k < 3; ++k) {
        const QVariant idNr = club->FieldByName("AdressIdNr" + QString::number(k + 1)).Value();
        if (!idNr.isNull() && AdressDB.Locate("IdNr", idNr)) ClubAdressen[k].Show(AdressDB);
    }
}

int TQVMldTeilnehmerForm::ClubDetailsNr() const {
    return VarToInt(ClubFelder.Edit("ClubNr")->text());
}

// --- Editing ---

void TQVMldTeilnehmerForm::ClubTyped() {
    if (FClubUpdating) return;
    TDataSet& record = View() == vwClub ? static_cast<TDataSet&>(ClClubDB) : WorkDB;
    try {
        record.Edit();
        TField& name = record.FieldByName(View() == vwClub ? "Ort" : "StBez");
        if (!record.Modified()) name.SetValue(name.Value()); // it counts as changed
    } catch (...) {
        ShowClubDetails(); // nobody types in vain
        throw;
    }
    FClubGeaendert = true;
}

void TQVMldTeilnehmerForm::miNeuerClubClick() {
    if (View() != vwTeiln || FClubNeu) return;
    WorkDB.Edit();
    tvWorkGridDB->FocusColumn(&tvWorkGridDB->Column("ClubNr"));
    spClubDetails->show();
    ShowClubDetails();
    FClubNeu = true; // from now on the panel doesn't follow the team
    WorkDB.FieldByName("ClubNr").Clear();
    {
        const QScopedValueRollback updating(FClubUpdating, true);
        ClubFelder.Clear();
        for (std::size_t k = 0; k < 3; ++k) {
            ClubAdressen[k].Clear();
            gb_ClubAdressen[k]->setEnabled(true);
        }
        const QString clubNr = QString::number(GetNextClubNr(ClubDB));
        ClubFelder.Edit("ClubNr")->setText(clubNr);
        ClubFelder.Edit("Ort")->setText(MLText("Verein") + ' ' + clubNr);
    }
    spClubDetails->SetCaption(MLText("Neuer Verein"));
    gb_Club->setEnabled(true);
    ClubFelder.Edit("ClubNr")->setEnabled(true);
    miClubDetails->setChecked(true);
    EnableControls();
    ClubFelder.Edit("Ort")->setFocus(Qt::TabFocusReason);
}

// --- Saving ---

static TClubDetails DetailsOf(const TPanelFelder& club, bool isNeu,
                              const std::array<TPanelFelder, 3>& adressen) {
    TClubDetails details{.IsNeu = isNeu, .Club = club.Texts()};
    const QString clubNr = details.Club.extract("ClubNr").mapped().Text;
    if (!clubNr.isEmpty()) details.ClubNr = clubNr.toInt();
    for (std::size_t k = 0; k < 3; ++k) details.Adressen[k] = adressen[k].Texts();
    return details;
}

void TQVMldTeilnehmerForm::CheckClubDetails() {
    if ((!FClubGeaendert && !FClubNeu) || View() != vwTeiln) return;
    TPanelCheck check(*this, *tvWorkGridDB, ClubFelder);
    CheckClub(check, ClubDB, DetailsOf(ClubFelder, FClubNeu, ClubAdressen));
}

void TQVMldTeilnehmerForm::SaveClubDetails() {
    if (!FClubGeaendert && !FClubNeu) return;
    const TClubDetails details = DetailsOf(ClubFelder, FClubNeu, ClubAdressen);
    TOwnTable adressDB(AdressDB);
    if (View() == vwTeiln) {
        TOwnTable clubDB(ClubDB);
        StoreDetails({&clubDB, &adressDB}, [&] { SaveClub(clubDB, adressDB, details); });
    } else {
        StoreDetails({&adressDB}, [&] { SaveClubAdressen(ClClubDB, adressDB, details.Adressen); });
    }
    FClubGeaendert = FClubNeu = false;
    AdressDB.Refresh();
    if (View() != vwTeiln) return;
    ClubDB.Refresh();
    ClClubDB.Refresh();
}

void TQVMldTeilnehmerForm::StoreDetails(const std::vector<TOwnTable*>& tables,
                                        const std::function<void()>& store) {
    const QString name = tables.front()->TableName();
    try {
        TTableTransaction transaction(tables);
        store();
        transaction.Commit();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(this, error, name);
        Abort();
    }
}

// --- Opening and closing ---

void TQVMldTeilnehmerForm::miClubDetailsClick() {
    const TMenuToggle* toggle = View() == vwClub ? miClubAdressen : miClubDetails;
    if (!toggle->isChecked()) return btn_CloseClubClick();
    if (View() == vwTeiln) tvWorkGridDB->FocusColumn(&tvWorkGridDB->Column("ClubNr"));
    spClubDetails->show();
    ShowClubDetails();
    EnableControls();
}

void TQVMldTeilnehmerForm::btn_CloseClubClick() {
    if (!CheckGeaendert()) {
        (View() == vwClub ? miClubAdressen : miClubDetails)->setChecked(true);
        return;
    }
    CloseClubPanel();
    EnableControls();
    if (spAdresse->isHidden()) FocusWorkGrid();
}

void TQVMldTeilnehmerForm::CloseClubPanel() {
    spClubDetails->hide();
    FClubGeaendert = FClubNeu = false;
    for (TMenuToggle* toggle : {miClubDetails, miClubAdressen}) toggle->setChecked(false);
}

void TQVMldTeilnehmerForm::EnablePanels() {
    const bool isStored = !Geaendert();
    btn_CloseClub->setEnabled(isStored);
    btn_CloseAdresse->setEnabled(isStored);
    btn_NeuerClub->setEnabled(!FClubNeu);
    for (TMenuToggle* toggle : {miClubDetails, miClubAdressen}) {
        toggle->setEnabled(isStored || spClubDetails->isHidden());
    }
    miAdresse->setEnabled(isStored || spAdresse->isHidden());
    for (TZNGraphicButton* button : {btn_MoveUp, btn_MoveDown, btn_XtraInsert, btn_XtraDelete}) {
        button->setEnabled(isStored);
    }
}
