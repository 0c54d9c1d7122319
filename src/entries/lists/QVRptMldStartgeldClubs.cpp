#include "entries/lists/QVRptMldStartgeldClubs.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/AdressExport.h"
#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "data/schema/OLTables.h"
#include "framework/formats/ReportValues.h"
#include "framework/formats/RptFontStyle.h"
#include "reports/window/ChosenLabels.h"
#include "reports/window/MailItems.h"

namespace {

constexpr int SummaryLine = 2;
constexpr int MailCode = 2010210;

// Receipts and exports contain the rented cards first, then the extra fees.
QStringList ChipAndSondergeldNames() {
    QStringList namen{MLText(MietChipText)};
    for (const QString& name : AktWK()->SondergeldName) namen += name;
    return namen;
}

std::vector<TRechnungItem> ChipAndSondergeldItems(const TRechnung& rechnung) {
    std::vector<TRechnungItem> posten{rechnung.MietChips};
    for (const TRechnungItem& each : rechnung.Sondergeld) posten.push_back(each);
    return posten;
}

// Writes the names of the items on a blank receipt. Leaves out extra fees without a price, since
// people fill them in by hand.
void WriteItemNames(ILabelFields& label) {
    const QStringList namen = ChipAndSondergeldNames();
    label.WriteFeld(namen[0], Feld::SondergeldName, 1);
    for (int i = 0; i < AnzSondergelder; ++i) {
        if (AktWK()->SondergeldPreis[i] == 0) continue;
        label.WriteFeld(namen[i + 1], Feld::SondergeldName, i + 2);
    }
}

} // namespace

TQVRptMldStartgeldClubsForm::TQVRptMldStartgeldClubsForm(QWidget* owner)
    : TQVRptMldMeldungenClubsForm(
          owner, "QVRptMldStartgeldClubsForm",
          {.Title = "Startgelder nach Vereinen", .ReportId = 2010010, .LabelId = 2010010}) {
    rpt_ztLabel = rpt_ztExport = ztHeader;
    DefineEMailMenu(*this, MailCode);
}

void TQVRptMldStartgeldClubsForm::BeforeWrite() {
    gesamt_ = {};
}

// --- Statements ---

void TQVRptMldStartgeldClubsForm::WriteRecord(int clubNr, TGridRecord) {
    constexpr int TeamsKept = 5, LinesOfHeader = 2;
    const TMldClub* const club = Meldungen().FindClub(clubNr);
    if (!club) return;
    // Also lists a club that has paid and then withdrawn its teams, since it gets the money back.
    const TRechnung rechnung = ClubRechnung(*club, *AktWK());
    if (club->Staffeln.empty() && rechnung.Summe() == 0 && rechnung.Bezahlt == 0) return;
    const int count = static_cast<int>(club->Staffeln.size());
    ReportWriter.WriteCondFF(std::min(count, TeamsKept) + LinesOfHeader);
    BuildClubHeader(*club).WriteList(clubNr);
    ReportWriter.WriteLeer();
    int lfdNr = 0;
    for (const TMldStaffel* staffel : club->Staffeln) WriteStaffel(*staffel, ++lfdNr);
    ReportWriter.WriteLeer();

    ReportWriter.WriteCondFF(CountRechnungLines(rechnung));
    WriteRechnung(ReportWriter, rechnung);
    for (int i = 0; i < 3; ++i) ReportWriter.WriteLeer();
    gesamt_ += rechnung;
}

void TQVRptMldStartgeldClubsForm::WriteTeamLine(TReportFelder& zeile, const TMldStaffel& staffel,
                                                int lfdNr) {
    TQVRptMldMeldungenClubsForm::WriteTeamLine(zeile, staffel, lfdNr);
    WriteMietChipBetrag(zeile, staffel);
}

// --- The summary ---

void TQVRptMldStartgeldClubsForm::WriteSummaryLine(const QString& text,
                                                   std::optional<TCents> betrag, int number) {
    TReportFelder zeile(ReportWriter, SummaryLine);
    zeile.WriteFeld(IntFeldToRptStr(number), Feld::LfdNr);
    zeile.WriteFeld(text, Feld::SondergeldName);
    if (betrag) zeile.WriteFeld(BetragText(*betrag), Feld::Summe);
    zeile.WriteList(TReportZeile::KeinSatz);
}

// The summary has its own header, so that it isn't part of the last club's statement.
void TQVRptMldStartgeldClubsForm::AfterWrite() {
    if (!ReportWriter.SeitenTrennen) ReportWriter.WriteFF();
    WriteHeader(TReportZeile::KeinSatz);
    WriteSummaryLine(RptMark::Bold + MLText("Zusammenfassung"), {});
    ReportWriter.WriteLeer();
    WriteSummaryLine(MLText("Startgeld"), gesamt_.Startgeld);
    if (gesamt_.MietChips.Anzahl > 0)
        WriteSummaryLine(MLText(MietChipText), gesamt_.MietChips.Betrag);
    for (int i = 0; i < AnzSondergelder; ++i) {
        const auto& [anzahl, betrag] = gesamt_.Sondergeld[i];
        if (anzahl > 0) WriteSummaryLine(AktWK()->SondergeldName[i], betrag, i + 1);
    }
    ReportWriter.WriteLeer();
    WriteSummaryLine(MLText("Summe"), gesamt_.Summe());
    WriteSummaryLine(MLText("Bezahlt"), gesamt_.Bezahlt);
    WriteSummaryLine(MLText("Offener Betrag"), gesamt_.OpenBetrag());
    ReportWriter.WriteLeer();
}

// --- Receipts ---

void TQVRptMldStartgeldClubsForm::DefineLabelFields() {
    LabelLayout.InsertCommonFeldDef();
    LabelLayout.InsertFeldDefs({Feld::Num1.As("Club_Num1"), Feld::Num2.As("Club_Num2"),
                                Feld::Text1.As("Club_Text1"), Feld::Text2.As("Club_Text2"),
                                Feld::SondergeldName, Feld::Sondergeld, Feld::Summe, Feld::Bezahlt,
                                Feld::Startgeld, Feld::Offen});
    ClubLabelFields(LabelLayout);
    AdressLabelFields(LabelLayout);
}

void TQVRptMldStartgeldClubsForm::WriteLabels() {
    const auto nameItems = [](ILabelPrint& label) {
        label.DeleteFields(Feld::SondergeldName);
        WriteItemNames(label);
    };
    if (Quittungen.WriteLabels(nameItems)) return;
    const TChosenLabels clubs(*this, [](int clubNr) { return clubNr != VakantClubNr; });
    TQVRptMldMeldungenClubsForm::WriteLabels();
}

void TQVRptMldStartgeldClubsForm::WriteLabelFields(int clubNr) {
    ILabelPrint& label = *LabelPrintout;
    label.WriteFeld(WKTitel, Feld::Wettkampf);
    const TMldClub* const club = Meldungen().FindClub(clubNr);
    if (!club) return;
    if (ClubLabelLoad(label, clubNr, ClubDB)) {
        AdressLabelLoad(label, ClubDB.FieldByName(Club::AdressIdNr(1)).Value(), &AdressDB, 0,
                        Formats().NameLayout);
    } else {
        label.WriteFeld(club->Ort, Feld::Verein);
    }
    label.WriteFeld(IntFeldToRptStrNull(club->Num1), Feld::Num1);
    label.WriteFeld(IntFeldToRptStrNull(club->Num2), Feld::Num2);
    label.WriteFeld(club->Text1, Feld::Text1);
    label.WriteFeld(club->Text2, Feld::Text2);

    const TRechnung rechnung = ClubRechnung(*club, *AktWK());
    const QStringList namen = ChipAndSondergeldNames();
    int index = 0;
    for (const TRechnungItem& posten : ChipAndSondergeldItems(rechnung)) {
        const QString& name = namen[index++];
        if (posten.Anzahl == 0) continue;
        label.WriteFeld(name, Feld::SondergeldName, index);
        label.WriteFeld(BetragText(posten.Betrag), Feld::Sondergeld, index);
    }
    label.WriteFeld(BetragText(rechnung.Summe()), Feld::Summe);
    label.WriteFeld(BetragText(rechnung.Startgeld), Feld::Startgeld);
    label.WriteFeld(BetragText(rechnung.Bezahlt), Feld::Bezahlt);
    label.WriteFeld(BetragText(rechnung.OpenBetrag()), Feld::Offen);
}

// --- CSV ---

QString TQVRptMldStartgeldClubsForm::GetCSVHeader() {
    QString header =
        AktWK()->InitCSVLabel("0006") + ClubCSVLabel(false) + CSVLabels({"Startgeld", "Bezahlt"});
    for (const QString& name : ChipAndSondergeldNames())
        header += CSVLabels({"Anz"}) + CSVTextColumns({name});
    return header;
}

QString TQVRptMldStartgeldClubsForm::GetCSVRecord(int clubNr) {
    const TMldClub* const club = Meldungen().FindClub(clubNr);
    if (!club) return "???";
    const TRechnung rechnung = ClubRechnung(*club, *AktWK());
    QString line =
        AktWK()->InitCSVLine() + ClubCSVLine(clubNr, ClubDB, nullptr, false) +
        CSVTextColumns({ExportBetragText(rechnung.Startgeld), ExportBetragText(rechnung.Bezahlt)});
    for (const auto& [anzahl, betrag] : ChipAndSondergeldItems(rechnung)) {
        line +=
            CSVValueColumns({QString::number(anzahl)}) + CSVTextColumns({ExportBetragText(betrag)});
    }
    return line;
}
