#include "entries/import/TeamFinder.h"

#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/import/TeamImport.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

// As names are compared; empty where nobody is entered.
static QString RunnerKey(const QString& name, const QString& vorname) {
    const QString key = (name + ' ' + vorname).simplified().toCaseFolded();
    const bool isNobody = key.startsWith("n.n.") || key == MLText("N.N.").toCaseFolded();
    return isNobody ? QString() : key;
}

void TTeamSigns::AddRunner(int lNr, const QString& name, const QString& vorname) {
    const QString key = RunnerKey(name, vorname);
    if (!key.isEmpty()) Runners[lNr] = key;
}

int TeamNumber(const TImportHandler& settings, const TImportLine& line) {
    const bool isByEntry = settings.ImportIdentField == Teiln::EntryIdNr;
    return line.Int(isByEntry ? TeamFeld::EntryIdNr : TeamFeld::StartNr);
}

bool TTeamFinder::IsByEntry() const {
    return settings_.ImportIdentField == Teiln::EntryIdNr;
}

// --- Signs ---

TTeamFinder::TFit TTeamFinder::FitOf(int team, const QVariant& clubNr, const QVariant& katNr,
                                     const TTeamSigns& signs) {
    TTeamSigns its;
    teilnStDB_.SetRange({team}, {team});
    TRecordReader runner(teilnStDB_, QStringList{TeilnSt::LNr, TeilnSt::Name, TeilnSt::Vorname});
    while (runner.Next()) {
        its.AddRunner(runner.Value(0).toInt(), runner.Value(1).toString(),
                      runner.Value(2).toString());
    }
    teilnStDB_.CancelRange();

    // A vacant place waits for any team.
    const bool hasClub = !clubNr.isNull() && clubNr != VakantClubNr;
    const bool knowsClubs = hasClub && !signs.ClubNr.isNull();
    bool knowsRunners = false; // of the same leg
    for (const auto& [lNr, name] : signs.Runners) {
        const auto isHe = [&](const auto& its) { return its.second == name; };
        if (std::ranges::any_of(its.Runners, isHe)) return HasRunner;
        knowsRunners |= its.Runners.contains(lNr);
    }
    const bool isOtherKat = !signs.KatNr.isNull() && katNr != signs.KatNr;
    if (knowsRunners && isOtherKat) return Differs;
    if (knowsClubs && clubNr == signs.ClubNr) return HasClub;
    return knowsClubs || knowsRunners ? Differs : MayBe;
}

// --- Finding ---

TTeamFinder::TTeams TTeamFinder::TeamsWith(int number, const TTeamSigns& signs) {
    teilnDB_.SetIndexName(IsByEntry() ? Teiln::ByEntryIdNr : Teiln::ByStartNr);
    teilnDB_.SetRange({number}, {number});
    QList<int> teams;
    TFit best = MayBe;
    TRecordReader team(teilnDB_, QStringList{Teiln::IdNr, Teiln::ClubNr, Teiln::KatNr});
    while (team.Next()) {
        if (team.Value(1) == BckClubNr) continue;
        const int idNr = team.Value(0).toInt();
        const TFit fit = FitOf(idNr, team.Value(1), team.Value(2), signs);
        isNumberTaken_ = true;
        if (fit < best) continue;
        if (fit > best) teams.clear();
        best = fit;
        teams += idNr;
    }
    teilnDB_.SetIndexName({});
    return {teams, best};
}

// Which got another start number when it came for the first time, or by a draw since.
QList<int> TTeamFinder::TeamsOfClub(const TTeamSigns& signs) {
    if (signs.ClubNr.isNull() || signs.Runners.empty()) return {};
    teilnDB_.SetIndexName(Teiln::ByClubNr);
    teilnDB_.SetRange({signs.ClubNr}, {signs.ClubNr});
    QList<int> teams;
    for (TRecordReader team(teilnDB_, QStringList{Teiln::IdNr}); team.Next();) {
        const int idNr = team.Value(0).toInt();
        if (FitOf(idNr, {}, {}, signs) == HasRunner) teams += idNr;
    }
    teilnDB_.SetIndexName({});
    return teams;
}

void TTeamFinder::Begin() {
    known_.reset();
    const int action = settings_.ImportAction;
    if (action == iaNeu || action == iaAddAlle) return;
    known_.emplace(teilnDB_, teilnStDB_, IsByEntry() ? Teiln::EntryIdNr : Teiln::StartNr);
}

QList<int> TTeamFinder::FindTeams(int number, const TTeamSigns& signs) {
    const auto [numbered, fit] = number > 0 ? TeamsWith(number, signs) : TTeams();
    QList<int> teams = numbered;
    if (isNumberTaken_ && !IsByEntry() && fit < HasRunner) {
        const QList<int> same = TeamsOfClub(signs);
        if (teams.isEmpty() || same.size() == 1) teams = same;
    }
    if (teams.isEmpty() && known_) {
        if (const int idNr = known_->Find(signs, number > 0)) teams += idNr;
    }
    isNumberTaken_ = isNumberTaken_ && (teams.isEmpty() || !numbered.contains(teams.front()));
    return teams;
}

TTeamFinder::TTarget TTeamFinder::Find(int number, const TTeamSigns& signs) {
    isNumberTaken_ = false;
    const int action = settings_.ImportAction;
    if (action == iaNeu || action == iaAddAlle) return ttNew;
    const QString what = IsByEntry() ? "Melde Id" : "Startnummer";
    if (number < 1 && !known_) Reject(what + " fehlt");
    const QList<int> teams = FindTeams(number, signs);
    if (teams.size() > 1) Reject(what + " nicht eindeutig");
    if (!teams.isEmpty() && teilnDB_.Locate(Teiln::IdNr, teams.front())) {
        if (known_) known_->Take(teams.front());
        return action == iaAdd ? ttUntouched : ttFound;
    }
    if (number < 1 && (action == iaUpdate || !signs.HasAny())) Reject(what + " fehlt");
    if (action == iaUpdate) Reject(what + " unbekannt");
    return ttNew;
}
