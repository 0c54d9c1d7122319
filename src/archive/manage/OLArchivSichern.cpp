#include "archive/manage/OLArchivSichern.h"

#include "data/competition/ArchivDaten.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"

TZNLabel* AddArchivBez(QVBoxLayout* items) {
    TZNGroupbox* group = AddGroup(items, "gb_Archiv", "Archiv");
    items->removeWidget(group);
    items->insertWidget(0, group);
    auto* label = AddControl<TZNLabel>(group, "fld_ArchivBez");
    label->SetEllipsis(ekEnd);
    return label;
}

TOLArchivSichernForm::TOLArchivSichernForm(QWidget* owner)
    : TOLWKSichernForm(owner, "OLArchivSichernForm"), fld_ArchivBez(AddArchivBez(Items)) {
    setWindowTitle("Archiv sichern");
    IsArchiv = true;
}

void TOLArchivSichernForm::InitData() {
    TOLWKSichernForm::InitData();
    TArchivDaten archiv;
    archiv.Create(AppCfg().LastArchivVerz);
    fld_ArchivBez->setText(archiv.Bez);
}
