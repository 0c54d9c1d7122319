#include "entries/import/ImportBezahlt.h"

#include "data/competition/OLWKDaten.h"
#include "data/race/ListClub.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/import/TeamImport.h"
#include "entries/rules/Rechnung.h"
#include "framework/basics/ZNML.h"
#include "imports/FeeTexts.h"
#include "tables/dataset/RecordReader.h"

static bool HasClub(int clubNr) {
    return clubNr > VakantClubNr && clubNr != OhneClubNr;
}

static void TellOpen(const TUnterschied& team, IImportProtokoll& protokoll) {
    protokoll.TellChange("Bezahlte Staffeln",
                         HasClub(team.ClubNr)
                             ? "Der Unterschied ist offen"
                             : "Ohne Verein steht der offene Unterschied in keiner Rechnung",
                         NewFeeText(team.Name, FromCents(team.Vorher), FromCents(team.Jetzt)));
}

// Without runners: what clubs have beside their teams needs none.
static void WithClubs(const TOLWKDaten& wk, const std::function<void(const TMldClub&)>& use) {
    TKarteiTable kats = wk.CreateWKTable(Kat::Table), clubs = wk.CreateWKTable(Club::Table);
    TKarteiTable teams = wk.CreateWKTable(Teiln::Table);
    for (TKarteiTable* table : {&kats, &clubs, &teams}) table->Open();
    const TMeldungen meldungen(kats, clubs, teams, nullptr);
    for (clubs.First(); !clubs.Eof(); clubs.Next()) {
        const int clubNr = clubs.FieldByName(Club::ClubNr).AsInteger();
        if (clubNr != VakantClubNr && clubNr != BckClubNr) use(*meldungen.FindClub(clubNr));
    }
}

void TImportBezahlt::Begin(const TOLWKDaten& wk) {
    teams_.clear();
    areClubsNew_ = false;
    before_ = ReadSummen(wk);
    zahlungen_.emplace(ReadZahlungen(wk));
}

void TImportBezahlt::TellClubsLeft(const TOLWKDaten& wk, IImportProtokoll& protokoll) const {
    WithClubs(wk, [&](const TMldClub& club) {
        const auto hadTeam = [&](const auto& team) { return team.second.ClubNr == club.ClubNr; };
        if (!club.Staffeln.empty() || std::ranges::none_of(before_, hadTeam)) return;
        const TRechnung rechnung = ClubRechnung(club, wk);
        QStringList money;
        for (const auto& [what, cents] : {std::pair("Bezahlt", rechnung.Bezahlt),
                                          std::pair("Sondergebuehren", rechnung.Extras())}) {
            if (cents != 0) money += MLText(what) + ' ' + FeeText(FromCents(cents));
        }
        if (money.isEmpty()) return;
        protokoll.TellChange("Vereine", "Keine Staffel mehr, das Geld steht in keiner Rechnung",
                             FormatClubAbkOrt(club.Ort, club.Abk) + ": " + money.join(", "));
    });
}

// --- Teams of the file ---

void TImportBezahlt::AddTeam(int idNr, int former) {
    const bool isKnown = former == 0 || zahlungen_->All().contains(former);
    teams_[idNr].Former = isKnown ? former : idNr;
}

void TImportBezahlt::SayMark(int idNr, bool isPaid, bool isLeft) {
    teams_[idNr].Mark = isPaid;
    teams_[idNr].IsLeft = isLeft;
}

TImportBezahlt::TStand TImportBezahlt::FindStand(int idNr, const TTeam& team,
                                                 const TStaffelSumme& now) const {
    const auto before = [this](int number, const TStaffelSumme& other) {
        const auto found = before_.find(number);
        return found == before_.end() ? other : found->second;
    };
    const TStaffelSumme here = before(idNr, now), was = before(team.Former, here);
    const bool isAnew = team.Former != idNr, isDeleted = isAnew && before_.contains(team.Former);
    TZahlung zahlung = ZahlungOf(*zahlungen_, team.Former);
    if (!isAnew || isDeleted) zahlung.SeeMark(was.Bezahlt, was);
    TStand stand{.Staffel = was, .Rest = zahlung.Rest(was.Summe)};
    stand.ClubNr = zahlung.ClubOf(was);
    const bool saysAll = isDeleted && team.Portal;
    if (!saysAll) stand.Zahlung = zahlung;
    stand.Zahlung.SeeMark(here.Bezahlt, here);
    return stand;
}

void TImportBezahlt::TakeFromClub(int clubNr, TCents rest, TBuchungen& buchungen) const {
    if (!areClubsNew_) buchungen[clubNr] -= rest;
}

// It has the mark of the desk too, whatever the team owes since. News are what that list itself
// makes dearer, and all behind one that has denied the mark.
static TCents PaidByMark(const TZahlung& zahlung, TCents before, TCents now) {
    return std::max<TCents>(now - (zahlung.Offen ? zahlung.Summe() : before), 0);
}

TZahlung TImportBezahlt::BookTeam(int idNr, const TStaffelSumme& now, TBuchungen& buchungen,
                                  IImportProtokoll& protokoll) const {
    const TTeam& team = teams_.at(idNr);
    const TStand stand = FindStand(idNr, team, now);
    TZahlung zahlung = stand.Zahlung;
    const bool wasMarked = zahlung.Bezahlt;
    TCents mehr = 0;
    if (team.Portal) {
        // It has neither extra runners nor rented chips. But who had paid these owes no more.
        const bool isAllPaid = zahlung.Summe() >= stand.Staffel.Summe;
        mehr = zahlung.TakePortal(*team.Portal, isAllPaid ? now.Summe : now.Startgeld);
    }
    if (now.Bezahlt && !wasMarked) {
        zahlung.SeeMark(true, now);
    } else if (team.Mark == true && !team.IsLeft) {
        zahlung.Kasse += PaidByMark(zahlung, stand.Staffel.Summe, now.Summe);
    }
    zahlung.Bezahlt = zahlung.Bezahlt || (now.Startgeld > 0 && zahlung.Summe() >= now.Startgeld);
    if (team.Mark) zahlung.Offen = zahlung.Bezahlt && !*team.Mark;
    zahlung.ClubNr = now.ClubNr;
    zahlung.Vorher.reset();
    const TCents rest = zahlung.Rest(now.Summe);
    TakeFromClub(stand.ClubNr, stand.Rest, buchungen);
    buchungen[now.ClubNr] += rest;

    const bool isCovered = zahlung.Bezahlt && !wasMarked && rest == 0;
    const TCents portal = stand.Zahlung.Portal, known = zahlung.Portal - portal - mehr;
    if (mehr != 0 && rest != stand.Rest && !isCovered) {
        protokoll.TellChange("Zahlungen der Liste",
                             HasClub(now.ClubNr) ? "beim Verein unter \"Bezahlt\" gebucht"
                                                 : "ohne Verein in keiner Rechnung",
                             NewFeeText(now.Name, FromCents(portal), FromCents(zahlung.Portal)));
    } else if (wasMarked && rest != stand.Rest) {
        TellOpen({idNr, now.Name, now.ClubNr, now.Summe + rest, now.Summe}, protokoll);
    }
    if (known > 0) {
        protokoll.TellChange("Zahlungen der Liste", "hier schon bezahlt",
                             now.Name + ": " + FeeText(FromCents(known)));
    }
    return zahlung;
}

// All teams were deleted, and the list says all amounts again: nothing is left of the others.
void TImportBezahlt::ForgetDeleted(const TStaffelSummen& after, TBuchungen& buchungen) {
    const auto isDeleted = [&](const auto& team) { return !after.contains(team.first); };
    const auto saysAmount = [](const auto& team) { return team.second.Portal.has_value(); };
    if (std::ranges::none_of(before_, isDeleted) || std::ranges::none_of(teams_, saysAmount)) {
        return;
    }
    for (const auto& [key, lines] : std::map(zahlungen_->All())) {
        if (after.contains(key.IdNr)) continue;
        TZahlung zahlung = ZahlungOf(*zahlungen_, key.IdNr);
        if (const auto team = before_.find(key.IdNr); team != before_.end()) {
            zahlung.SeeMark(team->second.Bezahlt, team->second);
            const TCents rest = zahlung.Rest(team->second.Summe);
            TakeFromClub(zahlung.ClubOf(team->second), rest, buchungen);
        } else if (!zahlung.Bezahlt) {
            TakeFromClub(zahlung.ClubNr, zahlung.Summe(), buchungen);
        }
        zahlungen_->Forget(key);
    }
}

// --- Booking ---

void TImportBezahlt::Book(const TOLWKDaten& wk, TKarteiTable& teilnDB, TKarteiTable& clubDB,
                          IImportProtokoll& protokoll) {
    const TStaffelSummen after = ReadSummen(wk);
    TBuchungen buchungen;
    std::map<int, TZahlung> zahlungen;
    for (const auto& [idNr, team] : teams_) {
        const auto now = after.find(idNr);
        if (now == after.end()) continue;
        zahlungen[idNr] = BookTeam(idNr, now->second, buchungen, protokoll);
        if (!zahlungen[idNr].Bezahlt || now->second.Bezahlt) continue;
        if (!teilnDB.Locate(Teiln::IdNr, idNr)) continue;
        teilnDB.Edit();
        teilnDB.FieldByName(Teiln::Bezahlt).SetValue(true);
        teilnDB.Post();
    }
    for (const auto& [idNr, team] : teams_) zahlungen_->Forget(team.Former);
    ForgetDeleted(after, buchungen);
    for (const auto& [idNr, zahlung] : zahlungen) KeepZahlung(*zahlungen_, idNr, zahlung);
    Buche(clubDB, buchungen);
    BookOthers(after, clubDB, protokoll);
}

// Those that aren't in the file owe more or less by it, as when it has another class.
void TImportBezahlt::BookOthers(const TStaffelSummen& after, TKarteiTable& clubDB,
                                IImportProtokoll& protokoll) {
    TUnterschiede changes = VergleicheBezahlte(before_, after);
    std::erase_if(changes, [this](const auto& team) { return teams_.contains(team.IdNr); });
    BucheOffen(clubDB, changes);
    NoteUnterschiede(*zahlungen_, changes, false);
    for (const TUnterschied& team : changes) TellOpen(team, protokoll);
}
