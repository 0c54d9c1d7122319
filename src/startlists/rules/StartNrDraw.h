// Gives teams their start numbers. One object serves one command of the user:
//
//     TStartNrDraw draw(*AktWK(), vpBack);
//     draw.DrawAllKats(101);
//     for (const TVakantChange& change : draw.VakantChanges) …
//
// Each command is one transaction: whatever fails, say as somebody edits a team, all classes have
// their old numbers and vacant places. The maps stay with the numbers (StartNrKombis.h). Errors are
// raised; nothing is asked or told.
#pragma once

#include "base/Errors.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/Verluste.h"
#include "startlists/rules/LosList.h"

// The club of the vacant places is missing and can't be made. The text is native.
class EVakantClubError : public EError {
public:
    using EError::EError;
};

// Vacant places that the organiser has to look at: not those that a class gets for the first time.
struct TVakantChange {
    QString KatLang;
    int Diff; // below 0 they were deleted
};

struct TNewStartNr {
    int IdNr;
    std::optional<int> Before;
    int After; // below 1 is none
};

class TStartNrDraw {
public:
    TStartNrDraw(const TUrWKDaten& wk, TVakantPosition platz,
                 TRandomSource random = CreateRandomSource());

    // Before each class or club. It must not let events through.
    std::function<void(int done, int count, const QString& name)> OnProgress;
    std::vector<TVakantChange> VakantChanges; // that have been stored

    // What a draw of these classes would cost: numbers that teams have, and vacant places that
    // would be deleted although somebody is entered there.
    TVerluste CountDrawVerluste(const std::function<bool(int katNr)>& kats, bool withStartNr,
                                bool withVakant);
    // Of VerschiebenKategorie: a team that came from another class may have a lower number than it.
    TVerluste CountShiftVerluste(int katNr, int firstNr);
    TVerluste CountConflictVerluste(); // of ResolveConflicts; each number that becomes another one
    // How many start numbers would get another map, because another class or combination has them.
    // It tries the command and takes it back.
    int CountChangedMaps(const std::function<void(TStartNrDraw& draw)>& command);

    // --- The whole field ---

    // These two store the way of numbering in the competition's settings too.
    void DrawAllKats(int firstNr); // class after class, the reserve too
    // Club after club; vacant places come last, and are first made as many as planned if wanted.
    void NumberByClub(int firstNr, bool withVakant);
    // Moves a class that has a number of another one behind all classes before it, and draws those
    // without a range behind all. Only numbers that teams hold count; gaps stay, unless a team
    // needs one because another of its class has its number.
    void ResolveConflicts();

    // --- One class; nothing happens when it is gone ---

    // Makes and deletes vacant places until they are as many as planned; those where nobody is
    // entered go first. Returns how many more they are now.
    int AnpassenVakant(int katNr);
    // Adjusts its vacant places and draws it; nextNr is behind its last number afterwards.
    void LosKategorie(int katNr, int& nextNr);
    // It begins with that number; teams that would get one below 1 have none.
    void VerschiebenKategorie(int katNr, int firstNr);
    // All of them or none: false when a team hasn't its number of before, or has finished a leg. A
    // vacant place that gets none goes, and is no longer planned.
    bool RenumberTeams(const std::vector<TNewStartNr>& changes);
    TVerluste CountRenumberVerluste(const std::vector<TNewStartNr>& changes);

private:
    TTableTransaction BeginTransaction();
    void RunRenumbering(const std::function<void()>& change);
    void StoreNumberingMode(bool byClass, int firstNr);
    void AdjustVakantOfAllKats();
    using TNamedClub = std::pair<int, QString>;
    std::vector<TNamedClub> ReadClubs();
    void Progress(int done, std::size_t count, const QString& name) const;
    bool LocateKat(int katNr);
    std::vector<TStartTeam> TeamsOf(int katNr);
    void SetStartNr(int idNr, int startNr);
    void SetStartNr1(int startNr);
    void ShiftStartNrs(int katNr, int by);

    // Of the class that kats_ stands on, within a transaction
    struct TAdjusted {
        int Diff = 0;
        bool IsFirstTime = false;
    };
    TAdjusted AdjustVakant();
    void AddVakant(int count);
    // The surplus ones; those where nobody is entered go first.
    std::vector<TStartTeam> SurplusVakant(std::vector<TStartTeam> places, int count);
    bool HasNoRunners(int idNr);
    void DeleteVakant(int idNr);
    TVerluste CountVakantVerluste(const std::set<int>& places);
    void RecordVakantChange(TAdjusted adjusted); // for when it is stored

    const TUrWKDaten& wk_;
    TStaffelTables staffeln_;
    TTableCursor kats_;
    TTableCursor clubs_;
    TTableCursor settings_;
    const TVakantPosition platz_;
    const TRandomSource random_;
    bool isRenumbering_ = false; // a command within another one
};

// A class whose first number none of its teams has any more gets the lowest one that they have.
void SetzeStartNr1(TKarteiTable& katDB, TDataSet& teilnDB);
