#include "startlists/checks/QVRptStlErstellenKat.h"

TQVRptStlErstellenKatForm::TQVRptStlErstellenKatForm(QWidget* owner)
    : TStartPlanListForm(
          owner, "QVRptStlErstellenKatForm",
          {.Title = "Startliste erstellen - Uebersicht", .ReportId = 4070002, .Help = 4070},
          {Kat::StartNr1, "1. Startnr", 80}) {
    Line(1).Add({
        {Feld::Anzahl, [this] { return QString::number(AktKat().CountTeams()); }},
        {Feld::StartNr, [this] { return StartNrRangeText(); }},
    });
}

QString TQVRptStlErstellenKatForm::StartNrRangeText() const {
    const TStartKat& kat = AktKat();
    if (kat.Teams.empty() || !kat.StartNr1) return {};
    return QString("%1 - %2").arg(*kat.StartNr1).arg(*kat.StartNr1 + kat.CountTeams() - 1);
}
