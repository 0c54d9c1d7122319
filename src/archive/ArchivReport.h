// Makes the window of a list or an import work on the current archive, and shows the archive's
// name. If the archive can't be opened, shows a message and creates no window.
//
//     class TMyRunForm : public TArchivReport<TOLRptImportBaseForm> {
#pragma once

#include "data/competition/ArchivDaten.h"
#include "framework/config/QVAppCfg.h"

template <class TReport>
class TArchivReport : public TReport {
protected:
    using TReport::TReport;

    TUrWKDaten& WKOrArchivDaten() override { return ArchivDaten; }
    void LinkTables() override {
        ArchivDaten.Create(AppCfg().LastArchivVerz);
        this->WKTitel = ArchivDaten.Bez;
        TReport::LinkTables();
    }

    TArchivDaten ArchivDaten;
};
