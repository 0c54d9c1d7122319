#include "finish/lists/QVRptZielChipsPruefstempel.h"

#include "data/competition/QVWKDaten.h"
#include "framework/controls/AddControls.h"
#include "framework/formats/RptFontStyle.h"

static constexpr int UsualMinDiff = 0, UsualMaxDiff = 2 * Zeit::Minute;

TQVRptZielChipsPruefStempelForm::TQVRptZielChipsPruefStempelForm(QWidget* owner)
    : TQVRptZielChipsBaseForm(
          owner, "QVRptZielChipsPruefStempelForm",
          {.Title = "Pruefstempel ueberpruefen", .ReportId = ChipReport::PruefStempel}) {
    gb_Settings->SetCaption("Pruefstempel");
    gb_Toleranz = AddGroup(gb_Settings, "gb_Toleranz", "Toleranz");
    auto* const text = new TZNLabel(
        "Geben Sie an, wie lange der Pruefstempel vor der Startzeit liegen darf (MMM:SS).");
    text->setWordWrap(true);
    gb_Toleranz->Items->addWidget(text);
    const auto addLimit = [this](const char* name, const char* caption, const char* key, int def) {
        auto* const edit = AddLabeled<TZNWKZeitEdit>(gb_Toleranz, name, caption);
        edit->SetWKZeitFormat(MMMSS);
        return FormSettings.Bind(edit, key, def, "Tolerance");
    };
    fld_MinDiff = addLimit("fld_MinDiff", "Mindestens", "Min", UsualMinDiff);
    fld_MaxDiff = addLimit("fld_MaxDiff", "Hoechstens", "Max", UsualMaxDiff);
}

void TQVRptZielChipsPruefStempelForm::ReadSettings() {
    TQVRptZielChipsBaseForm::ReadSettings();
    FillEmptyLimits();
}

void TQVRptZielChipsPruefStempelForm::FillEmptyLimits() {
    fld_MinDiff->SetWert(fld_MinDiff->IsNull() ? UsualMinDiff : fld_MinDiff->Wert());
    fld_MaxDiff->SetWert(fld_MaxDiff->IsNull() ? UsualMaxDiff : fld_MaxDiff->Wert());
}

void TQVRptZielChipsPruefStempelForm::BeforeWrite() {
    TQVRptZielChipsBaseForm::BeforeWrite();
    FillEmptyLimits();
    sightings_.emplace(*AktWK(), Snapshot());
    Anz = 0;
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(RptMark::Bold + MLText("Minimale Differenz") + ": " +
                          fld_MinDiff->text());
    ReportWriter.WriteLog(RptMark::Bold + MLText("Maximale Differenz") + ": " +
                          fld_MaxDiff->text());
    ReportWriter.WriteLeer();
}

void TQVRptZielChipsPruefStempelForm::ProcessLaeufer(const TZielLaeufer& laeufer) {
    if (!LoadChipTeilnRpt(laeufer)) return;
    int start = 0, ziel = 0;
    ChipTeilnRpt->GetIstStartZiel(start, ziel);
    const int onCard = ChipTeilnRpt->CheckStempel.CodeZeit;
    if (onCard == Zeit::Keine || start == Zeit::Keine) return;

    const std::optional<int> atStation =
        sightings_->FindFirstStationTime(laeufer.ChipNr, OpTyp::Check);
    const int check = atStation.value_or(ChipTeilnRpt->adjustCheckPunch(onCard));
    if (check >= start - fld_MaxDiff->Wert() && check <= start - fld_MinDiff->Wert()) return;
    TReportFelder zeile = BuildLaeuferZeile(laeufer);
    zeile.WriteFeld(Formats().ZeitText(check) + (atStation ? "#" : ""), Feld::CheckStempel);
    zeile.WriteList(laeufer.IdNr);
    ++Anz;
}

void TQVRptZielChipsPruefStempelForm::AfterWrite() {
    WriteBetweenBlankLines(MLText("+++ Anzahl Chips:") + ' ' + QString::number(Anz));
}
