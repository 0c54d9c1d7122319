// Enters runners and clubs from the archive. ArchivPanel.h shows and searches the archive.
#include "data/competition/ArchivSchnellOeffnen.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/ArchivClub.h"
#include "data/rules/names/NamedRecords.h"
#include "data/rules/names/NoName.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/ArchivLaeufer.h"
#include "entries/rules/Runners.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/system/System.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

namespace {

constexpr int NoClubNr = -1;
constexpr int MinArchivHeight = 150; // enough for some runners
constexpr auto ClubIsThere = "Verein bereits im Wettkampf eingetragen";

// Finds the current club of the table `other` in clubDB, and returns its number there. Set
// sharesNrs if a club may have the same number in both tables.
std::optional<int> LocateSameClub(const TDataSet& other, bool sharesNrs, TDataSet& clubDB) {
    return LocateNamedClub(
        clubDB, sharesNrs ? other.FieldByName(Club::ClubNr).AsInteger() : NoClubNr,
        other.FieldByName(Club::Abk).AsString(), other.FieldByName(Club::Ort).AsString());
}

} // namespace

void TQVMldTeilnehmerForm::BuildArchiv() {
    Archiv = Named("Archiv", new TArchivPanel(this));
    spWorkBottom->Items->addWidget(Archiv);
    spWorkBottom->SetOpenedLimits(MinArchivHeight, QWIDGETSIZE_MAX);
    EnableLayoutStorage(*Archiv->ArchivGrid);
    Archiv->miArchivOeffnen->OnClick = [this] {
        OpenArchiv(true);
        Archiv->fld_ArchivSuchen->setFocus();
    };
    Archiv->miArchivTeiln->OnClick = [this] { FillLaeuferFromArchiv(); };
    Archiv->miArchivClub->OnClick = [this] { InsertArchivClub(); };
    Archiv->miRestoreArchiv->OnClick = [this] { Archiv->RestoreDefaultLayout(FormIniDateiName); };

    fld_ArchivQuickLoad->OnClick = [this] { ApplyArchivQuickLoadChoice(); };
    for (TZNCheckbox* box : {fld_ArchivFilterClub, fld_UseArchivClubNr}) {
        box->OnClick = [this] {
            const TWaitCursor wait;
            SetArchivClubFilter();
            EnableArchivControls();
        };
    }
    fld_SortModeArchiv->OnChange = [this] {
        SetClubAndKatSortMode(*Archiv->tvArchiv, fld_SortModeArchiv->SortByDisplay());
    };
}

// --- Opening ---

void TQVMldTeilnehmerForm::LinkArchivTablesOrForget() {
    Archiv->LinkArchivTablesOrForget();
    spWorkBottom->SetCaption(Archiv->Caption());
    usesArchivClubNrs_ = Archiv->HasArchiv() && AppCfg().UseArchivClubNr;
}

// With testSize, first proposes the loading mode that fits the archive's size, since the wrong mode
// takes long.
void TQVMldTeilnehmerForm::OpenArchiv(bool testSize) {
    if (!Archiv->HasArchiv()) return;
    const auto show = qScopeGuard([this] { Guarded([this] { EnableControls(); }); });
    Archiv->OpenTables();
    const bool isQuick = fld_ArchivQuickLoad->isChecked();
    if (testSize && !CheckArchivSchnellOeffnen(this, Archiv->ArTeilnDB.RecordCount(), isQuick)) {
        fld_ArchivQuickLoad->setChecked(!isQuick);
    }
    const TWaitCursor wait;
    SetArchivClubFilter();
    Archiv->ShowRunners(fld_ArchivQuickLoad->isChecked());
}

void TQVMldTeilnehmerForm::ApplyArchivQuickLoadChoice() {
    if (!Archiv->IsOpen()) return;
    WriteHint("Schalte Archiv-Modus um...");
    const auto done = qScopeGuard([this] { ShowDefaultHint(); });
    OpenArchiv(false);
}

void TQVMldTeilnehmerForm::EnableArchivControls() {
    Archiv->EnableControls(miRefresh->isEnabled(), !BottomPanel->isHidden());
}

void TQVMldTeilnehmerForm::SetArchivClubFilter() {
    if (!Archiv->IsOpen()) return;
    if (!fld_ArchivFilterClub->isChecked()) return Archiv->SetClubFilter({});
    const QVariant clubNr =
        WorkDB.IsEmpty() ? QVariant() : WorkDB.FieldByName(Teiln::ClubNr).Value();
    TTableCursor clubs(ClubDB);
    if (clubNr.isNull() || !clubs.Locate(Club::ClubNr, clubNr)) {
        return Archiv->SetClubFilter(NoClubNr);
    }
    Archiv->SetClubFilter(LocateSameClub(clubs, fld_UseArchivClubNr->isChecked(), Archiv->ArClubDB)
                              .value_or(NoClubNr));
}

// --- Taking over ---

void TQVMldTeilnehmerForm::FillLaeuferFromArchiv() {
    if (Archiv->tvArchiv->FocusedRecord() == TGridRecord::None || !PrepareToFillLaeufer()) {
        return SystemBeep();
    }
    constexpr char caption[] = "Teilnehmer aus dem Archiv einfuegen";
    if (!IsNoName(TeilnStDB.FieldByName(TeilnSt::Name).Value()) &&
        !FrageNein(this, caption, "Soll der Laeufername ueberschrieben werden?")) {
        return;
    }
    const auto focused = [this](const char* field) {
        return Archiv->tvArchiv->FocusedValue(field).toString();
    };
    const QString name = (focused(ArTeiln::Vorname) + ' ' + focused(ArTeiln::Name)).trimmed();
    const QString leg = OtherLegOfArchivTeiln();
    if (!leg.isEmpty() &&
        !FrageNein(this, caption,
                   MLText("%1 laeuft in dieser Staffel schon Strecke %2.").arg(name, leg) + '\n' +
                       MLText("Auch hier eintragen?"))) {
        return;
    }
    EditRecordOrAbort(TeilnStDB);    // another PC may have entered a runner since
    const auto identityOf = [this] { // the card may stay in the row when the runner changes
        TRunnerIdentity runner(TeilnStDB);
        runner.ChipNr = 0;
        return runner;
    };
    const TRunnerIdentity former = identityOf();
    CopyArchivLaeufer(Archiv->ArTeilnDB, TeilnStDB, ChipDB, AktWK()->ChipSystem,
                      fld_SetArchivGemietet->isChecked());
    isFromArchiv_ = true;
    const QVariant adresse = Archiv->ArTeilnDB.FieldByName(ArTeiln::AdressIdNr).Value();
    const bool hasAdresse = !adresse.isNull() && Archiv->ArAdressDB.Locate(Adress::IdNr, adresse);
    if (hasAdresse || !LikenessOf(former, identityOf())) {
        spAdresse->ReplaceAdresse(hasAdresse ? &Archiv->ArAdressDB : nullptr);
    }
    if (!fld_MldQuickEnter->isChecked()) return FocusDetails();

    TeilnStDB.Post();
    const int next = tvTeilnSt->FocusedRow() + 1;
    if (next < tvTeilnSt->RowCount()) tvTeilnSt->FocusRow(next);
    Archiv->tvArchiv->setFocus();
}

// If the archive's current runner is already entered in another row of the focused team, returns
// his leg there.
QString TQVMldTeilnehmerForm::OtherLegOfArchivTeiln() {
    const QString key = RunnerKey(Archiv->ArTeilnDB.FieldByName(ArTeiln::Name).AsString(),
                                  Archiv->ArTeilnDB.FieldByName(ArTeiln::Vorname).AsString());
    if (key.isEmpty()) return {};
    const int place = TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const QVariant team = TeilnStDB.FieldByName(TeilnSt::StIdNr).Value();
    TTableCursor runners(TeilnStDB);
    runners.Locate(TeilnSt::IdNr, place);
    // On a leg with extra runners, the focused runner may have a second record.
    const QVariant other =
        LocateDuplicateRecord(runners) ? runners.FieldByName(TeilnSt::IdNr).Value() : QVariant();
    runners.SetFilter(FilterText(TeilnSt::StIdNr, team));
    runners.SetFiltered(true);
    for (TRecordReader runner(runners); runner.Next();) {
        if (runner[TeilnSt::IdNr] == place || runner[TeilnSt::IdNr] == other) continue;
        if (RunnerKey(runner[TeilnSt::Name].toString(), runner[TeilnSt::Vorname].toString()) ==
            key) {
            return LegText(runner[TeilnSt::LNr].toInt());
        }
    }
    return {};
}

void TQVMldTeilnehmerForm::InsertArchivClub() {
    const QVariant clubNr = Archiv->tvArchiv->FocusedValue(ArTeiln::ClubNr);
    TTableCursor archivClub(Archiv->ArClubDB), clubs(ClubDB);
    if (clubNr.isNull() || !archivClub.Locate(Club::ClubNr, clubNr)) return SystemBeep();
    const bool keepsNr = fld_UseArchivClubNr->isChecked();
    if (const std::optional<int> found = LocateSameClub(archivClub, keepsNr, clubs)) {
        if (!keepsNr || found == clubNr.toInt()) {
            return ShowFehler(this, ClubIsThere);
        }
        return ShowMeldung(
            this, ClubIsThere,
            "Die vorhandene Club-Nr. unterscheidet sich vom Archiv.\\\\nDiese wird verwendet.");
    }
    if (keepsNr && clubs.Locate(Club::ClubNr, clubNr)) {
        return ShowFehlerCaption(this, "Club-Nr. schon vorhanden", // it belongs to another club
                                 "Ohne die Option \"Club-Nr. vom Archiv\" bekommt der Verein eine "
                                 "freie Nummer.");
    }
    try {
        InsertClubFromArchiv(keepsNr, ClubDB, AdressDB, archivClub, Archiv->ArAdressDB);
    } catch (const EError& error) {
        return ShowFehler(this, QString::fromUtf8(error.what()));
    }
    ClClubDB.Refresh();
}
