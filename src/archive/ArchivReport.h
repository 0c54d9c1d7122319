// Makes a list or the run of an import one of the current archive, whose name it bears. It needs no
// open competition. When the archive can't be opened, that is told and the window isn't made.
//
//     class TMyRunForm : public TArchivReport<TOLRptImportBaseForm> {
#pragma once

#include "data/competition/ArchivDaten.h"
#include "framework/config/QVAppCfg.h"

template <class TReport>
class TArchivReport : public TReport {
protected:
    using TReport::TReport;

    TUrWKDaten& Daten() override { return ArchivDaten; }
    void LinkTables() override {
        ArchivDaten.Create(AppCfg().LastArchivVerz);
        this->WKTitel = ArchivDaten.Bez;
        TReport::LinkTables();
    }

    TArchivDaten ArchivDaten;
};
