#include "startlists/checks/QVRptStlOrganisationKat.h"

TQVRptStlOrganisationKatForm::TQVRptStlOrganisationKatForm(QWidget* owner)
    : TStartPlanListForm(owner, "QVRptStlOrganisationKatForm",
                         {.Title = "Startlisten-Organisation", .ReportId = 4010001, .Help = 4010},
                         {Kat::BahnNr(1), "Bahn 1. Laeufer", 130}) {
    TZNGridColumn& bahn = tvReportAuswahl->Column(Kat::BahnNr(1));
    bahn.Alignment = Qt::AlignLeft;
    bahn.OnGetDisplayText = [this, &bahn](TGridRecord row, QString& text) {
        const int nr = tvReportAuswahl->Value(row, bahn).toInt();
        text = bahnen_.value(nr, nr > 0 ? "??? " + QString::number(nr) : QString());
    };
    Line(1).Add({
        {Feld::Anzahl, [this] { return QString::number(AktKat().CountEntered()); }},
        {Feld::BahnBez, [this] { return bahnen_.value(AktKat().BahnNr1.toInt()); }},
    });
}

void TQVRptStlOrganisationKatForm::ReadBahnNames() {
    bahnen_ = ReadNames(Bahnen::Table, Bahnen::BahnNr, Bahnen::Bez);
}

void TQVRptStlOrganisationKatForm::FillAuswahl() {
    ReadBahnNames();
    TStartPlanListForm::FillAuswahl();
}

void TQVRptStlOrganisationKatForm::BeforeWrite() {
    TStartPlanListForm::BeforeWrite();
    ReadBahnNames();
    StartZAnz = 0;
}

void TQVRptStlOrganisationKatForm::AfterKatLine() {
    StartZAnz += AktKat().CountPlanned();
}

void TQVRptStlOrganisationKatForm::AfterGroup() {
    TReportFelder sum(ReportWriter, 1);
    sum.WriteFeld(QString::number(std::exchange(StartZAnz, 0)), Feld::Anzahl);
    sum.WriteList(TReportZeile::KeinSatz);
}
