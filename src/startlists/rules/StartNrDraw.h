// Gives teams their bib numbers. Create an object for each command of the user:
//
//     TStartNrDraw draw(*AktWK(), vpBack);
//     draw.DrawAllKats(101);
//     for (const TVakantChange& change : draw.VakantChanges) …
//
// If a command throws, it changes nothing. Maps are printed by bib number, so a team's forkings
// change with its number (StartNrKombis.h).
#pragma once

#include "base/Errors.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/Verluste.h"
#include "startlists/rules/LosList.h"

// Thrown if the club of the vacant places can't be created. The message is German, for MLText.
class EVakantClubError : public EError {
public:
    using EError::EError;
};

// A changed number of vacant places, which the organiser has to check. Not reported for a class
// that had none before.
struct TVakantChange {
    QString KatLang;
    int Diff; // below 0 if places were deleted
};

struct TNewStartNr {
    int IdNr;
    std::optional<int> Before;
    int After; // below 1 if the team loses its number
};

class TStartNrDraw {
public:
    TStartNrDraw(const TUrWKDaten& wk, TVakantPosition platz,
                 TRandomSource random = CreateRandomSource());

    // Called before each class or club. It must not process events.
    std::function<void(int done, int count, const QString& name)> OnProgress;
    std::vector<TVakantChange> VakantChanges; // stored changes only

    // Counts the bib numbers and the vacant places with runners that a draw of these classes
    // would delete.
    TVerluste CountDrawVerluste(const std::function<bool(int katNr)>& kats, bool withStartNr,
                                bool withVakant);
    // Counts the bib numbers that VerschiebenKategorie() would delete.
    TVerluste CountShiftVerluste(int katNr, int firstNr);
    // Counts the bib numbers that ResolveConflictsAndDrawMissing() would change.
    TVerluste CountResolveConflictsVerluste();
    // Counts the bib numbers that would get another map. Runs the command and rolls it back.
    int CountStartNrsWithChangedMaps(const std::function<void(TStartNrDraw& draw)>& command);

    // --- All classes ---

    // DrawAllKats() and NumberByClub() also store the way of numbering in the settings.
    void DrawAllKats(int firstNr); // class by class, including the reserve
    // Numbers the teams club by club, and the vacant places last. With adjustsVakantToPlan, first
    // gives each class its planned number of vacant places.
    void NumberByClub(int firstNr, bool adjustsVakantToPlan);
    // Resolves duplicate bib numbers. If two classes share numbers, the class with the higher first
    // number gets new numbers. If two teams of a class share a number, one of them gets a free
    // number. Then draws numbers for classes without any.
    void ResolveConflictsAndDrawMissing();

    // --- One class. The functions do nothing if it doesn't exist ---

    // Creates or deletes vacant places until the class has its planned number. Prefers to delete
    // places without a runner. Returns the number of created places, negative for deleted ones.
    int AnpassenVakant(int katNr);
    // Adjusts the vacant places like AnpassenVakant(). Then draws the class's bib numbers from
    // nextNr on, and sets nextNr to the number after the last one.
    void LosKategorie(int katNr, int& nextNr);
    // Moves the class's bib numbers, so that they begin at firstNr. Teams whose number would be
    // below 1 lose it.
    void VerschiebenKategorie(int katNr, int firstNr);
    // Gives teams their new bib numbers. Deletes vacant places that get no number, also from the
    // class's plan. If a team has finished a leg or no longer has the number TNewStartNr::Before,
    // changes nothing and returns false.
    bool RenumberOrDeleteTeamsIfUnchanged(const std::vector<TNewStartNr>& changes);
    TVerluste CountRenumberVerluste(const std::vector<TNewStartNr>& changes);

private:
    TTableTransaction BeginTransaction();
    void RunKeepingKombisOfStartNrs(const std::function<void()>& change);
    void StoreNumberingMode(bool byClass, int firstNr);
    void AdjustAllVakantCountsToPlan();
    using TNamedClub = std::pair<int, QString>;
    std::vector<TNamedClub> ReadClubs();
    void Progress(int done, std::size_t count, const QString& name) const;
    bool LocateKat(int katNr);
    std::vector<TStartTeam> TeamsOf(int katNr);
    void StoreStartNr(int idNr, int startNr);
    void StoreStartNr1OfCurrentKat(int startNr);
    void ShiftStartNrs(int katNr, int offset);

    // The functions below need a transaction and a current class in kats_.
    struct TAdjusted {
        int Diff = 0;
        bool IsFirstTime = false;
    };
    TAdjusted AdjustVakantCountToPlan();
    void AddVakant(int count);
    std::vector<TStartTeam> ChooseVakantToDelete(std::vector<TStartTeam> places, int count);
    bool HasNoRunners(int idNr);
    void DeleteVakantAndReducePlan(int idNr);
    TVerluste CountDeleteVakantVerluste(const std::set<int>& idNrs);
    void ReportVakantChange(TAdjusted adjusted); // reported after the transaction

    const TUrWKDaten& wk_;
    TStaffelTables staffeln_;
    TTableCursor kats_;
    TTableCursor clubs_;
    TTableCursor settings_;
    const TVakantPosition platz_;
    const TRandomSource random_;
    bool isRenumbering_ = false; // a command may call another one
};

// If no team has the class's first number any more, sets it to the lowest number of the teams.
void SetzeStartNr1(TKarteiTable& katDB, TDataSet& teilnDB);
