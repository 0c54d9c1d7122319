/*
 * Lets the user choose a server, a login, a club and then an event. The dialog works on copies,
 * club_ and event_, which InitData fills from the link. Both searches check the fields, store the
 * login and only then send requests, because the link takes its account from the stored settings
 * and not from the controls. The event reaches the link in SaveData, after ValidateData has
 * checked that it is complete.
 */
#include "services/eventor/OLEventorCfg.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/look/ZNImageContainer.h"
#include "framework/formats/ReportValues.h"
#include "imports/XMLIOFClub.h"
#include "services/eventor/EMXMLAuth.h"
#include "services/eventor/EMXMLEventlist.h"
#include "services/eventor/OLEventorClubAssign.h"
#include "services/eventor/OLEventorWKAssign.h"
#include "services/link/ReplyLines.h"

static constexpr int InstallWidth = 160;

TOLEventorCfgForm::TOLEventorCfgForm(QWidget* owner)
    : TEventSearchForm(owner, "OLEventorCfgForm", EMWKDatenOrAbort(), EventorCfgHelp) {
    setWindowTitle("Eventor - Einstellungen");
    AddInstallationGroup();
    AddLoginGroup();
    AddSearchGroup("Wettkampf in Eventor suchen und zuordnen", "btn_Eventor", [this] {
        btn_EventorClick();
    })->addStretch();
    gb_Event = new TEventorGroup("Wettkampf Eventor");
    gb_Event->AddEvent(true);
    Items->addWidget(gb_Event);
}

void TOLEventorCfgForm::AddInstallationGroup() {
    QHBoxLayout* const row =
        AddSpacedRow(AddAlwaysOpenGroup("gb_Install", "Eventor-Installation auswaehlen"));
    row->addWidget(new TZNLabel("Eventor-Installation"));
    fld_EvInstallId = AddControl<TZNCombobox>(row, "fld_EvInstallId");
    fld_EvInstallId->SetDesignWidth(InstallWidth);
    const TZNImageList& flags = ImageModul().imlEventor;
    fld_EvInstallId->setIconSize(flags.Size);
    // ChosenInstallation casts the index of the selected item to TEventorInstall, so the items
    // must be added in the order of the enum, without gaps.
    for (const TEventorInstall install : {eviIOF, eviSWE, eviAUS}) {
        fld_EvInstallId->addItem(flags.Icon(install), EventorInstallNames[install]);
    }
    fld_EvInstallId->OnChange = [this] { fld_EvInstallIdChange(); };
    fld_UseTestEventor = AddCheckbox(row, "fld_UseTestEventor", "Mit TestEventor arbeiten");
    row->addStretch();
}

void TOLEventorCfgForm::AddLoginGroup() {
    QFormLayout* const rows =
        AddFormRows(AddAlwaysOpenGroup("gb_Login", "Eventor Zugangsdaten")->Items);
    fld_Username = AddRow<TZNTextEdit>(rows, "fld_Username", "Benutzername");
    fld_Password = AddRow<TZNPasswordEdit>(rows, "fld_Password", "Passwort");
    fld_EvOrganisationId =
        AddClubIdRow(rows, "fld_EvOrganisationId", "Eventor Organisations-Id des Vereins",
                     "btn_EvClub", "Verein in Eventor suchen", [this] { btn_EvClubClick(); });
    fld_EvClub = AddRow<TZNTextEdit>(rows, "fld_EvClub", "Verein");
    fld_EvClub->setReadOnly(true);
}

// --- Displayed values ---

void TOLEventorCfgForm::InitData() {
    TEventSearchForm::InitData();
    const TQVAppCfg& cfg = AppCfg();
    // New means neither an event nor a club has been stored with this competition.
    const bool isNew = !link_.IsLinked() && link_.EvOrganisationId <= 0;
    // A club's id is valid on one Eventor server only. So a new link gets both, server and club,
    // from the last settings.
    fld_EvInstallId->setCurrentIndex(isNew ? cfg.LastEvInstallId : link_.EvInstallId);
    SetClub(isNew ? TServiceClub{cfg.LastEvOrganisationId, cfg.LastEvClub}
                  : TServiceClub{link_.EvOrganisationId, link_.EvClub});
    // Called directly, so that name and password are filled in even if setting the index changed
    // nothing.
    fld_EvInstallIdChange();
    fld_UseTestEventor->setChecked(link_.UseTestEventor);
    // Copies just the TEventorEvent part of the link. A search can then replace event_ without
    // touching the link before OK.
    event_ = link_;
    gb_Event->ShowEventorWK(event_);
}

TEventorInstall TOLEventorCfgForm::ChosenInstallation() const {
    return static_cast<TEventorInstall>(fld_EvInstallId->currentIndex());
}

void TOLEventorCfgForm::fld_EvInstallIdChange() {
    // Logins are kept per installation. Switching replaces what was typed for the previous one
    // unless a search has already stored it.
    fld_Username->setText(AppCfg().EvUsername[ChosenInstallation()]);
    fld_Password->setText(AppCfg().EvPassword[ChosenInstallation()]);
}

void TOLEventorCfgForm::SetClub(const TServiceClub& club) {
    // StoreLogin saves club_, not the texts of the two fields, so a club must be set through this
    // method to be kept.
    club_ = club;
    fld_EvOrganisationId->setText(IntFeldToRptStr(club.ClubNr));
    fld_EvClub->setText(club.Ort);
}

// --- Searching ---

void TOLEventorCfgForm::CheckLoginFields(bool withOrganisation) {
    // The organisation is optional here because the search for a club needs a login before any
    // club is known.
    if (withOrganisation) CheckEingabe(fld_EvOrganisationId);
    CheckEingabe(fld_Username);
    CheckEingabe(fld_Password);
    CheckFehler();
}

void TOLEventorCfgForm::StoreLogin(bool withOrganisation) {
    TQVAppCfg& cfg = AppCfg();
    // Written to the link and to the program's settings, from which InitData fills the dialog for
    // a new link. The same holds for the club below.
    link_.EvInstallId = cfg.LastEvInstallId = ChosenInstallation();
    link_.UseTestEventor = fld_UseTestEventor->isChecked();
    cfg.EvUsername[ChosenInstallation()] = fld_Username->text();
    cfg.EvPassword[ChosenInstallation()] = fld_Password->text();
    if (withOrganisation) {
        link_.EvOrganisationId = cfg.LastEvOrganisationId = club_.ClubNr;
        link_.EvClub = cfg.LastEvClub = club_.Ort;
    }
    cfg.WriteAppCfgEventor();
    link_.WriteCfgOrRestoreDefaults();
}

void TOLEventorCfgForm::btn_EvClubClick() {
    // Passes false to both calls, so an empty organisation is accepted and the stored club stays
    // as it is.
    CheckLoginFields(false);
    StoreLogin(false);
    TXMLImportEventorAuthenticate person(XMLTempFileFolder());
    // The reader writes all ids into one line, and at(0) throws if the reply gave none.
    const TImportLine roles = ReadReplyLinesOrAbort(this, person, link_.EvGetAuth()).at(0);
    TXMLImportIOFClub reader(XMLTempFileFolder());
    const std::vector<TImportLine> clubs = ReadReplyLinesOrAbort(this, reader, link_.EvGetClubs());

    const TFormPtr dialog(CreateForm<TOLEventorClubAssignForm>(this));
    dialog->InitClubListe(clubs, roles);
    if (const auto club = dialog->Choose()) SetClub(*club);
    // Also reached after a cancelled dialog, when it stores the club shown before. Without a valid
    // club the stored one is left alone.
    if (club_.ClubNr > 0) StoreLogin(true);
}

void TOLEventorCfgForm::btn_EventorClick() {
    CheckLoginFields(true);
    StoreLogin(true);
    // The returned file is not needed. The call tests the login first, so that a refusal shows its
    // own message before the list of events is requested.
    link_.EvGetAuth();
    TXMLImportEventorEvents reader(XMLTempFileFolder());
    const std::vector<TImportLine> events =
        ReadReplyLinesOrAbort(this, reader, link_.EvGetEventList(SearchDates.Value()));

    const TFormPtr dialog(CreateForm<TOLEventorWKAssignForm>(this));
    dialog->InitWKListe(events);
    // Cancelling the choice keeps the event shown so far.
    event_ = dialog->Choose().value_or(event_);
    gb_Event->ShowEventorWK(event_);
}

// --- OK ---

void TOLEventorCfgForm::ValidateData() {
    // An id alone is not enough: an event without type, date or zero time is rejected as if none
    // had been chosen.
    if (event_.EvIdNr <= 0 || event_.EvWKTyp.isEmpty() || !event_.EvNzDatum.isValid() ||
        event_.EvNullZeit == Zeit::Keine) {
        SetNoEventFehler(gb_Event->fld_EvIdNr);
    }
}

// Also stores the login, which may be the only input if the event was chosen on another PC.
void TOLEventorCfgForm::SaveData() {
    TEventSearchForm::SaveData();
    // The cast assigns only the event's part and leaves the server and club of the link alone. It
    // precedes StoreLogin, which writes the link's settings.
    static_cast<TEventorEvent&>(link_) = event_;
    StoreLogin(true);
}
