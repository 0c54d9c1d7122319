// The lists "Archiv - Vereine" and "Archiv - Adressen Vereine": the same lists as for a
// competition, but with the clubs of the archive.
#pragma once

#include "archive/lists/ArchivList.h"
#include "entries/reports/QVRptMldClubAdressen.h"
#include "entries/reports/QVRptMldClubs.h"

class TOLRptArchivClubsForm : public TArchivList<TQVRptMldClubsForm> {
public:
    explicit TOLRptArchivClubsForm(QWidget* owner);

protected:
    TOLRptArchivClubsForm(QWidget* owner, const char* name, const TListInfo& info);
};

class TOLRptArchivClubAdressenForm : public TArchivList<TQVRptMldClubAdressenForm> {
public:
    explicit TOLRptArchivClubAdressenForm(QWidget* owner);
};
