// Shows and edits the club of a team or runner with its three addresses, in a competition or an
// archive. For a record of the club table, shows only the addresses. ClubDetails.h has the rules.
#pragma once

#include "framework/work/DetailPanel.h"

class TTableCursor;
struct TClubDetails;

class TClubPanel : public TDetailPanel {
public:
    // The panel changes the current records of both tables, and refreshes them.
    TClubPanel(TBaseWorkForm& form, TKarteiTable& clubDB, TKarteiTable& adressDB);

    // If the input is invalid, marks it and throws EAbort. If the panel shows a new club, enters it
    // in the grid's record. But if the user has already chosen another club in the grid, discards
    // the new one.
    void CheckClubAndLinkIfNew();
    void Save(); // shows a message and aborts if it fails
    // Stores the club in clubDB's and adressDB's transaction. storeAndCommit must write the grid's
    // record and commit. If it throws, record and panel are as before.
    void SaveInOpenTransaction(TTableCursor& clubDB, TTableCursor& adressDB,
                               const std::function<void()>& storeAndCommit);
    // Begins a new club, with the next free number, for the team or runner in the grid. The panel
    // must be visible.
    void BeginNewClub(const QString& name = {});

    TZNButton* btn_NeuerClub; // the window handles and enables both buttons
    TZNGraphicButton* btn_CloseClub;

private:
    static constexpr std::size_t AdressCount = 3;

    void FillEdits() override;
    void ClearEdits();
    void ShowAdressen(const TDataSet& club);
    bool IsClubRecord() const;
    void ProposeClubNr(int wanted);
    TClubDetails Details() const;
    void Write(TTableCursor& clubDB, TTableCursor& adressDB);
    void RefreshAfterSave();

    TKarteiTable& clubDB_;
    TKarteiTable& adressDB_;
    QString proposedNr_;  // number of a new club
    QVariant assignedNr_; // number of the new club in the record, before it is stored
    TZNGroupbox* gb_Club;
    std::array<TZNGroupbox*, AdressCount> gb_Adressen{};
    TPanelFelder club_;
    std::array<TPanelFelder, AdressCount> adressen_;
};
