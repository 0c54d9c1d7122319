#include "entries/lists/QVRptMldStartgeld.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/names/LookupTexts.h"
#include "framework/formats/ReportValues.h"
#include "framework/formats/RptFontStyle.h"
#include "reports/window/WithoutLabels.h"

#include <QScopeGuard>

namespace {

constexpr int PriceLine = 2;

void WriteChipAndSondergeldCounts(TReportFelder& zeile, const TRechnung& rechnung) {
    zeile.WriteFeld(QString::number(rechnung.MietChips.Anzahl), Feld::MietChip);
    for (int i = 0; i < AnzSondergelder; ++i) {
        zeile.WriteFeld(QString::number(rechnung.Sondergeld[i].Anzahl), Feld::Anzahl, i + 1);
    }
}

void WriteSums(TReportFelder& zeile, const TRechnung& rechnung, const QString& mark = {}) {
    zeile.WriteFeld(mark + BetragText(rechnung.MietChipsAndSondergeld()), Feld::Sondergeld);
    zeile.WriteFeld(mark + BetragText(rechnung.Startgeld), Feld::Startgeld);
    zeile.WriteFeld(mark + BetragText(rechnung.Summe()), Feld::Summe);
    zeile.WriteFeld(mark + BetragText(rechnung.Bezahlt), Feld::Bezahlt);
    zeile.WriteFeld(mark + BetragText(rechnung.OpenBetrag()), Feld::Offen);
}

} // namespace

TQVRptMldStartgeldForm::TQVRptMldStartgeldForm(QWidget* owner)
    : TQVRptMldMeldungenClubsForm(owner, "QVRptMldStartgeldForm",
                                  {.Title = "Startgelder - Uebersicht", .ReportId = 2010009}) {
    resize(1180, height());
    InitSubIndexes({});
    HideLabels(*this);
    miExport->setEnabled(false);
    miSendEMails->setEnabled(false);
    HidePricesDuringClick(*miLayout);
    HidePricesDuringClick(*miAddLayout);
}

// --- The heads ---

// A click on `item` stores the layout. The row with the prices isn't part of the layout, so the row
// is removed during the click.
void TQVRptMldStartgeldForm::HidePricesDuringClick(TZNMenuItem& item) {
    item.OnClick = [this, click = item.OnClick] {
        const QPointer<QWidget> alive = this;
        ReportWriter.RptLabelListe[PriceLine] = {};
        const auto restore = qScopeGuard([&] {
            if (alive) Guarded([this] { ZoomChanged(); });
        });
        click();
    };
}

void TQVRptMldStartgeldForm::AdjustColumnHeaders() {
    const TQVWKDaten& wk = *AktWK();
    TRptLabelListe& prices = ReportWriter.RptLabelListe[PriceLine];
    prices = ReportWriter.RptLabelListe[1];
    for (TRptLabel& column : prices) {
        column.Caption.clear();
        column.LabelText.clear();
    }
    const auto showPrice = [&](double preis, TFeld feld, int index) {
        prices.UpdateRptColumnHeader(MLText("á_per") + ' ' + BetragFeldToRptStr(preis), feld,
                                     index);
    };
    showPrice(wk.MietChipPreis, Feld::MietChip, 0);
    for (int i = 0; i < AnzSondergelder; ++i) {
        ReportWriter.UpdateRptColumnHeader(1, wk.SondergeldName[i], Feld::Anzahl, i + 1);
        showPrice(wk.SondergeldPreis[i], Feld::Anzahl, i + 1);
    }
    ReportWriter.ShowRptLabel(PriceLine);
}

// --- Lines ---

void TQVRptMldStartgeldForm::WriteRecord(int clubNr, TGridRecord) {
    const TMldClub* const club = Meldungen().FindClub(clubNr);
    if (!club) return;
    const std::pair<TFeld, QString> felder[]{
        {Feld::ClubNr, club->NrText()},
        {Feld::Verein, FormatClubAbkOrt(club->Ort, club->Abk)},
        {Feld::Ort, club->Ort},
        {Feld::Abk, club->Abk},
        {Feld::Nat, club->Nat},
        {Feld::ClubOrt, club->ClubOrt},
        {Feld::Region, club->Region},
        {Feld::Num1, IntFeldToRptStrNull(club->Num1)},
        {Feld::Num2, IntFeldToRptStrNull(club->Num2)},
        {Feld::Text1, club->Text1},
        {Feld::Text2, club->Text2},
    };
    const TRechnung rechnung = ClubRechnung(*club, *AktWK());
    TReportFelder zeile(ReportWriter, 1);
    for (const auto& [feld, text] : felder) zeile.WriteFeld(text, feld);
    WriteChipAndSondergeldCounts(zeile, rechnung);
    WriteSums(zeile, rechnung);
    zeile.WriteList(clubNr);
    gesamt_ += rechnung;
}

void TQVRptMldStartgeldForm::AfterWrite() {
    ReportWriter.WriteCondFF(4);
    ReportWriter.WriteLeer();
    TReportFelder counts(ReportWriter, 1);
    WriteChipAndSondergeldCounts(counts, gesamt_);
    counts.WriteList(TReportZeile::KeinSatz);
    ReportWriter.WriteLeer();

    const QString bold = RptMark::Bold;
    TReportFelder amounts(ReportWriter, 1);
    for (const TFeld feld : {Feld::Ort, Feld::Verein})
        amounts.WriteFeld(bold + MLText("Gesamt"), feld);
    amounts.WriteFeld(bold + BetragText(gesamt_.MietChips.Betrag), Feld::MietChip);
    for (int i = 0; i < AnzSondergelder; ++i) {
        amounts.WriteFeld(bold + BetragText(gesamt_.Sondergeld[i].Betrag), Feld::Anzahl, i + 1);
    }
    WriteSums(amounts, gesamt_, bold);
    amounts.WriteList(TReportZeile::KeinSatz);
    ReportWriter.WriteLeer();
}
