#include "startlists/restart/QVRptStlRestartBerechnen.h"

#include "data/rules/StaffelTexte.h"
#include "data/rules/TableChanges.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/RptFontStyle.h"
#include "reports/window/LogForm.h"
#include "reports/window/WithoutLabels.h"
#include "startlists/rules/Neustart.h"

#include <map>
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
    AuswahlRestartLegs();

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
    ShowGridText("Falls noetig, waehlen Sie die gewuenschten Kategorien aus der Liste.\\\\nKlicken "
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
    case TNeustartResult::HasResults:
        return fehler("Laeufer dieser Kategorie im Neustart haben bereits Zielzeiten");
    case TNeustartResult::Incomplete:
        return fehler("Einige Staffeln haben noch kein komplettes Ergebnis");
    case TNeustartResult::HasFixed:
    case TNeustartResult::Done:
        break;
    }
    if (result.Restarted + result.ImNotstart == 0) {
        return MLText("Keine Staffel in dieser Kategorie");
    }
    return MLText("OK") + QString("  %1/%2").arg(result.Restarted).arg(result.ImNotstart);
}

QStringList TQVRptStlRestartBerechnenForm::NamesOf(std::span<const int> teams) {
    TOwnTable staffeln(TeilnDB), clubs(ClubDB);
    std::multimap<int, QString> names; // by start number
    for (const int idNr : teams) {
        if (!staffeln.Locate(Teiln::IdNr, idNr)) continue;
        names.emplace(staffeln.FieldByName(Teiln::StartNr).AsInteger(),
                      GetStaffelText(staffeln, clubs));
    }
    const auto texts = names | std::views::values;
    return {texts.begin(), texts.end()};
}

// Whether they stay in the mass start.
bool TQVRptStlRestartBerechnenForm::FrageFixed(const QString& leg, const std::vector<int>& teams) {
    constexpr std::size_t MostNames = 15;
    QStringList names = NamesOf(std::span(teams).first(std::min(teams.size(), MostNames)));
    if (teams.size() > MostNames) names += "...";
    return FrageJaNein(this, leg,
                       MLText("Diese Staffeln sind im Notstart, koennten aber im Neustart starten. "
                              "Sollen sie im Notstart bleiben?") +
                           '\n' + names.join('\n'));
}

void TQVRptStlRestartBerechnenForm::WriteRecord(int, TGridRecord row) {
    const auto [katNr, lNr] = RestartLegOf(row);
    bool mayBeIncomplete = false;
    const auto berechne = [&](TFixedTeams fixed) {
        return BerechneNeustart(TeilnDB, KatDB, katNr, lNr, mayBeIncomplete, fixed);
    };
    TNeustartResult result = berechne(TFixedTeams::Ask);
    if (result.Kind == TNeustartResult::NoKat) return;
    const QString leg = KatDB.FieldByName(Kat::KatLang).AsString() + '/' + QString::number(lNr);
    // Teams come in while the question is open, so all are read again afterwards.
    if (result.Kind == TNeustartResult::Incomplete &&
        FrageJaNein(this, leg,
                    "Einige Staffeln haben noch kein komplettes Ergebnis.\\\\nWeiter?")) {
        mayBeIncomplete = true;
        result = berechne(TFixedTeams::Ask);
    }
    if (result.Kind == TNeustartResult::HasFixed) {
        result = berechne(FrageFixed(leg, result.Fixed) ? TFixedTeams::Stay : TFixedTeams::Restart);
    }
    QString zeile = ReportWriter.InitRptZeile(1);
    ReportWriter.WriteRptColumn(1, zeile, leg, Feld::KatLang);
    ReportWriter.WriteRptColumn(1, zeile, LogText(result), Feld::Text);
    ReportWriter.WriteLogFormat(zeile, true);
    if (result.OhneStart.empty()) return;
    ReportWriter.WriteLog(TLogForm::ErrorMark +
                          MLText(OhneNotstartText).arg(result.OhneStart.size()));
    for (const QString& name : NamesOf(result.OhneStart)) ReportWriter.WriteLog("     " + name);
}
