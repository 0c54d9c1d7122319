#include "startlists/restart/QVRptStlRestartBerechnen.h"

#include "data/rules/TableChanges.h"
#include "data/rules/names/StaffelTexte.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/RptFontStyle.h"
#include "reports/window/LogForm.h"
#include "reports/window/WithoutLabels.h"

#include <ranges>

static constexpr int MostLines = 50000;

TQVRptStlRestartBerechnenForm::TQVRptStlRestartBerechnenForm(QWidget* owner)
    : TStartAuswahlForm(
          owner, "QVRptStlRestartBerechnenForm",
          {.Title = "Startzeiten fuer den Neustart berechnen", .ReportId = 4210002, .Help = 4210}) {
    IsWorkReport = IsAppendingReport = true;
    ReportWriter.IsLogWindow = true;
    ReportWriter.LogLinesLimit = MostLines;
    HideLabels(*this);
    miRefresh->hide();
    miExport->hide();
    gb_NameLayout->hide();
    DefineRestartLegAuswahl();

    BottomPanel->Items->setContentsMargins(6, 6, 6, 6);
    btn_Start =
        AddPushButton(BottomPanel, "btn_Start", "Start_Action", {}, [this] { miRefreshClick(); });
    btn_Start->setMinimumWidth(120);
    BottomPanel->Items->addStretch();
    BottomPanel->show();
}

void TQVRptStlRestartBerechnenForm::EnableControls(bool enable) {
    btn_Start->setEnabled(enable);
    TStartAuswahlForm::EnableControls(enable);
}

void TQVRptStlRestartBerechnenForm::RefreshReport() {
    SetListTitel();
    ZoomChanged();
    if (!std::exchange(IsInit, false)) return TStartAuswahlForm::RefreshReport();
    ReportWriter.ClearReport();
    ShowInstruction(
        "Falls noetig, waehlen Sie die gewuenschten Kategorien aus der Liste.\\\\nKlicken "
        "Sie dann auf Start!");
}

void TQVRptStlRestartBerechnenForm::BeforeWrite() {
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(RptMark::Bold + ReportWriter.ListTitel + "  " +
                          QTime::currentTime().toString("hh:mm:ss"));
    ReportWriter.WriteLog(" ");
}

void TQVRptStlRestartBerechnenForm::AfterWrite() {
    ReportWriter.WriteLog(" ");
}

static QString LogText(const TNeustartResult& result) {
    const auto fehler = [](const char* text) {
        return TLogForm::ErrorMark + MLText("Fehler") + ": " + MLText(text);
    };
    switch (result.Kind) {
    case TNeustartResult::NoKat:
        return {};
    case TNeustartResult::NoRestart:
        return fehler("Kein Neustart");
    case TNeustartResult::Incomplete:
        return fehler("Einige Staffeln haben noch kein komplettes Ergebnis");
    case TNeustartResult::Done:
        break;
    }
    if (result.Restarted + result.ImNotstart == 0) {
        return MLText("Keine Staffel in dieser Kategorie");
    }
    return MLText("OK") + "  " +
           MLText("%1 mit ihrem Rueckstand, %2 im Notstart")
               .arg(result.Restarted)
               .arg(result.ImNotstart);
}

QStringList
TQVRptStlRestartBerechnenForm::TeamNamesWithTexts(const std::map<int, QString>& textByIdNr) {
    TTableCursor staffeln(TeilnDB), clubs(ClubDB);
    std::multimap<int, QString> names; // by bib number
    for (const auto& [idNr, text] : textByIdNr) {
        if (!staffeln.Locate(Teiln::IdNr, idNr)) continue;
        names.emplace(staffeln.FieldByName(Teiln::StartNr).AsInteger(),
                      GetStartNrAndTeamBez(staffeln, clubs) + text);
    }
    const auto texts = names | std::views::values;
    return {texts.begin(), texts.end()};
}

std::map<int, QString>
TQVRptStlRestartBerechnenForm::TextsOf(const std::vector<TChangedStart>& starts) {
    const TListFormats formats = Formats();
    std::map<int, QString> texts;
    for (const TChangedStart& start : starts) texts[start.IdNr] = ": " + start.Text(formats);
    return texts;
}

static std::map<int, QString> MapToEmptyTexts(const std::vector<int>& teams) {
    std::map<int, QString> texts;
    for (const int idNr : teams) texts[idNr];
    return texts;
}

std::vector<int> TQVRptStlRestartBerechnenForm::TeamsWithStrafOrGutZeit(int katNr) {
    TTableCursor teams(TeilnDB);
    teams.SetIndexName(Teiln::ByKatNr);
    teams.SetRange({katNr}, {katNr});
    const auto has = [&](const char* zeit) {
        return IsInRange(teams.FieldByName(zeit).AsInteger(), 1, Zeit::Keine - 1);
    };
    std::vector<int> found;
    for (teams.First(); !teams.Eof(); teams.Next()) {
        if (has(Teiln::StrafZeit) || has(Teiln::GutZeit)) {
            found.push_back(teams.FieldByName(Teiln::IdNr).AsInteger());
        }
    }
    return found;
}

void TQVRptStlRestartBerechnenForm::WriteTeamsAsError(const char* error,
                                                      const std::map<int, QString>& textByIdNr) {
    if (textByIdNr.empty()) return;
    ReportWriter.WriteLog(TLogForm::ErrorMark + MLText(error) + ": " +
                          QString::number(textByIdNr.size()));
    for (const QString& name : TeamNamesWithTexts(textByIdNr))
        ReportWriter.WriteLog("     " + name);
}

void TQVRptStlRestartBerechnenForm::WriteRecord(int, TGridRecord row) {
    const auto [katNr, lNr] = RestartLegOf(row);
    TNeustartResult result = BerechneNeustart(KatDB, katNr, lNr, false);
    if (result.Kind == TNeustartResult::NoKat) return;
    const QString leg = KatDB.FieldByName(Kat::KatLang).AsString() + '/' + QString::number(lNr);
    if (result.Kind == TNeustartResult::Incomplete &&
        FrageJaNein(this, leg,
                    "Einige Staffeln haben noch kein komplettes Ergebnis.\\\\nWeiter?")) {
        // Further teams may have finished during the question, so the calculation uses all results
        // so far.
        result = BerechneNeustart(KatDB, katNr, lNr, true);
    }
    QString zeile = ReportWriter.InitRptZeile(1);
    ReportWriter.WriteRptColumn(1, zeile, leg, Feld::KatLang);
    ReportWriter.WriteRptColumn(1, zeile, LogText(result), Feld::Text);
    ReportWriter.WriteLogFormat(zeile, true);
    if (result.Kind != TNeustartResult::Done) return;
    WriteTeamsAsError(OhneNotstartText, MapToEmptyTexts(result.WithoutStart));
    WriteTeamsAsError(
        "Zuschlag und Gutschrift zaehlen erst im Endergebnis, und nicht im Rueckstand",
        MapToEmptyTexts(TeamsWithStrafOrGutZeit(katNr)));
    WriteTeamsAsError("Nicht mehr im Notstart, sondern mit ihrem Rueckstand",
                      MapToEmptyTexts(result.Released));
    WriteTeamsAsError("Bisherige Startzeit, denn der Neustart hat begonnen", TextsOf(result.Kept));
}
