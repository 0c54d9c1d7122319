#include "services/oris/OLOrisCfg.h"

#include "framework/config/QVAppCfg.h"
#include "framework/formats/ReportValues.h"
#include "imports/XMLIOFClub.h"
#include "services/link/ReplyLines.h"
#include "services/oris/OLOrisClubAssign.h"
#include "services/oris/OLOrisWKAssign.h"
#include "services/oris/OMXMLEventlist.h"

static constexpr int ShortWidth = 80;

TOLOrisCfgForm::TOLOrisCfgForm(QWidget* owner)
    : TEventSearchForm(owner, "OLOrisCfgForm", OMWKDatenOrAbort(), OrisCfgHelp) {
    setWindowTitle("ORIS - Einstellungen");
    AddClubGroup();
    QHBoxLayout* const row = AddSearchGroup("Wettkampf in ORIS suchen und zuordnen", "btn_Oris",
                                            [this] { btn_OrisClick(); });
    fld_ShowAll = AddCheckbox(row, "fld_ShowAll", "Alle anzeigen",
                              "Alle Wettkaempfe von allen Vereinen anzeigen");
    row->addStretch();
    gb_Event = new TOrisGroup;
    Items->addWidget(gb_Event);
}

void TOLOrisCfgForm::AddClubGroup() {
    QFormLayout* const rows =
        AddFormRows(AddAlwaysOpenGroup("gb_Login", "ORIS Zugangsdaten")->Items);
    fld_OrisOrganisationId =
        AddClubIdRow(rows, "fld_OrisOrganisationId", "ORIS Club-Id des Vereins", "btn_OrisClub",
                     "Verein in ORIS suchen", [this] { btn_OrisClubClick(); });
    auto* const names = new QHBoxLayout;
    rows->addRow(new TZNLabel("Verein"), names);
    fld_OrisClub = AddControl<TZNTextEdit>(names, "fld_OrisClub");
    fld_OrisClubShort = AddControl<TZNTextEdit>(names, "fld_OrisClubShort");
    fld_OrisClubShort->setFixedWidth(ShortWidth);
    for (TZNTextEdit* edit : {fld_OrisClub, fld_OrisClubShort}) edit->setReadOnly(true);
}

// --- Displayed values ---

void TOLOrisCfgForm::InitData() {
    TEventSearchForm::InitData();
    const TQVAppCfg& cfg = AppCfg();
    if (!link_.IsLinked() && link_.OrisOrganisationId <= 0) {
        SetClub({cfg.LastOrisOrganisationId, cfg.LastOrisClub, cfg.LastOrisClubShort});
    } else {
        SetClub({link_.OrisOrganisationId, link_.OrisClub, link_.OrisClubShort});
    }
    event_ = link_;
    gb_Event->ShowOrisWK(event_);
}

void TOLOrisCfgForm::SetClub(const TServiceClub& club) {
    club_ = club;
    fld_OrisOrganisationId->setText(IntFeldToRptStr(club.ClubNr));
    fld_OrisClub->setText(club.Ort);
    fld_OrisClubShort->setText(club.Abk);
}

// --- Searching ---

void TOLOrisCfgForm::StoreOrisLink() {
    link_.OrisOrganisationId = club_.ClubNr;
    link_.OrisClub = club_.Ort;
    link_.OrisClubShort = club_.Abk;
    link_.WriteCfgOrRestoreDefaults();
}

void TOLOrisCfgForm::StoreOrganisation() {
    StoreOrisLink();
    AppCfg().LastOrisOrganisationId = club_.ClubNr;
    AppCfg().LastOrisClub = club_.Ort;
    AppCfg().LastOrisClubShort = club_.Abk;
    AppCfg().WriteAppCfgOris();
}

void TOLOrisCfgForm::btn_OrisClubClick() {
    TXMLImportIOFClub reader(XMLTempFileFolder());
    const std::vector<TImportLine> clubs =
        ReadReplyLinesOrAbort(this, reader, link_.DownloadToFile(dkArchivClubs));

    const TFormPtr dialog(CreateForm<TOLOrisClubAssignForm>(this));
    dialog->InitClubListe(clubs);
    if (const auto club = dialog->Choose()) SetClub(*club);
    if (club_.ClubNr > 0) StoreOrganisation();
}

void TOLOrisCfgForm::btn_OrisClick() {
    if (!fld_ShowAll->isChecked()) CheckEingabe(fld_OrisOrganisationId);
    CheckFehler();
    StoreOrganisation();
    TXMLImportOrisEvents reader(XMLTempFileFolder());
    const std::vector<TImportLine> events = ReadReplyLinesOrAbort(
        this, reader, link_.OrisGetEventList(SearchDates.Value(), fld_ShowAll->isChecked()));
    if (!reader.IsEventList()) ShowWrongReplyAbort(this);

    const TFormPtr dialog(CreateForm<TOLOrisWKAssignForm>(this));
    dialog->InitWKListe(events);
    event_ = dialog->Choose().value_or(event_);
    gb_Event->ShowOrisWK(event_);
}

// --- OK ---

void TOLOrisCfgForm::ValidateData() {
    if (event_.OrisIdNr <= 0 || event_.OrisWKTyp.isEmpty() || event_.OrisSportId.isEmpty() ||
        !event_.OrisNzDatum.isValid()) {
        SetNoEventFehler(gb_Event->fld_OrisIdNr);
    }
}

void TOLOrisCfgForm::SaveData() {
    TEventSearchForm::SaveData();
    static_cast<TOrisEvent&>(link_) = event_;
    StoreOrisLink();
}
