// Makes a list one of the current archive, whose name it bears. It needs no open competition.
//
//     class TOLRptArchivKategorienForm : public TArchivList<TListForm> {
#pragma once

#include "data/competition/ArchivDaten.h"
#include "framework/config/QVAppCfg.h"
#include "reports/window/ListForm.h"

template <std::derived_from<TListForm> TList>
class TArchivList : public TList {
protected:
    template <class... TMore>
    TArchivList(QWidget* owner, const char* name, const TListInfo& info, const TMore&... more)
        : TList(owner, name, more...) {
        this->Describe(info);
        this->Describe({.Help = Help});
    }

    TUrWKDaten& Daten() override { return ArchivDaten; }
    void LinkTables() override {
        ArchivDaten.Create(AppCfg().LAstArchivVerz);
        this->WKTitel = ArchivDaten.Bez;
        TList::LinkTables();
    }

private:
    static constexpr int Help = 8200;

    TArchivDaten ArchivDaten;
};
