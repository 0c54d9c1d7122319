#include "entries/lists/Quittungen.h"

#include "data/competition/QVWKDaten.h"
#include "entries/lists/QVRptMldMeldungenBase.h"
#include "framework/controls/AddControls.h"
#include "framework/dialogs/ZNNummernDlg.h"

#include <QScopedValueRollback>

// --- The lines of a bill ---

namespace {

struct TRechnungLine {
    TFeld Column;
    QString Text;
    TCents Betrag;
};

std::vector<TRechnungLine> RechnungLines(const TRechnung& rechnung) {
    std::vector<TRechnungLine> lines{{Feld::Staffel, MLText("Startgeld"), rechnung.Startgeld}};
    const auto add = [&](TFeld column, const QString& name, const TRechnungItem& posten) {
        if (posten.Anzahl == 0) return;
        lines.push_back({column, QString::number(posten.Anzahl) + " x " + name, posten.Betrag});
    };
    add(Feld::Staffel, MLText(MietChipText), rechnung.MietChips);
    for (int i = 0; i < AnzSondergelder; ++i) {
        add(Feld::Name, AktWK()->SondergeldName[i], rechnung.Sondergeld[i]);
    }
    lines.push_back({Feld::Staffel, MLText("Summe"), rechnung.Summe()});
    lines.push_back({Feld::Staffel, MLText("Bezahlt"), rechnung.Bezahlt});
    lines.push_back({Feld::Staffel, MLText("Offener Betrag"), rechnung.OpenBetrag()});
    return lines;
}

} // namespace

void WriteRechnung(TZNReportWriter& report, const TRechnung& rechnung) {
    for (const auto& [column, text, betrag] : RechnungLines(rechnung)) {
        TReportFelder zeile(report, 1);
        zeile.WriteFeld(text, column);
        zeile.WriteFeld(BetragText(betrag), Feld::Startgeld);
        zeile.WriteList(TReportZeile::KeinSatz);
    }
}

int CountRechnungLines(const TRechnung& rechnung) {
    return static_cast<int>(RechnungLines(rechnung).size());
}

void WriteMietChipBetrag(ILabelFields& zeile, const TMldStaffel& staffel) {
    const TRechnungItem mieten = StaffelRechnung(staffel, *AktWK()).MietChips;
    if (mieten.Anzahl > 0) zeile.WriteFeld(BetragText(mieten.Betrag), Feld::MietChip);
}

// --- Blank receipts ---

TLeereQuittungen::TLeereQuittungen(TBaseReportForm& form)
    : miQuittungLeer(AddMenuItem(form.mnReportMenue, "miQuittungLeer", "Leere Quittungen",
                                 "Leere Quittungen drucken", {ImageModul().imlReportButtons, 3},
                                 [this] { miQuittungLeerClick(); })),
      form_(form) {}

void TLeereQuittungen::miQuittungLeerClick() {
    {
        const TFormPtr dialog(
            CreateForm<TZNNummernForm>(&form_, "Drucke leere Quittungen",
                                       "Geben Sie die gewuenschte Anzahl an:", AnzLeereLabels));
        dialog->maxWert = 9;
        dialog->fld_Nummer->MaxLength = 2;
        dialog->fld_Nummer->setToolTip({});
        if (dialog->ShowModal() != mrOk || !dialog) return;
        AnzLeereLabels = dialog->fld_Nummer->Value().toInt();
    }
    if (AnzLeereLabels == 0) return;
    form_.RebuildAndRun([this](TBaseReportForm& form) {
        const QScopedValueRollback printing(PrintingLeereLabels, true);
        const QScopedValueRollback titel(form.ReportWriter.ListTitel, MLText("Leere Quittungen"));
        form.DoLabels();
    });
}

bool TLeereQuittungen::WriteLabels(const std::function<void(ILabelPrint&)>& fill) const {
    constexpr int Dots = 50;
    if (!PrintingLeereLabels) return false;
    ILabelPrint& label = *form_.LabelPrintout;
    for (int i = 0; i < AnzLeereLabels; ++i) {
        label.WriteNewLabel();
        label.WriteFeldtextAll(QString(". ").repeated(Dots));
        label.DeleteFields(Feld::Wettkampf);
        label.WriteFeld(form_.WKTitel, Feld::Wettkampf);
        if (fill) fill(label);
    }
    return true;
}
