#include "finish/lists/QVRptZielChipsFehlstempel.h"

#include "framework/formats/RptFontStyle.h"

TQVRptZielChipsFehlstempelForm::TQVRptZielChipsFehlstempelForm(QWidget* owner)
    : TQVRptZielChipsBaseForm(owner, "QVRptZielChipsFehlstempelForm",
                              {.Title = "Fehlstempel", .ReportId = ChipReport::Fehlstempel}) {}

void TQVRptZielChipsFehlstempelForm::AfterWrite() {
    WriteHintIfNoChipsFound();
    ReportWriter.WriteLeer();
    if (std::ranges::none_of(Snapshot().Staffeln(), &TZielStaffel::IsReserve)) return;
    ReportWriter.WriteLog(
        RptMark::Bold +
        ("##### " + MLText("Es sind noch Reserveplaetze mit nicht zugeordneten Chips vorhanden.")));
}
