#include "courses/lists/BahnListForm.h"

#include "data/rules/courses/BahnPosten.h"
#include "reports/window/WithoutLabels.h"

TBahnListForm::TBahnListForm(QWidget* owner, const char* name, const QString& title, int reportId)
    : TListForm(owner, name, {.Title = title, .ReportId = reportId, .Help = 3150}) {
    HideLabels(*this);
    miExport->hide();
    miFormate->hide();
}

void TBahnListForm::DefineBahnAuswahl() {
    DefineTableAuswahl(Bahnen::Table, {.Key = Bahnen::BahnNr, .SortBy = {Bahnen::BahnNr}},
                       {{Bahnen::BahnNr, "Nr", 60}, {Bahnen::Bez, "Bezeichnung", 240}});
}

void TBahnListForm::WriteTotal(const QString& text, const QString& count) {
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(MLText(text) + ' ' + count);
    ReportWriter.WriteLeer();
}

void WriteColumnSeries(TReportFelder& zeile, const QStringList& texts, int feldId) {
    for (int i = 0; i < texts.size(); ++i) zeile.WriteFeld(texts[i], feldId, i + 1);
}

void ClearPostenHeadersUnlessCustom(TZNReportWriter& report, int line) {
    for (int i = 1; i <= MaxTeilPosten; ++i) {
        if (report.IsDefaultHeader(line, Feld::Posten, i)) {
            report.UpdateRptColumnHeader(line, {}, Feld::Posten, i);
        }
    }
}
