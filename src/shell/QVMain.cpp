#include "shell/QVMain.h"

#include "base/Abort.h"
#include "data/backup/DataFiles.h"
#include "data/competition/DamagedData.h"
#include "data/competition/LostRunners.h"
#include "data/competition/OpenMark.h"
#include "data/competition/QVWKDaten.h"
#include "data/competition/WKFolders.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/SessionRestart.h"
#include "framework/work/WindowRegistry.h"
#include "platform/files/Files.h"
#include "shell/FollowUps.h"
#include "shell/MenuBuilder.h"
#include "shell/WKMainFenster.h"

namespace {

constexpr char LiveForm[] = "TQVRptErgLiveKategorienForm";
constexpr int LiveCode = 5530001;

struct TPortalTexts {
    const char* Panel;
    const char* NotLinked;
};
constexpr TPortalTexts PortalTexts[PortalCount]{
    {"mpEventor", "Bitte ordnen Sie den richtigen Wettkampf aus Eventor zu!"},
    {"mpOris", "Bitte ordnen Sie den richtigen Wettkampf aus ORIS zu!"},
    {"mpolEvents", "Bitte ordnen Sie den richtigen Wettkampf aus Brandelis zu!"},
    {"mpOResults", "Bitte ordnen Sie den richtigen Wettkampf aus Quendoria zu!"},
};

bool IsSamePath(const QString& a, const QString& b) {
    return WithSlash(a) == WithSlash(b);
}

bool IsMet(TNeeds needs) {
    const bool wk = AktWK(), archiv = !AppCfg().LastArchivVerz.isEmpty();
    switch (needs) {
    case TNeeds::WK:
        return wk;
    case TNeeds::WKVerz:
        return !OpenOrDamagedWKVerz().isEmpty();
    case TNeeds::Archiv:
        return archiv;
    case TNeeds::WKAndArchiv:
        return wk && archiv;
    case TNeeds::None:
        break;
    }
    return true;
}

void DeleteCopiedOpenMarksAndWarn(QWidget* owner, const QString& folder) {
    const QStringList pcs = DeleteOpenMarksAndListTheirPCs(folder);
    if (pcs.isEmpty()) return;
    ShowMeldung(owner, "Hinweis",
                MLText("Dieser Wettkampf ist auch anderswo offen, in einer Kopie des Ordners, oder "
                       "wurde dort nicht beendet.") +
                    "\nPC: " + pcs.join(", ") + "\n\n" +
                    MLText("Ein Dienst, der die Ordner abgleicht, behaelt nur eine der Fassungen. "
                           "Schliessen Sie den Wettkampf dort, und warten Sie den Abgleich ab, "
                           "bevor Sie etwas eingeben."));
}

void WarnIfConflictCopies(QWidget* owner, const QString& folder) {
    const QStringList files = ConflictCopies(folder);
    if (files.isEmpty()) return;
    ShowMeldung(owner, "Hinweis",
                MLText("Ein Dienst, der die Ordner abgleicht, hat Fassungen eines anderen PCs "
                       "beiseitegelegt:") +
                    '\n' + files.join(", ") + "\n\n" +
                    MLText("Was dort eingegeben wurde, fehlt hier vielleicht. Vergleichen Sie die "
                           "Meldungen, und verschieben Sie diese Dateien dann in einen anderen "
                           "Ordner."));
}

} // namespace

TQVMainForm::TQVMainForm(QWidget* owner, TSplashForm* splash) : TWKMainForm(owner, splash) {
    setObjectName("QVMainForm");
    // Marks the competition as open again after a network failure.
    AddReopenHandler(this, [] {
        if (AktWK()) SetOpenMark(AktWK()->aktWKVerz);
    });
}

void TQVMainForm::BeforeDestruction() {
    CloseWK();
    SetDamagedWKVerz({});
}

// --- Menus ---

void TQVMainForm::InitMenus() {
    const auto added = [this](const TMenuEntry& entry, QWidget* control) {
        entries_.push_back({&entry, control});
        if (auto* item = dynamic_cast<TZNMenuItem*>(control)) {
            AddMenuItem(item);
            if (entry.Action.Opens != TOpens::Nothing) {
                item->OnClick = [this, &entry, item] { RunMenuEntry(entry, item); };
            }
        } else if (auto* box = dynamic_cast<TZNCheckbox*>(control)) {
            box->OnClick = [this] { ShowPortale(); };
        }
    };
    for (const TMenu& menu : MainMenus()) {
        auto* item = Named(menu.Name, new TZNMenuItem);
        item->setText(menu.Caption);
        item->setToolTip(menu.Hint);
        item->SetWordWrap(false);
        item->SetImage(&ImageModul().imlMenuMain, menu.Image);
        mnHauptMenue->Items->addWidget(item);
        BuildSubMenu(item, menu, added);
        menus_.push_back({&menu, item});
        AddMenuItem(item);
    }
    AddMenuItem(miCfg);
    AddMenuItem(miHilfe);
    BuildSubMenu(miCfg, CfgMenu(), added);
    miHilfe->setToolTip(HilfeMenu().Hint);
    miHilfe->OnClick = nullptr;
    BuildSubMenu(miHilfe, HilfeMenu(), added);

    MenuItem("miExit")->OnClick = [this] { Close(); };
    MenuItem("miErgLiveShow")->OnClick = [this] { miErgLiveShowClick(); };
    MenuItem("miErgLiveAdd")->OnClick = [this] { miErgLiveAddClick(); };
    MenuItem("miErgLiveClose")->OnClick = [this] { miErgLiveCloseClick(); };
    MenuItem("miSpMonOnlineClient")->OnClick = [this] { miSpMonOnlineClientClick(); };
    UpdateLiveMenuItems();
}

void TQVMainForm::RunMenuEntry(const TMenuEntry& entry, TZNMenuItem* item) {
    const TMenuAction& action = entry.Action;
    EnsurePreconditionOrAbort(action.Guard);
    bool ok = false;
    const auto follow =
        qScopeGuard([&] { Guarded([&] { ReopenWKIfNeeded(action.AfterAction, ok); }); });
    switch (action.Opens) {
    case TOpens::Dialog:
        ok = OpenModalDlg(action.Window, item) == mrOk;
        break;
    case TOpens::Import:
        OpenImportDlg(action.Window, item, action.Code);
        break;
    case TOpens::Work:
        OpenWorkForm(action.Window, item, faWork, action.Single);
        break;
    case TOpens::Report:
        OpenWorkForm(action.Window, item, faReport, action.Single);
        break;
    case TOpens::ReportOf:
        OpenReportForm(action.Window, item, action.Code);
        break;
    case TOpens::Nothing:
    case TOpens::Portal:
        break;
    }
}

void TQVMainForm::EnsurePreconditionOrAbort(TGuard guard) {
    switch (guard) {
    case TGuard::None:
        break;
    case TGuard::AllClosed:
        if (!AskAllFormsClosed()) Abort();
        break;
    case TGuard::Eventor:
        CheckLinked(ptEventor);
        break;
    case TGuard::Oris:
        CheckLinked(ptOris);
        break;
    case TGuard::olEvents:
        CheckLinked(ptolEvents);
        break;
    case TGuard::OResults:
        CheckLinked(ptOResults);
        break;
    case TGuard::EventorArchiv:
        CheckCanDownloadArchiv(ptEventor);
        break;
    case TGuard::OrisArchiv:
        CheckCanDownloadArchiv(ptOris);
        break;
    }
}

void TQVMainForm::ReopenWKIfNeeded(TAfterAction follows, bool isAccepted) {
    if (follows == TAfterAction::Nothing) return;
    const auto show = qScopeGuard([this] {
        Guarded([this] {
            SetMainCaption();
            SetMenuState();
        });
    });
    const bool changed = !IsSamePath(AktWK() ? AktWK()->aktWKVerz : "", AppCfg().LastWKVerz);
    if (changed || (isAccepted && follows == TAfterAction::OpenWK)) OpenWK();
}

void TQVMainForm::SetMenuState() {
    const TQVWKDaten* const wk = AktWK();
    for (const auto& [menu, item] : menus_) item->setEnabled(IsMet(menu->Needs));
    for (const auto& [entry, control] : entries_) {
        control->setEnabled(IsMet(entry->Needs));
        if (wk && entry->OnlyFor != TOnlyFor::All) {
            control->setVisible((entry->OnlyFor == TOnlyFor::SportIdent) ==
                                (wk->ChipSystem == TChipSystem::SportIdent));
        }
        if (auto* box = dynamic_cast<TZNCheckbox*>(control)) {
            const auto& portal = portals_[entry->Action.Code];
            RunQuietly(this, [&] { box->setChecked(portal && portal->HasCfgTable()); });
        }
    }
    ShowPortale();
    if (Fenster) Fenster->EnableFavoriten(wk);
}

// --- The open competition ---

void TQVMainForm::CloseWK() {
    for (auto& portal : portals_) portal.reset();
    SetAktWK(nullptr);
    SetOpenMark({});
}

// If the competition is damaged, remembers its folder for the repair.
void TQVMainForm::OpenWK() {
    CloseWK();
    const QString folder = AppCfg().LastWKVerz;
    if (folder.isEmpty()) return;
    SetDamagedWKVerz({});
    DeleteCopiedOpenMarksAndWarn(this, folder);
    // After a failure, the settings must not name a competition, since none is open.
    auto clearOnFailure = qScopeGuard([] {
        AppCfg().LastWKVerz.clear();
        AppCfg().PreservesStoredLastWK = true;
    });
    try {
        auto wk = std::make_unique<TQVWKDaten>();
        wk->Create(folder);
        SetAktWK(std::move(wk));
    } catch (const EDamagedData&) {
        SetDamagedWKVerz(folder);
        throw;
    }
    clearOnFailure.dismiss();
    AppCfg().PreservesStoredLastWK = false;
    SetOpenMark(folder);
    for (int i = 0; i < PortalCount; ++i) {
        Guarded([&] { portals_[i] = CreatePortal(static_cast<TPortal>(i), folder); });
    }
    ReportMissingRecordsAndSkipIdNrs(AktWK()->aktWKVerz);
    WarnIfConflictCopies(this, folder);
}

// --- Online services ---

bool TQVMainForm::IsLinked(TPortal portal) const {
    return portals_[portal] && portals_[portal]->HasCfgTable() && portals_[portal]->IsLinked();
}

void TQVMainForm::CheckLinked(TPortal portal) {
    if (!IsLinked(portal)) ShowFehlerAbort(this, PortalTexts[portal].NotLinked);
}

void TQVMainForm::CheckCanDownloadArchiv(TPortal portal) {
    CheckLinked(portal);
    if (!IsFolder(AppCfg().LastArchivVerz)) {
        ShowMeldung(this, "Archiv nicht gefunden",
                    "Waehlen Sie zuerst ein lokales Archiv und wiederholen Sie dann den Download!");
        Abort();
    }
    if (portals_[portal]->IsTestServer()) {
        ShowFehlerAbort(this, "Dieser Import kann nicht von TestEventor geladen werden.");
    }
}

void TQVMainForm::ShowPortale() {
    for (const auto& [entry, control] : entries_) {
        const TGuard guard = entry->Action.Guard;
        if (auto* box = dynamic_cast<TZNCheckbox*>(control)) {
            QWidget* const panel = FindPart(this, PortalTexts[entry->Action.Code].Panel);
            for (QWidget* part : {panel, panel->parentWidget()}) {
                part->setVisible(box->isChecked()); // also hides the empty column around the panel
            }
        } else if (guard == TGuard::EventorArchiv || guard == TGuard::OrisArchiv) {
            const auto& portal = portals_[guard == TGuard::OrisArchiv ? ptOris : ptEventor];
            control->setEnabled(portal && portal->HasArchivDownloads());
        }
    }
}

void TQVMainForm::miSpMonOnlineClientClick() {
    const bool si = AktWK() && AktWK()->ChipSystem == TChipSystem::SportIdent;
    OpenWorkForm(si ? "TQVSpMonOnlineClientForm" : "TQVSpMonOnlineClientDazeForm",
                 MenuItem("miSpMonOnlineClient"), faWork, false);
}

// --- Follow-ups ---

bool TQVMainForm::AfterDlgReport(int code) {
    const TFollowUp* const next = FindFollowUpWindow(code);
    if (!next) return false;
    if (next->ReopenMode == TFollowUp::ReplaceOpenOne) CloseFormOfClass(next->Window);
    OpenWorkForm(next->Window, MenuItem(next->MenuItem), next->Art,
                 next->ReopenMode != TFollowUp::OpenAnother);
    return true;
}

bool TQVMainForm::SendMailsReport(int code, QWidget* report) {
    if (!CanMailReportToClubs(code)) return false;
    OpenSendMailsForm("TOLRptSendEMailsForm", report, true);
    return true;
}

void TQVMainForm::HandleMessage(TZNMessage& message) {
    if (message.As<TCheckUpdateMsg>()) {
        for (const auto& form : FindOpenForms("TQVZielChipsAuswertenForm")) {
            SendMsg(form, TCheckUpdateMsg());
        }
    } else if (message.As<TOpenFunkpostenMsg>()) {
        MenuItem("miSpFunkposten")->OnClick();
    } else if (message.As<TWKRepairedMsg>()) {
        AppCfg().LastWKVerz = OpenOrDamagedWKVerz();
        ReopenWKIfNeeded(TAfterAction::OpenWK, true);
        // Stores the folder of the repaired competition for the next program start.
        AppCfg().WriteAppCfgWKVerz();
    } else if (message.As<TLiveErgGoneMsg>()) {
        UpdateLiveMenuItems();
    } else {
        TWKMainForm::HandleMessage(message);
    }
}

// --- Live results ---

void TQVMainForm::UpdateLiveMenuItems() {
    const bool open = !FindOpenForms(LiveForm).empty();
    MenuItem("miErgLiveShow")->setVisible(!open);
    MenuItem("miErgLiveClose")->setVisible(open);
}

void TQVMainForm::miErgLiveAddClick() {
    OpenReportForm(LiveForm, MenuItem("miErgLiveShow"), LiveCode);
    UpdateLiveMenuItems();
}

// Opens as many windows as miErgLiveCloseClick() has last closed.
void TQVMainForm::miErgLiveShowClick() {
    const int count = std::max(1, AppCfg().ErgLiveAnzFenster);
    for (int i = 0; i < count; ++i) miErgLiveAddClick();
}

void TQVMainForm::miErgLiveCloseClick() {
    const auto show = qScopeGuard([this] { Guarded([this] { UpdateLiveMenuItems(); }); });
    int count = 0;
    for (const auto& form : FindOpenForms(LiveForm)) {
        if (form && form->close()) ++count;
        ProcessMessages();
    }
    AppCfg().ErgLiveAnzFenster = count;
    AppCfg().WriteErgLiveAnzFenster();
}
