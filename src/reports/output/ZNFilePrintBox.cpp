#include "reports/output/ZNFilePrintBox.h"

#include "platform/files/Files.h"

namespace {
constexpr int LineWidth = 420;
}

TZNFilePrintBox::TZNFilePrintBox(QWidget* owner, const QString& listdateiname, const QString& titel)
    : TWartebox(owner, "Ausgabe laeuft ...", "Schreibe") {
    setObjectName("ZNFilePrintBox");
    fld_Label->setMinimumHeight(0);
    fld_Titel = Named("fld_Titel", new TZNLabel(titel));
    fld_Titel->SetEllipsis(ekEnd);
    fld_DruckerName = Named("fld_DruckerName", new TZNLabel(MLText("in Datei")));
    fld_ListDatei = Named("fld_ListDatei", new TZNLabel(ToSystemPath(listdateiname)));
    fld_ListDatei->SetEllipsis(ekPath);
    for (TZNLabel* line : {fld_Titel, fld_DruckerName, fld_ListDatei}) {
        line->setFixedWidth(LineWidth);
        Items->insertWidget(Items->indexOf(pb_Status), line);
    }
}

void TZNFilePrintBox::ShowDateiName(const QString& listdateiname) {
    fld_ListDatei->setText(ToSystemPath(listdateiname));
}
