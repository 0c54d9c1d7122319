// Lets a list work on the current archive, and shows the archive's name. Needs no open competition.
//
//     class TOLRptArchivKategorienForm : public TArchivList<TListForm> {
#pragma once

#include "archive/ArchivReport.h"
#include "reports/window/ListForm.h"

template <std::derived_from<TListForm> TList>
class TArchivList : public TArchivReport<TList> {
protected:
    template <class... TMore>
    TArchivList(QWidget* owner, const char* name, const TListInfo& info, const TMore&... more)
        : TArchivReport<TList>(owner, name, more...) {
        this->SetListInfo(info);
        this->SetListInfo({.Help = Help});
        this->CopiesTables = true;
    }

private:
    static constexpr int Help = 8200;
};
