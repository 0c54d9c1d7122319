// The details of a club with its three addresses, in a competition or an archive. For a team or
// runner it shows the club that the record names; for a record of the club table itself only the
// addresses. ClubDetails.h has the rules.
#pragma once

#include "framework/work/DetailPanel.h"

class TTableCursor;
struct TClubDetails;

class TClubPanel : public TDetailPanel {
public:
    // The window's own datasets, to look up in; they are moved and refreshed.
    TClubPanel(TBaseWorkForm& form, TKarteiTable& clubDB, TKarteiTable& adressDB);

    // Also gives the record the number of a new club, unless it has got another one since: then the
    // new one isn't made.
    void Check() override;
    void Save(); // what fails is told and aborts
    // The same in the record's own transaction, through datasets of it: store writes the record and
    // commits. What fails is raised, and record and panel are as they were.
    void SaveInTransaction(TTableCursor& clubDB, TTableCursor& adressDB,
                           const std::function<void()>& store);
    // For the record, under the next free number; the panel must be shown.
    void BeginNewClub(const QString& name = {});

    TZNButton* btn_NeuerClub; // the window handles and enables both
    TZNGraphicButton* btn_CloseClub;

private:
    static constexpr std::size_t AdressCount = 3;

    void Fill() override;
    void ClearEdits();
    void ShowAdressen(const TDataSet& club);
    bool IsClubRecord() const;
    bool HasClubChanged(const QVariant& clubNr) const;
    void ProposeClubNr(int wanted);
    TClubDetails Details() const;
    void Write(TTableCursor& clubDB, TTableCursor& adressDB);
    void RefreshAfterSave();

    TKarteiTable& clubDB_;
    TKarteiTable& adressDB_;
    QString proposedNr_; // of a new club
    QVariant assignedNr_; // the record has it from the panel, but a save was refused since
    TZNGroupbox* gb_Club;
    std::array<TZNGroupbox*, AdressCount> gb_Adressen{};
    TPanelFelder club_;
    std::array<TPanelFelder, AdressCount> adressen_;
};
