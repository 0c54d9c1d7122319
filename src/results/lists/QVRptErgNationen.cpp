#include "results/lists/QVRptErgNationen.h"

static constexpr auto Gebiet = "Gebiet"; // the field of the selection

TQVRptErgNationenForm::TQVRptErgNationenForm(QWidget* owner, int reportCode)
    : TErgListForm(owner, "QVRptErgNationenForm", reportCode),
      isRegionen_(reportCode == ErgCode::Regionen || reportCode == ErgCode::RegionenPresse) {
    DefineMemAuswahl({{Gebiet, ftString}}, {.Key = Gebiet, .SortBy = {Gebiet}},
                     {{Gebiet, isRegionen_ ? "Region" : "Nat", 220}});
    ReportWriter.TeilnReportTyp = isRegionen_ ? trtRegion : trtNation;
}

// Returns "---" if the club has no nation or region, so that its teams form a group too.
QString TQVRptErgNationenForm::NationOrRegionOf(const TErgStaffel& staffel) const {
    const QString gebiet = (isRegionen_ ? staffel.Club->Region : staffel.Club->Nat).trimmed();
    return gebiet.isEmpty() ? "---" : gebiet;
}

void TQVRptErgNationenForm::FillMemAuswahl() {
    QStringList gebiete;
    for (const TErgStaffel* staffel : Ergebnisse().Staffeln([](const auto&) { return true; })) {
        const QString gebiet = NationOrRegionOf(*staffel);
        if (gebiete.contains(gebiet, Qt::CaseInsensitive)) continue;
        gebiete += gebiet;
        AppendAuswahlRow({}, {{Gebiet, gebiet}});
    }
}

void TQVRptErgNationenForm::WriteRecord(int, TGridRecord row) {
    const QString gebiet = tvReportAuswahl->Value(row, Gebiet).toString();
    WriteGroup({.IdNr = AnzRptKat + 1, .Names = {{isRegionen_ ? Feld::Region : Feld::Nat, gebiet}}},
               StaffelnByKat([&](const TErgStaffel& staffel) {
                   return NationOrRegionOf(staffel).compare(gebiet, Qt::CaseInsensitive) == 0;
               }));
}
