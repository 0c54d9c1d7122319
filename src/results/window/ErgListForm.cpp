#include "results/window/ErgListForm.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/cards/FormerCards.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/QVTables.h"
#include "framework/controls/AddControls.h"
#include "framework/formats/ReportValues.h"
#include "framework/formats/RptFontStyle.h"
#include "platform/files/IniFile.h"
#include "reports/window/LogForm.h"
#include "results/window/ErgFelder.h"

#include <QFontMetricsF>

namespace {

constexpr auto Extended = "Extended"; // a setting
constexpr int LinesOfHeader = 4;
constexpr int LinesOfSplits = 3; // controls, times from the start, times between the controls

const TErgListe& ErgListeOf(int code) {
    const auto liste = std::ranges::find(ErgListen, code, &TErgListe::Code);
    if (liste == std::end(ErgListen)) throw EError("No result list " + std::to_string(code));
    return *liste;
}

} // namespace

TErgListForm::TErgListForm(QWidget* owner, const char* name, int reportCode)
    : TQVRptErgBaseForm(owner, name, reportCode), Liste(ErgListeOf(reportCode)) {
    const bool isStrecken = Liste.Content == eiStrecken;
    // All lists of teams share one label layout for certificates, and all lists of runners another.
    SetListInfo(
        {.Title = Liste.Titel, .LabelId = isStrecken ? ErgCode::KatStrecken : ErgCode::Kat});
    fld_ErgKatOffzExt = AddCheckbox(gb_Staffeln, "fld_ErgKatOffzExt", "Erweitertes Format",
                                    "Mit den Plaetzen auf jeder Strecke und nach jeder Strecke");
    fld_ErgKatOffzExt->setChecked(true);
    fld_ErgKatOffzExt->setHidden(Liste.Content == eiPresse);
    if (isStrecken || Liste.Content == eiZwischenzeiten) gb_Staffeln->hide();

    if (!isStrecken) ReportWriter.BlockLabelNr = lyRecord;
    xmlListenTyp = "ResultList";
    xmlxtHeader = "ClassResult";
    ReportWriter.AllowXML3 = true;
    ReportWriter.AllowXML = !isStrecken; // XML 2.0.3 supports only whole teams
}

void TErgListForm::AddPlaceLimitField() {
    fld_AnzPlaetze = AddLabeled<TZNSpinEdit>(pnSettingsTop, "fld_AnzPlaetze", "Anzahl Plaetze");
    fld_AnzPlaetze->SetRange(1, 99);
    FormSettings.Bind(fld_AnzPlaetze, "Places", 3);
}

void TErgListForm::ReadSettings() {
    TQVRptErgBaseForm::ReadSettings();
    if (gb_Staffeln->isHidden()) return;
    fld_ErgKatOffzExt->setChecked(
        IniFile(ReportIniDateiName).ReadBool(TBoundSettings::DefaultSection, Extended, true));
}

void TErgListForm::WriteSettings() {
    TQVRptErgBaseForm::WriteSettings();
    if (gb_Staffeln->isHidden()) return;
    IniFile ini(ReportIniDateiName);
    ini.WriteBool(TBoundSettings::DefaultSection, Extended, fld_ErgKatOffzExt->isChecked());
    ini.Save();
}

void TErgListForm::SetErgListTitel() {
    ReportWriter.ListTitel = MLText(Liste.Titel);
}

// --- The results ---

TErgOptions TErgListForm::Options() const {
    return {fld_NotstartAmEnde->isChecked(), ByBahnen, fld_NameLayout->NameLayout()};
}

void TErgListForm::BeforeWrite() {
    TQVRptErgBaseForm::BeforeWrite();
    IsProvisional = Liste.IsProvisional || IsAutoReport;
    builtOptions_ = Options();
    // Searching for cards from earlier days is slow. Once there are none, no more can appear, so
    // doesn't search again.
    if (!earlierCardsText_ || !earlierCardsText_->isEmpty()) {
        (void)RunUnattended(LockWait,
                            [this] { earlierCardsText_ = CardsFromEarlierDaysText(*AktWK()); });
    }
    if (earlierCardsText_ && !earlierCardsText_->isEmpty())
        ReportWriter.WriteLog("*** " + *earlierCardsText_);
}

const TErgebnisse& TErgListForm::Ergebnisse() {
    if (!ergebnisse_) ergebnisse_.emplace(ExportDBs(), IsOutput() ? builtOptions_ : Options());
    return *ergebnisse_;
}

TZwischenzeiten& TErgListForm::Zwischenzeiten() {
    if (!zwischenzeiten_) {
        zwischenzeiten_.emplace(*AktWK(), Ergebnisse(), ChipDB, BahnTeilDB, PosReservDB);
    }
    return *zwischenzeiten_;
}

void TErgListForm::CloseTables() {
    zwischenzeiten_.reset();
    ergebnisse_.reset();
    TQVRptErgBaseForm::CloseTables();
}

TErgebnisse::TStaffeln
TErgListForm::StaffelnByKat(const std::function<bool(const TErgStaffel&)>& isWanted) {
    TErgebnisse::TStaffeln staffeln = Ergebnisse().Staffeln(isWanted);
    std::ranges::stable_sort(staffeln, {}, [](const auto* staffel) { return staffel->Kat->KatNr; });
    return staffeln;
}

// --- Groups ---

bool TErgListForm::IsListed(const TErgStaffel& staffel) const {
    const int pl = staffel.Gesamt().Pl;
    if (fld_AnzPlaetze) return pl > 0 && pl <= fld_AnzPlaetze->IntValue();
    if (Liste.Content == eiPresse) return pl > 0;
    return !Liste.IsProvisional || staffel.HasResult();
}

bool TErgListForm::PrintsLaeufer() const {
    return fld_MitNamen->isChecked();
}

// Keeps the header on one page with the first `firstLines` lines of the group.
void TErgListForm::WriteGroupHeader(const TGruppe& gruppe, int anzGewertet, int anz,
                                    int firstLines) {
    if (++AnzRptKat > 1) ReportWriter.WriteLeer();
    ReportWriter.WriteCondFF(LinesOfHeader + firstLines);

    TReportFelder header(ReportWriter, TReportFelder::Header);
    const QString count = QString("  (%1/%2)").arg(anzGewertet).arg(anz);
    for (const auto& [feld, name] : gruppe.Names) header.WriteFeld(name + count, feld);
    for (const auto& [feld, text] : gruppe.Felder) header.WriteFeld(text, feld);
    if (Liste.IsProvisional) header.WriteFeld(MLText("RptErg_Stand") + ": " + ZeitStr, Feld::Zeit);
    header.WriteList(gruppe.IdNr);

    if (!gruppe.Text.isEmpty() && ReportWriter.RptLineisVisible(lyKatTx)) {
        TReportFelder text(ReportWriter, lyKatTx);
        text.WriteFeld(gruppe.Text, Feld::KatTx);
        text.WriteList(TReportZeile::KeinSatz);
    }
    ReportWriter.WriteStrich();
}

// Returns whether a runner has a finish, but his restart isn't calculated yet.
static bool LacksCalculatedRestart(const TErgStaffel* staffel) {
    for (int lNr = 2; lNr <= MaxLegs; ++lNr) {
        const TRaceLeg& leg = staffel->Leg(lNr);
        if (leg.IsRestartUncalculated && leg.Ziel < Zeit::Keine) return true;
    }
    return false;
}

static bool HasZielWithoutKatStart(const TErgStaffel* staffel) {
    const TRaceLeg& first = staffel->Leg(1);
    return first.Start >= Zeit::Keine && first.Ziel < Zeit::Keine;
}

void TErgListForm::WriteGroup(const TGruppe& gruppe, TErgebnisse::TStaffeln staffeln) {
    const auto anz = std::ssize(staffeln);
    const auto anzGewertet = std::ranges::count_if(
        staffeln, [](const TErgStaffel* staffel) { return staffel->Gesamt().Pl > 0; });
    const auto anzOhneStart = std::ranges::count_if(staffeln, HasZielWithoutKatStart);
    const auto anzOhneNeustart = std::ranges::count_if(staffeln, LacksCalculatedRestart);
    std::erase_if(staffeln, [this](const TErgStaffel* staffel) { return !IsListed(*staffel); });
    if (staffeln.empty()) return;
    std::size_t block = ReportWriter.BeginUnbrokenBlock(); // the header stays with the first team
    WriteGroupHeader(gruppe, int(anzGewertet), int(anz), 1 + int(staffeln.front()->Laeufer.size()));
    for (const TErgStaffel* staffel : staffeln) {
        if (staffel != staffeln.front()) block = ReportWriter.BeginUnbrokenBlock();
        WriteStaffel(*staffel, gruppe.BahnNr);
        ReportWriter.EndUnbrokenBlock(block);
    }
    const auto logCount = [this](const QString& reason, std::ptrdiff_t anz) {
        if (anz == 0) return;
        ReportWriter.WriteLog(TLogForm::ErrorMark + reason + ": " + QString::number(anz));
    };
    logCount(MLText("Keine Startzeit definiert (Startlisten-Organisation)"), anzOhneStart);
    logCount(MLText(NichtBerechnetText), anzOhneNeustart);
}

void TErgListForm::WriteLegRankings(TGruppe gruppe,
                                    const std::function<bool(const TErgTeamRunner&)>& isWanted) {
    std::map<int, std::vector<TErgTeamRunner>> legs;
    for (const TErgTeamRunner& teamRunner : Ergebnisse().Laeufer(isWanted)) {
        legs[teamRunner.Laeufer->Leg()].push_back(teamRunner);
    }
    gruppe.Felder.emplace_back(Feld::LNr, QString());
    const TListFormats formats = Formats();
    for (auto& [leg, teamRunners] : legs) {
        const auto anz = std::ranges::count_if(teamRunners, [](const TErgTeamRunner& teamRunner) {
            return !teamRunner.Laeufer->Xtra;
        });
        const auto anzGewertet =
            std::ranges::count_if(teamRunners, [](const TErgTeamRunner& teamRunner) {
                return teamRunner.Laeufer->Ergebnis.Pl > 0;
            });
        std::erase_if(teamRunners, [](const TErgTeamRunner& teamRunner) {
            return teamRunner.Laeufer->Ergebnis.IsEmpty();
        });
        if (teamRunners.empty()) continue;
        gruppe.Felder.back().second = MLText("QV_Strecke") + "  " + QString::number(leg);
        WriteGroupHeader(gruppe, int(anzGewertet), int(anz), 2);
        for (const TErgTeamRunner& teamRunner : teamRunners) {
            TReportFelder zeile(ReportWriter, lyRecord);
            WriteStaffelFelder(zeile, *teamRunner.Staffel);
            WriteLaeuferFelder(zeile, *teamRunner.Laeufer, formats);
            WriteLaeuferErgebnis(zeile, teamRunner, formats);
            zeile.WriteList(teamRunner.Laeufer->IdNr);
        }
    }
}

// --- Teams ---

void TErgListForm::WriteStaffel(const TErgStaffel& staffel, int splitsOnlyForBahnNr) {
    if (Liste.Content == eiPresse) return WritePresse(staffel);
    const bool hasSplits = Liste.Content == eiZwischenzeiten;
    // If a team is longer than a page, keeps its header together with two runners.
    if (hasSplits && PrintsLaeufer()) ReportWriter.WriteCondFF(3 + 2 * LinesOfSplits);
    TReportFelder zeile(ReportWriter, lyRecord);
    WriteStaffelFelder(zeile, staffel);
    WriteStaffelErgebnis(zeile, staffel, Formats());
    zeile.WriteList(staffel.IdNr);
    if (!PrintsLaeufer()) return;

    for (const TErgLaeufer& laeufer : staffel.Laeufer) {
        const TErgTeamRunner teamRunner{&staffel, &laeufer};
        if (hasSplits &&
            (splitsOnlyForBahnNr == 0 || staffel.BahnOf(laeufer) == splitsOnlyForBahnNr)) {
            WriteLaeuferWithSplits(teamRunner, Zwischenzeiten().SplitTimesOf(teamRunner));
        } else {
            WriteLaeufer(teamRunner);
        }
    }
    ReportWriter.WriteLeer();
}

void TErgListForm::WriteLaeufer(const TErgTeamRunner& teamRunner) {
    const TListFormats formats = Formats();
    TReportFelder zeile(ReportWriter, lyLaeufer);
    WriteLaeuferFelder(zeile, *teamRunner.Laeufer, formats);
    if (fld_ErgKatOffzExt->isChecked()) {
        WriteLaeuferErgebnis(zeile, teamRunner, formats);
        // Prints the runner's place in parentheses, to distinguish it from the team's.
        zeile.WriteFeld(InParentheses(IntFeldToRptStr(teamRunner.Laeufer->Ergebnis.Pl)),
                        Feld::Platz);
    }
    zeile.WriteList(teamRunner.Laeufer->IdNr);
}

static QString LaufzeitText(const TZwischenzeit& zeit, TWKZeitFormat format) {
    if (zeit.CodeZeit == Zeit::Keine) return MLText("-----");
    if (zeit.CodeZeit == Zeit::Credited) return MLText("Stempel_gewertet");
    return TWKZeit().Init(zeit.Laufzeit, format).RptText();
}

// Writes the runner, and below him his controls in as many columns as the layout has.
void TErgListForm::WriteLaeuferWithSplits(const TErgTeamRunner& teamRunner,
                                          const std::vector<TZwischenzeit>& zeiten) {
    const int perLine = ReportWriter.GetAnzReihenFelder(lyZwischenzeiten, Feld::Stempel);
    const int count = perLine > 0 ? int(zeiten.size()) : 0;
    const TWKZeitFormat format = ZeitFormat();
    if (count > 0) ReportWriter.WriteCondFF(1 + LinesOfSplits * ((count - 1) / perLine + 1));
    WriteLaeufer(teamRunner);
    for (int first = 0; first < count; first += perLine) {
        TReportFelder posten(ReportWriter, lyPosten);
        TReportFelder laufzeiten(ReportWriter, lyZwischenzeiten);
        TReportFelder teilzeiten(ReportWriter, lyZwischenzeiten);
        for (int i = first; i < std::min(count, first + perLine); ++i) {
            const TZwischenzeit& zeit = zeiten[i];
            const int spalte = i - first + 1;
            posten.WriteFeld(i == count - 1 ? MLText("Ziel")
                                            : QString("%1(%2)").arg(i + 1).arg(zeit.CodeNr),
                             Feld::CodeNr, spalte);
            laufzeiten.WriteFeld(LaufzeitText(zeit, format), Feld::Stempel, spalte);
            const QString mark = zeit.Teilzeit.Pl == 1 ? QString(RptMark::Bold) : QString();
            teilzeiten.WriteFeld(mark + zeit.Teilzeit.ZeitText(format), Feld::Stempel, spalte);
            teilzeiten.WriteFeld(mark + InParentheses(zeit.Teilzeit.PlatzText()),
                                 Feld::StempelPlatz, spalte);
        }
        for (TReportFelder* zeile : {&posten, &laufzeiten, &teilzeiten}) {
            zeile->WriteList(TReportZeile::Fortsetzung);
        }
    }
}

// --- Texts for the press ---

static QStringList BreakIntoLines(const QString& text, const TZNReportWriter& report,
                                  const TRptLabel& column) {
    constexpr double Usable = 0.94; // letters are a little wider on some printers
    const QFontMetricsF font(report.GetScreenFont(column.Font.value_or(report.DefaultFont)));
    const double width = (column.rgBreite - report.ColW) * Usable;
    QStringList lines;
    for (const QString& word : text.split(' ', Qt::SkipEmptyParts)) {
        if (lines.isEmpty() || font.horizontalAdvance(lines.last() + ' ' + word) > width) {
            lines += word;
        } else {
            lines.last() += ' ' + word;
        }
    }
    return lines;
}

// Writes a team like this: H21   3. OLG Altdorf 1, 1:35:00 (Anna Meier, Urs Huber)
void TErgListForm::WritePresse(const TErgStaffel& staffel) {
    QStringList names;
    for (const TErgLaeufer& laeufer : staffel.Laeufer) {
        if (PrintsLaeufer()) names += laeufer.Name;
    }
    const QString text =
        QString("%1. %2, %3 %4")
            .arg(staffel.Gesamt().PlatzText(), staffel.Staffel,
                 staffel.Gesamt().ZeitText(ZeitFormat()), InParentheses(names.join(", ")));
    const TRptLabelListe& layout = ReportWriter.RptLabelListe[lyRecord];
    const int column = layout.GetRptColumnIndex(Feld::Text);
    const QStringList lines =
        column < 0 ? QStringList{text} : BreakIntoLines(text, ReportWriter, layout[column]);
    for (int i = 0; i < lines.size(); ++i) {
        TReportFelder zeile(ReportWriter, lyRecord);
        if (i == 0) WriteStaffelFelder(zeile, staffel);
        zeile.WriteFeld(lines[i], Feld::Text);
        zeile.WriteList(i == 0 ? staffel.IdNr : TReportZeile::Fortsetzung);
    }
}

// --- Labels ---

void TErgListForm::DefineLabelFields() {
    TQVRptErgBaseForm::DefineLabelFields();
    DefineErgLabelFields(LabelLayout);
}

void TErgListForm::WriteLabelFields(int idNr) {
    ILabelFields& label = *LabelPrintout;
    const TListFormats formats = Formats();
    label.WriteFeld(WKTitel, Feld::Wettkampf);
    if (Liste.Content == eiStrecken) {
        const TErgTeamRunner teamRunner = Ergebnisse().FindLaeufer(idNr);
        if (!teamRunner.Laeufer) return;
        WriteStaffelFelder(label, *teamRunner.Staffel);
        WriteLaeuferFelder(label, *teamRunner.Laeufer, formats);
        WriteLaeuferErgebnis(label, teamRunner, formats);
    } else if (const TErgStaffel* staffel = Ergebnisse().FindStaffel(idNr)) {
        WriteStaffelFelder(label, *staffel);
        WriteStaffelErgebnis(label, *staffel, formats);
        int index = 0; // extra runners come after the runners of all legs
        for (const bool isXtra : {false, true}) {
            for (const TErgLaeufer& laeufer : staffel->Laeufer) {
                if (laeufer.Xtra == isXtra) WriteLaeuferFelder(label, laeufer, formats, ++index);
            }
        }
    }
}
