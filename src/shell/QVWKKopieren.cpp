#include "shell/QVWKKopieren.h"

#include "base/Abort.h"
#include "data/backup/DataFiles.h"
#include "data/backup/TargetWarning.h"
#include "data/competition/DatenVerz.h"
#include "data/competition/QVWKDaten.h"
#include "data/competition/WKFolders.h"
#include "data/competition/WKMount.h"
#include "data/competition/WKNames.h"
#include "data/dialogs/WKListe.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/ConfirmVerluste.h"
#include "platform/files/Files.h"

namespace {

constexpr int BezLength = 60;  // size of the field in the settings table
constexpr int LayoutImage = 3; // index in imlMenuExtras
constexpr int OptionsWidth = 500;
constexpr int Indent = 22;
constexpr int DatumWidth = 120;
constexpr int DatumSpacing = 8;
constexpr QSize DesignSize{680, 620};

} // namespace

TQVWKKopierenForm::TQVWKKopierenForm(QWidget* owner)
    : TBaseDlgForm(owner, "QVWKKopierenForm"), WKListDB(CreateWKListDB()) {
    setWindowTitle("Wettkampf kopieren");
    resize(DesignSize);
    btn_OK->setText("Start_Action");
    btn_Cancel->setText("Schliessen");
    miRestoreGrid = miView;
    miRestoreGrid->setToolTip("Tabellen-Layout zuruecksetzen");
    miRestoreGrid->SetImage(&ImageModul().imlMenuExtras, LayoutImage);
    miRestoreGrid->OnClick = [this] { tvQuellWKs->RestoreFromIni(GetFormIniName(), false); };
    miRestoreGrid->setText("Zuruecksetzen");
    miRestoreGrid->setEnabled(true);
    miRestoreGrid->show();
    AddSourceAndTargetControls();
    AddOptions();
    Progressbar = AddControl<TZNProgressbar>(Items, "Progressbar");
}

void TQVWKKopierenForm::AddSourceAndTargetControls() {
    TZNGroupbox* group = AddGroup(Items, "gb_Quelle", "Von welchem Wettkampf?");
    Items->setStretchFactor(group, 1);
    fld_QuellWKs = Named("fld_QuellWKs", new TZNAuswahlGrid);
    tvQuellWKs = AddWKListView(*fld_QuellWKs, WKListDB);
    tvQuellWKs->OnFocusedRecordChanged = [this] { ProposeZiel(); };
    group->Items->addWidget(fld_QuellWKs, 1);

    fld_CreateNewEvent = AddCheckbox(Items, "fld_CreateNewEvent", "Neuen Wettkampf anlegen");
    fld_CreateNewEvent->OnClick = [this] { ShowCopyMode(); };
    QFormLayout* fields = AddFormRows();
    fld_WKBez = Named("fld_WKBez", new TZNTextEdit);
    fld_WKBez->MaxLength = BezLength;
    fld_nzDatum = Named("fld_nzDatum", new TZNDateEdit);
    fld_nzDatum->setFixedWidth(DatumWidth);
    auto* name = new QHBoxLayout;
    name->setSpacing(DatumSpacing);
    name->addWidget(fld_WKBez, 1);
    name->addWidget(new TZNLabel("Datum"));
    name->addWidget(fld_nzDatum);
    fields->addRow(new TZNLabel("Bezeichnung"), name);
    fld_WKBez->OnChange = [this] { ProposeOrdner(); };
    fld_nzDatum->OnChange = [this] { ProposeClearZielzeiten(); };
    fld_aktDatenVerz = AddRow<TZNLabel>(fields, "fld_aktDatenVerz", "Stamm-Ordner");
    fld_aktDatenVerz->SetEllipsis(ekPath);
    fld_aktWKVerz = AddRow<TZNTextEdit>(fields, "fld_aktWKVerz", "Ordner", 0, "Wettkampf-Ordner");
    lbl_RestoreWarnung = AddControl<TZNLabel>(Items, "lbl_RestoreWarnung");
}

void TQVWKKopierenForm::AddOptions() {
    TZNGroupbox* group = AddGroup(Items, "gb_Daten", "Welche Daten?");
    group->setMinimumWidth(OptionsWidth);
    auto* grid = new QGridLayout;
    group->Items->addLayout(grid);
    // Columns 2 and 4 indent the options of the column after them.
    for (const int column : {2, 4}) grid->setColumnMinimumWidth(column, Indent);
    for (const int column : {1, 3, 5}) grid->setColumnStretch(column, 1);
    const auto add = [&](const char* name, const char* caption, int row, int column, bool on) {
        auto* box = Named(name, new TZNCheckbox);
        box->setText(caption);
        box->setChecked(on);
        box->OnClick = [this] { UpdateOptions(); };
        grid->addWidget(box, row, column, 1, column % 2 ? 1 : 2);
        return box;
    };
    cb_Alles = add("cb_Alles", "Alles", 0, 0, true);
    cb_WKCfg = add("cb_WKCfg", "Wettkampf-Einstellungen", 1, 0, true);
    cb_Club = add("cb_Club", "Vereine", 2, 0, false);
    cb_Bahnen = add("cb_Bahnen", "Bahnen", 3, 0, true);
    cb_Kat = add("cb_Kat", "Kategorien", 0, 2, false);
    cb_KatAlles = add("cb_KatAlles", "Komplett", 1, 3, true);
    cb_KatClearStl = add("cb_KatClearStl", "Startlisten-Organisation loeschen", 2, 3, false);
    cb_Teiln = add("cb_Teiln", "Teilnehmers", 0, 4, false);
    cb_TeilnAlles = add("cb_TeilnAlles", "Komplett", 1, 5, true);
    cb_TeilnClearZiel = add("cb_TeilnClearZiel", "Zielzeiten und Stempel loeschen", 2, 5, false);
    cb_TeilnClearStartnr = add("cb_TeilnClearStartnr", "Startnummern loeschen", 3, 5, false);
    cb_WKCfg->setEnabled(false);
    cb_Teiln->OnClick = [this] { AdjustDependentOptions(); };
    cb_Alles->OnClick = [this] { AdjustDependentOptions(); };
    cb_KatAlles->OnClick = [this] {
        cb_KatClearStl->setChecked(!cb_KatAlles->isChecked());
        UpdateOptions();
    };
    auto* hint = new TZNLabel("Mit den Teilnehmern kommen Ergebnisse, Zahlungen, AK und Leihchips. "
                              "Waehlen Sie fuer das naechste Jahr nur, was Sie brauchen.");
    hint->setWordWrap(true);
    group->Items->addWidget(hint);
}

void TQVWKKopierenForm::InitForm() {
    HelpContext = 1120;
    AllowResize = true;
}

void TQVWKKopierenForm::InitData() {
    RunQuietly(this, [] { AktWK()->ReadWKCfg(); });
    StoreOrgGridLayout(*fld_QuellWKs);
    // Preselects a new competition, so that nobody overwrites the open one by mistake.
    fld_CreateNewEvent->setChecked(true);
    ReadQuellListe();
    UpdateOptions();
    ShowCopyMode();
}

void TQVWKKopierenForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    ReadGridLayout(*fld_QuellWKs);
    fld_QuellWKs->setFocus();
}

void TQVWKKopierenForm::FreeObjects() {
    if (isReadingList_) return;
    WriteGridLayout(*fld_QuellWKs);
}

int TQVWKKopierenForm::ShowModal() {
    const int result = TBaseDlgForm::ShowModal();
    return hasCopied_ ? mrOk : result;
}

void TQVWKKopierenForm::ReadQuellListe() {
    {
        const TGridUpdate update(*tvQuellWKs);
        ReadWKList(AppCfg().aktDatenVerz, WettkampfKind.WKApp, WKListDB);
    }
    WKListDB.Last();
    // Selects the open competition, or the last row if the list doesn't contain it.
    WKListDB.Locate("WKOrdner", QDir(AktWK()->aktWKVerz).dirName());
    isReadingList_ = false;
}

// --- The target ---

// Lets the user edit folder and date only for a new competition.
void TQVWKKopierenForm::ShowCopyMode() {
    fld_aktWKVerz->setReadOnly(!IsNew());
    fld_nzDatum->setEnabled(IsNew());
    fld_nzDatum->SetDate(IsNew() ? QDate() : AktWK()->NzDatum.date());
    cb_Bahnen->setChecked(IsNew()); // off if they would replace those of the open competition
    UpdateOptions();
    ProposeZiel();
}

void TQVWKKopierenForm::UpdateWarning() {
    const TWKCopyOptions kopie = ChosenOptions();
    const char* text = "Kopieren ueberschreibt diesen Wettkampf!";
    if (IsNew()) {
        text = "Kopieren in einen neuen Wettkampf";
    } else if (kopie.KeepsTargetTeams()) {
        text = "Was Sie auswaehlen, wird in diesem Wettkampf ersetzt!";
    }
    ShowTargetWarning(fld_CreateNewEvent, lbl_RestoreWarnung, text);
}

void TQVWKKopierenForm::ProposeZiel() {
    if (isReadingList_) return;
    fld_WKBez->setText(IsNew() ? tvQuellWKs->FocusedValue(WKCfg::WKBez).toString() : AktWK()->Bez);
    proposed_ = IsNew() ? UnusedFolderName(AppCfg().aktDatenVerz, fld_WKBez->text())
                        : QDir(AktWK()->aktWKVerz).dirName();
    fld_aktDatenVerz->setText(ToSystemPath(
        IsNew() ? AppCfg().aktDatenVerz : QFileInfo(QDir::cleanPath(AktWK()->aktWKVerz)).path()));
    fld_aktWKVerz->setText(proposed_);
    ProposeClearZielzeiten();
}

// A copy with another date is for a new event, so this proposes to delete its results.
void TQVWKKopierenForm::ProposeClearZielzeiten() {
    if (!cb_Alles->isChecked()) return;
    const QDate source = tvQuellWKs->FocusedValue(WKCfg::WKNzDatum).toDate();
    cb_TeilnClearZiel->setChecked(fld_nzDatum->IsValid() && fld_nzDatum->Date() != source);
}

void TQVWKKopierenForm::ProposeOrdner() {
    if (!IsNew() || fld_aktWKVerz->text() != proposed_) return;
    proposed_ = UnusedFolderName(AppCfg().aktDatenVerz, fld_WKBez->text());
    fld_aktWKVerz->setText(proposed_);
}

// --- The options ---

void TQVWKKopierenForm::UpdateOptions() {
    const auto isOn = [](const TZNCheckbox* box) { return box->isEnabled() && box->isChecked(); };
    const auto isOff = [](const TZNCheckbox* box) { return box->isEnabled() && !box->isChecked(); };
    for (TZNCheckbox* box : {cb_Club, cb_Bahnen, cb_Kat, cb_Teiln}) {
        box->setEnabled(!cb_Alles->isChecked());
    }
    cb_KatAlles->setEnabled(isOn(cb_Kat));
    cb_KatClearStl->setEnabled(isOff(cb_KatAlles));
    cb_TeilnAlles->setEnabled(isOn(cb_Teiln));
    cb_TeilnClearStartnr->setEnabled(isOff(cb_TeilnAlles));
    cb_TeilnClearZiel->setEnabled(cb_Alles->isChecked() || isOff(cb_TeilnAlles));
    for (TZNCheckbox* box : {cb_TeilnClearZiel, cb_TeilnClearStartnr}) {
        if (!box->isEnabled()) box->setChecked(false);
    }
    cb_WKCfg->setChecked(ChosenOptions().CopiesSettings());
    UpdateWarning();
}

void TQVWKKopierenForm::AdjustDependentOptions() {
    if (cb_Teiln->isChecked()) {
        cb_Kat->setChecked(true);
        cb_Club->setChecked(true);
    }
    UpdateOptions();
    ProposeClearZielzeiten();
}

// --- Start ---

void TQVWKKopierenForm::ValidateData() {
    const TWKCopyOptions kopie = ChosenOptions();
    if (kopie.KeepsTargetTeams()) CheckCanReplaceParts(kopie);
    CheckEingabenAndConfirmOverwrite();
    if (!cb_Alles->isChecked()) AdjustDependentOptions();
    if (cb_KatClearStl->isEnabled() && !cb_KatClearStl->isChecked()) {
        ShowFehlerAbort(this, "Keine Optionen fuer Kategorien ausgewaehlt");
    }
    if (cb_TeilnClearStartnr->isEnabled() && !cb_TeilnClearZiel->isChecked() &&
        !cb_TeilnClearStartnr->isChecked()) {
        ShowFehlerAbort(this, "Keine Optionen fuer Teilnehmer ausgewaehlt");
    }
    TQVWKDaten().Create(QuellVerz); // converts older data, and throws if something is wrong
    if (CloseAllTablesAndTestInUse(QuellVerz) || HasOpenTables(ZielVerz)) {
        ShowFehlerAbort(this, NeedsExclusiveText);
    }
}

void TQVWKKopierenForm::CheckCanReplaceParts(const TWKCopyOptions& kopie) {
    if (!kopie.Club && !kopie.Kat && !kopie.Bahnen) {
        ShowFehlerAbort(this, "Keine Daten zum Kopieren ausgewaehlt");
    }
    const int teams = StaffelVerluste(*AktWK(), [](int) { return true; })[TVerluste::Staffeln];
    if (teams == 0 || !(kopie.Club || kopie.Kat)) return;
    ShowFehlerAbort(this, "Dieser Wettkampf hat schon Staffeln. Seine Vereine und Kategorien "
                          "lassen sich nicht mehr ersetzen.\\\\nExportieren Sie die Liste des "
                          "anderen Wettkampfs, und importieren Sie hier, was fehlt.");
}

void TQVWKKopierenForm::CheckEingabenAndConfirmOverwrite() {
    if (IsNew()) fld_aktWKVerz->setText(StripNameChars30(fld_aktWKVerz->text()));
    CheckEingabe(fld_WKBez);
    if (IsNew()) CheckEingabe(fld_nzDatum);
    CheckEingabe(fld_aktWKVerz);
    CheckFehler();
    if (IsNew() && !fld_nzDatum->IsValid()) SetFehler(fld_nzDatum, "Datum fehlerhaft");
    CheckFehler();
    if (tvQuellWKs->RowCount() == 0) ShowFehlerAbort(this, "Kein Wettkampf gefunden");

    const QString root = WithSlash(AppCfg().aktDatenVerz);
    QuellVerz = root + tvQuellWKs->FocusedValue("WKOrdner").toString();
    ZielVerz = IsNew() ? PathAsOnDisk(root + fld_aktWKVerz->text()) : AktWK()->aktWKVerz;
    if (QuellVerz.compare(ZielVerz, Qt::CaseInsensitive) == 0) {
        SetFehler(fld_WKBez, "Die beiden Ordner muessen unterschiedlich sein.");
    }
    CheckFehler();
    for (const QString& verz : {QuellVerz, ZielVerz}) CheckMount(verz);
    ConfirmOverwrite();
}

void TQVWKKopierenForm::ConfirmOverwrite() {
    const QString verluste = VerlusteText();
    const bool isPart = ChosenOptions().KeepsTargetTeams();
    if (isPart ? verluste.isEmpty() : !QFileInfo::exists(ZielVerz)) return;
    const char* question = isPart ? "Was Sie auswaehlen, wird in diesem Wettkampf ersetzt!"
                                  : "Wettkampfordner existiert bereits.\\\\nUeberschreiben?";
    if (!FrageNein(this, FormCaption, VerlusteQuestionText(question, verluste))) Abort();
}

// Returns an empty text also if the data are too damaged to count the losses.
QString TQVWKKopierenForm::VerlusteText() const {
    try {
        return VerlusteByCopy(ChosenOptions()).Text();
    } catch (const EDatabaseError& error) {
        qWarning().noquote() << error.what();
        return {};
    }
}

TWKCopyOptions TQVWKKopierenForm::ChosenOptions() const {
    return {.QuellVerz = QuellVerz,
            .ZielVerz = ZielVerz,
            .Bez = fld_WKBez->text(),
            .Datum = fld_nzDatum->Date(),
            .IsNew = IsNew(),
            .All = cb_Alles->isChecked(),
            .Club = cb_Club->isChecked(),
            .Kat = cb_Kat->isChecked(),
            .Bahnen = cb_Bahnen->isChecked(),
            .Teiln = cb_Teiln->isChecked(),
            .KatClearStl = cb_KatClearStl->isChecked(),
            .TeilnClearZiel = cb_TeilnClearZiel->isChecked(),
            .TeilnClearStartnr = cb_TeilnClearStartnr->isChecked()};
}

void TQVWKKopierenForm::SaveData() {
    TWKCopyOptions kopie = ChosenOptions();
    kopie.OnStep = [this](const QString& text, int step, int steps) {
        Progressbar->setRange(0, steps);
        Progressbar->setValue(step);
        Progressbar->SetStatusText(text);
        Progressbar->repaint();
    };
    try {
        CopyWK(kopie);
        OpenZielAsAktWK();
    } catch (...) {
        ShowCurrentException(this);
        Progressbar->SetStatusText({});
        ShowFehlerCaptionAbort(this, FormCaption, "Abgebrochen mit Fehler");
    }
    Progressbar->setValue(Progressbar->maximum());
    Progressbar->SetStatusText({});
    QString notes = kopie.KeepsTargetTeams() ? QString() : VerzVerluste(ZielVerz, false).Text();
    if (!notes.isEmpty()) notes = "\n\n" + MLText("Mitgekommen:") + ' ' + notes;
    const QStringList starts = CopiedKatsWithNotstartOrRestart(kopie);
    if (!starts.isEmpty()) {
        notes += "\n\n" +
                 MLText("Notstarts und Neustarts vom letzten Mal gelten weiter, bis Sie sie unter "
                        "\"Startliste\" entfernen:") +
                 ' ' + starts.join(", ");
    }
    ShowMeldung(this, FormCaption, MLText("Fertig!") + notes);
}

void TQVWKKopierenForm::OpenZielAsAktWK() {
    hasCopied_ = true;
    auto wk = std::make_unique<TQVWKDaten>();
    wk->Create(ZielVerz);
    SetAktWK(std::move(wk));
    if (IsNew()) SaveLastVerz(WettkampfKind, AppCfg().aktDatenVerz, ZielVerz);
}
