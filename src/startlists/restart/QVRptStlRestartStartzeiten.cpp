#include "startlists/restart/QVRptStlRestartStartzeiten.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/times/RaceDay.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/edits/ZNWKZeitEdit.h"
#include "platform/files/IniFile.h"

static constexpr auto Section = "Selection";

TQVRptStlRestartStartzeitenForm::TQVRptStlRestartStartzeitenForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlRestartStartzeitenForm",
                        "Neustart - Startliste nach Startzeiten", 4090015, zlLaeufer) {
    QBoxLayout* const row = BottomPanel->Items;
    row->setContentsMargins(6, 6, 6, 6);
    row->setSpacing(6);
    row->addWidget(Named("lbl_StartZ", new TZNLabel("Startzeiten")));
    const auto addEdit = [&](const char* name, const QString& caption, const QString& key) {
        auto* edit = AddLabeled<TZNWKZeitEdit>(row, name, caption);
        edit->setFixedWidth(100);
        return FormSettings.Bind(edit, key, Zeit::Keine, Section);
    };
    fld_StartZVon = addEdit("fld_StartZVon", "von", "StartFrom");
    fld_StartZbis = addEdit("fld_StartZbis", "bis", "StartTo");
    row->addStretch();
    BottomPanel->show();
}

void TQVRptStlRestartStartzeitenForm::ReadSettings() {
    TQVRptStlBaseForm::ReadSettings();
    const bool areOfThis =
        IniFile(ReportIniDateiName).ReadString(Section, "SelectionsOf") == CurrentWKIdentity();
    for (TZNWKZeitEdit* edit : {fld_StartZVon, fld_StartZbis}) {
        if (edit->Wert() <= 0 || !areOfThis) edit->ClearValue();
    }
}

void TQVRptStlRestartStartzeitenForm::WriteSettings() {
    TQVRptStlBaseForm::WriteSettings();
    IniFile ini(ReportIniDateiName);
    ini.WriteString(Section, "SelectionsOf", CurrentWKIdentity());
    ini.Save();
}

void TQVRptStlRestartStartzeitenForm::ApplyZeitFormat() {
    const TWKZeit anzeige = Formats().Anzeige;
    for (TZNWKZeitEdit* edit : {fld_StartZVon, fld_StartZbis}) {
        edit->NegativErlaubt = !anzeige.WKZeitAbs;
        edit->SetWKZeitFormat(anzeige.WKZeitFormat);
        edit->SetWKZeitAbs(anzeige.WKZeitAbs);
        edit->SetWKNullzeit(anzeige.Nullzeit);
    }
}

void TQVRptStlRestartStartzeitenForm::RefreshReport() {
    CheckControls();
    TQVRptStlBaseForm::RefreshReport();
}

void TQVRptStlRestartStartzeitenForm::WriteAll() {
    // A typed time of day applies to each day of the race.
    const auto limit = [race = TRaceDay(*AktWK())](const TZNWKZeitEdit& edit, int start) {
        return edit.WKZeitAbs() ? race.WithDayNear(edit.Wert(), start) : edit.Wert();
    };
    const auto isChosen = [&](int start) {
        const int from = fld_StartZVon->IsNull() ? 0 : limit(*fld_StartZVon, start);
        return start < Zeit::Keine && start >= from && start <= limit(*fld_StartZbis, start);
    };
    const auto zeit = [](const TStlStart& start) { return start.Strecke().Start; };
    const std::vector<TStlStart> all = TStartliste::RestartLaeufer(Startliste().Staffeln());
    std::vector<TStlStart> starts = all;
    std::erase_if(starts, [&](const TStlStart& start) { return !isChosen(zeit(start)); });
    std::ranges::stable_sort(starts, {}, [&](const TStlStart& start) {
        return std::tuple(zeit(start), start.Staffel->Kat->KatNr, start.Staffel->StartNr.toInt());
    });
    for (const TStlStart& start : starts) WriteStart(start);
    ReportWriter.WriteLeer();
    WriteOutdatedStarts(starts);
    if (fld_StartZVon->IsNull() && fld_StartZbis->IsNull()) WriteMissingStarts(all);
}
