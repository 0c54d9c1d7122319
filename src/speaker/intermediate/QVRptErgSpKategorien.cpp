/*
 * Prints the intermediate results of the selected classes and legs, and holds the choice of which
 * teams to list. For each build, BeforeWrite() reads the race once, WriteRecord() computes and
 * prints one group at a time, and AfterWrite() fits the columns to what all groups needed and
 * stores the chosen columns. The computed results stay in results_ until the next build, and
 * listedRunners_ points into them, so the two are cleared together. The settings of the group box
 * pass through Options() into the computation.
 */
#include "speaker/intermediate/QVRptErgSpKategorien.h"

#include "data/competition/QVWKDaten.h"
#include "framework/controls/AddControls.h"
#include "framework/formats/ReportValues.h"
#include "framework/formats/RptFontStyle.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "reports/window/WithoutLabels.h"
#include "results/window/ErgFelder.h"
#include "speaker/race/RaceTables.h"

namespace {

constexpr auto Section = "Display"; // of the settings
enum TWieviele { wvAlle, wvGewertete, wvErste };
constexpr int UsualErgAnz = 10;

constexpr int lyTeam = 1, lyKatTx = 3;
constexpr int LinesKeptWithHeader = 6;
constexpr int LinesBetweenGroups = 3;
constexpr int WholeName = 650; // tenths of a millimetre, for forty letters

} // namespace

TQVRptErgSpKategorienForm::TQVRptErgSpKategorienForm(QWidget* owner, const char* name,
                                                     int reportCode)
    : TQVRptErgBaseForm(owner, name, reportCode) {
    SetListInfo({.Title = "Zwischenergebnis nach Kategorien", .Help = 6120});
    IsProvisional = true;
    HideLabels(*this);
    gb_Staffeln->hide();
    fld_AutoLabels->setEnabled(false);
    fld_AutoPDFLabel->setEnabled(false);

    gb_Wieviele = AddGroup(gb_Settings, "gb_Wieviele", "Wieviele Staffeln?");
    rb_Alle = AddRadioButton(gb_Wieviele, "rb_Alle", "Alle");
    rb_Gewertete = AddRadioButton(gb_Wieviele, "rb_Gewertete", "Nur gewertete");
    rb_Erste = AddRadioButton(gb_Wieviele, "rb_Erste", "Nur die ersten");
    auto* count = new QHBoxLayout;
    gb_Wieviele->Items->addLayout(count);
    fld_ErgAnz = AddControl<TZNIntegerEdit>(count, "fld_ErgAnz");
    fld_ErgAnz->setFixedWidth(60);
    fld_ErgAnz->MinValue = 1;
    fld_ErgAnz->MaxValue = 9999;
    count->addWidget(new TZNLabel("pro Kategorie"), 1);
    fld_KeineNAng = AddCheckbox(gb_Wieviele, "fld_KeineNAng", "keine N Ang");
    rb_Gewertete->setChecked(true);
    fld_KeineNAng->setChecked(true);
    for (TZNRadioButton* button : {rb_Alle, rb_Gewertete, rb_Erste}) {
        button->OnClick = [this] { EnableWievieleFields(); };
    }

    DefineAuswahl();
    BuildControlsPanel();

    xmlListenTyp = "ResultList";
    xmlxtHeader = "ClassResult";
    ReportWriter.AllowXML3 = true;
}

// --- Settings ---

void TQVRptErgSpKategorienForm::ReadSettings() {
    TQVRptErgBaseForm::ReadSettings();
    // isHidden() also answers correctly before the window is shown, when isVisible() would be
    // false for every control.
    if (gb_Wieviele->isHidden()) return;
    const IniFile ini(ReportIniDateiName);
    // A missing or unknown type selects rb_Alle, which replaces the constructor's choice of
    // rb_Gewertete.
    const int type = ini.ReadInteger(Section, "Type", wvAlle);
    (type == wvGewertete ? rb_Gewertete : type == wvErste ? rb_Erste : rb_Alle)->setChecked(true);
    // The file stores the opposite of the checkbox: ShowDns true means that fld_KeineNAng is
    // unchecked.
    fld_KeineNAng->setChecked(!ini.ReadBool(Section, "ShowDns", true));
    fld_ErgAnz->SetValue(ini.ReadInteger(Section, "Number", UsualErgAnz));
}

void TQVRptErgSpKategorienForm::WriteSettings() {
    TQVRptErgBaseForm::WriteSettings();
    if (gb_Wieviele->isHidden()) return;
    IniFile ini(ReportIniDateiName);
    ini.WriteInteger(Section, "Type",
                     rb_Gewertete->isChecked() ? wvGewertete
                     : rb_Erste->isChecked()   ? wvErste
                                               : wvAlle);
    ini.WriteBool(Section, "ShowDns", !fld_KeineNAng->isChecked());
    // An empty field leaves the stored number as it is.
    if (!fld_ErgAnz->IsNull()) ini.WriteInteger(Section, "Number", fld_ErgAnz->Value().toInt());
    ini.Save();
}

void TQVRptErgSpKategorienForm::AfterShow() {
    TQVRptErgBaseForm::AfterShow();
    // Matches the fields to the button that the settings have chosen, since only a click calls
    // this otherwise.
    EnableWievieleFields();
}

void TQVRptErgSpKategorienForm::EnableWievieleFields() {
    // The checkbox has an effect only with rb_Alle, because the other two set OnlyOK, which drops
    // every team with a result code anyway.
    fld_KeineNAng->setEnabled(rb_Alle->isChecked());
    fld_ErgAnz->setEnabled(rb_Erste->isChecked());
}

TIntermediateOptions TQVRptErgSpKategorienForm::Options() const {
    TIntermediateOptions options{.OnlyOK = !rb_Alle->isChecked(),
                                 .WithNAng = !fld_KeineNAng->isChecked(),
                                 .NotstartAmEnde = fld_NotstartAmEnde->isChecked()};
    // With rb_Erste and an empty number, LastPlace stays unset and the list is not cut.
    if (rb_Erste->isChecked() && !fld_ErgAnz->IsNull()) {
        options.LastPlace = fld_ErgAnz->Value().toInt();
    }
    return options;
}

// --- Building ---

void TQVRptErgSpKategorienForm::SetErgListTitel() {
    ReportWriter.ListTitel = MLText("Zwischenergebnis");
}

// Removes the names of controls from the column headers, because each group prints its own.
void TQVRptErgSpKategorienForm::AdjustColumnHeaders() {
    for (int column = 1; column <= MaxRadioColumns; ++column) {
        ReportWriter.StripRptSerienColumnHeader(lyTeam, Feld::StempelPlatz, column);
    }
}

// Hides the columns of controls that no group has, and uses their width for the names.
void TQVRptErgSpKategorienForm::FitColumnsToUsedControls() {
    // The largest number of controls in a group. Groups without a printed row count too, because
    // WriteRecord() stores their result before it returns.
    qsizetype used = 0;
    for (const auto& [group, result] : results_) {
        used = std::max(used, result.Columns.Codes().size());
    }
    TRptLabelListe& liste = ReportWriter.RptLabelListe[lyTeam];
    const auto places = [&] {
        std::vector<std::pair<int, int>> all;
        for (const TRptLabel& column : liste) all.emplace_back(column.XPos, column.Breite);
        return all;
    };
    // Each fitting starts from the unfitted layout. Fitting an already fitted list would keep
    // columns hidden that a group needs now.
    if (places() != fittedPlaces_) storedColumns_ = liste; // the layout was read again
    liste = storedColumns_;

    int room = 0;
    std::vector<TRptLabel*> names;
    for (TRptLabel& column : liste) {
        if (!column.ShowField) continue;
        const bool isControl =
            column.FeldId == Feld::Stempel || column.FeldId == Feld::StempelPlatz;
        // With used = 3, the columns 4 and up are hidden and their widths added up.
        if (isControl && column.SerienIndex > used) {
            column.ShowField = false;
            room += column.Breite;
        } else if (column.FeldId == Feld::Staffel || column.FeldId == Feld::Name) {
            names.push_back(&column);
        }
    }
    for (TRptLabel* name : names) {
        // Shares the room equally, up to WholeName, but never narrows a column. With room 300 and
        // two names, 400 becomes 550, 550 stops at 650, and 700 stays 700.
        const int newWidth = std::min(WholeName, name->Breite + room / int(names.size()));
        name->Breite = std::max(name->Breite, newWidth);
    }
    if (room > 0) liste.CalculateXPos();
    // Taken after CalculateXPos(), so that the next build recognizes this layout as its own.
    fittedPlaces_ = places();
    ReportWriter.CalcSizes();
}

void TQVRptErgSpKategorienForm::BeforeWrite() {
    TQVRptErgBaseForm::BeforeWrite();
    ReportWriter.HTMLColorZeile[lyTeam] = false;
    listedRunners_.clear();
    results_.clear();
    race_ = TRaceTables(*AktWK()).Read(
        {.IsProvisional = true, .NameLayout = fld_NameLayout->NameLayout(), .Details = true});
}

void TQVRptErgSpKategorienForm::WriteRecord(int groupId, TGridRecord row) {
    // Undoes GroupId(): 1203 is class 12, leg 3.
    const int katNr = groupId / LegsInGroupId;
    const TRaceKat* const kat = race_.Kat(katNr);
    if (!kat) return;
    // A std::map keeps its elements in place when others are added, so the pointers that
    // WriteRow() takes into this result stay valid while the following groups are written.
    const TIntermediateResult& result = results_[groupId] = ComputeIntermediateResult(
        race_, *kat, groupId % LegsInGroupId, RadioControlColumnsOf(row), Options());
    if (result.AnzShown == 0) return;

    WriteGroupHeader(*kat, result);
    for (int i = 0; i < std::ssize(result.Rows); ++i) {
        // Separates the ranked teams from the rest. No blank line is written before the first row
        // if no team is ranked, or after the last if all are.
        if (i > 0 && i == result.AnzRanked) ReportWriter.WriteLeer();
        WriteRow(result, result.Rows[i]);
    }
    for (int i = 0; i < LinesBetweenGroups; ++i) ReportWriter.WriteLeer();
}

void TQVRptErgSpKategorienForm::WriteGroupHeader(const TRaceKat& kat,
                                                 const TIntermediateResult& result) {
    ++AnzRptKat;
    const bool hasText = !kat.KatTx.isEmpty() && ReportWriter.RptLineisVisible(lyKatTx);
    // The class text takes one more line, so 6 becomes 7.
    ReportWriter.WriteCondFF(LinesKeptWithHeader + hasText);

    TReportFelder header(ReportWriter, TReportFelder::Header);
    // AnzShown ignores the limit on places, so a list cut to 10 teams can show (12/15).
    const QString count = QString("  (%1/%2)").arg(result.AnzShown).arg(result.AnzInKat);
    header.WriteFeld(QString::number(kat.KatNr), Feld::KatNr);
    header.WriteFeld((kat.KatLang.isEmpty() ? kat.KatKurz : kat.KatLang) + count, Feld::KatLang);
    header.WriteFeld(kat.KatKurz + count, Feld::KatKurz);
    header.WriteFeld(MLText("QV_Strecke") + "  " + QString::number(result.LNr), Feld::LNr);
    header.WriteFeld(MLText("RptErg_Stand") + ": " + ZeitStr, Feld::Zeit);
    header.WriteList(GroupId(kat.KatNr, result.LNr));

    if (hasText) {
        TReportFelder text(ReportWriter, lyKatTx);
        text.WriteFeld(kat.KatTx, Feld::KatTx);
        text.WriteList(TReportZeile::KeinSatz);
    }
    TReportFelder heads(ReportWriter, lyTeam);
    const QList<int> codes = result.Columns.Codes();
    for (int i = 0; i < codes.size(); ++i) {
        // Writes "Ziel", because the finish's label is too long for a column of times.
        heads.WriteFeld(codes[i] == ZielCodeNr ? MLText("Ziel") : result.Columns.Labels[i],
                        Feld::Stempel, i + 1);
    }
    heads.WriteList(TReportZeile::KeinSatz);
    ReportWriter.WriteLeer();
}

void TQVRptErgSpKategorienForm::WriteRow(const TIntermediateResult& result,
                                         const TIntermediateRow& row) {
    // Both ids were taken from race_ when the result was computed, so race_ must not be read again
    // before the rows are written.
    const TRaceTeam& staffel = *race_.Team(row.StIdNr);
    const TRaceRunner& laeufer = *staffel.RunnerById(row.IdNr);
    // A runner listed in two groups keeps the later entry.
    listedRunners_[row.IdNr] = {&result, &row};
    const auto mark = [&](int column) {
        return column == result.Columns.SortIndex ? QString(RptMark::Bold) : QString();
    };
    TReportFelder zeile(ReportWriter, lyTeam);
    WriteStaffelFelder(zeile, staffel);
    WriteLaeuferFelder(zeile, laeufer);
    zeile.WriteFeld(laeufer.KombiText(), Feld::Kombi);
    zeile.WriteFeld(mark(0) + row.Gesamt.ZeitText(ZeitFormat()), Feld::Zeit);
    zeile.WriteFeld(mark(0) + row.Gesamt.PlatzText(), Feld::Platz);
    // An asterisk marks a place if its time includes the wait for a mass restart.
    const QString waited = staffel.UsedNotstartUpTo(result.LNr) ? "*" : "";
    const QList<int> codes = result.Columns.Codes();
    for (int column = 1; column <= std::ssize(row.Controls); ++column) {
        const TErgWert& zeit = row.Column(column);
        // The finish gets no asterisk, because a placed team's time there is its total and not the
        // elapsed time of the clock.
        const bool isClock = zeit.Pl > 0 && codes[column - 1] != ZielCodeNr;
        zeile.WriteFeld(mark(column) + zeit.ZeitText(ZeitFormat()), Feld::Stempel, column);
        zeile.WriteFeld(mark(column) + (isClock ? waited : "") + zeit.PlatzText(),
                        Feld::StempelPlatz, column);
    }
    zeile.WriteList(row.IdNr);
}

void TQVRptErgSpKategorienForm::AfterWrite() {
    TQVRptErgBaseForm::AfterWrite();
    // Needs the results of all groups, so it can't run earlier.
    FitColumnsToUsedControls();
    // Shows the list even if the chosen columns can't be stored. The next refresh tries again.
    try {
        SaveSpResultCfg();
    } catch (const EFileError&) {
        // The bare throw passes on the EFileError being handled, so it has to run inside this
        // catch block.
        if (!IsUnattended()) Guarded([] { throw; });
    }
    // Leaves the focus alone while the columns of a row are being edited.
    if (ControlsPanel->isHidden() && tvReportAuswahl->RowCount() > 0) tvReportAuswahl->FocusRow(0);
}
