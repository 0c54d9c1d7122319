// Imports clubs with their addresses into the competition, from a file of the layout "QV0004" or an
// IOF XML list.
#pragma once

#include "entries/import/clubs/OLRptImportClubsBase.h"

class TQVRptImportClubsForm : public TOLRptImportClubsBaseForm {
public:
    explicit TQVRptImportClubsForm(QWidget* owner);

protected:
    TQVRptImportClubsForm(QWidget* owner, const char* name, const TImportInfo& info);
};
