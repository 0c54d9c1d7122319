#include "entries/import/ImportBezahlt.h"

#include "data/competition/OLWKDaten.h"
#include "data/rules/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/import/TeamImport.h"
#include "entries/rules/Rechnung.h"
#include "framework/basics/ZNML.h"
#include "imports/FeeTexts.h"
#include "tables/dataset/RecordReader.h"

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

void TImportBezahlt::ReadClubs(const TOLWKDaten& wk) {
    clubs_.clear();
    WithClubs(wk, [this](const TMldClub& club) {
        if (!club.Staffeln.empty()) clubs_ += club.ClubNr;
    });
}

void TImportBezahlt::TellClubsLeft(const TOLWKDaten& wk, IImportProtokoll& protokoll) const {
    WithClubs(wk, [&](const TMldClub& club) {
        if (!club.Staffeln.empty() || !clubs_.contains(club.ClubNr)) return;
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

void TImportBezahlt::Begin(const TOLWKDaten& wk) {
    before_ = ReadBezahlte(wk);
    Zahlungen.emplace(ReadZahlungen(wk));
    said_.clear();
    amounts_.clear();
    news_.clear();
    saidAgain_.clear();
    fees_.clear();
    TKarteiTable teams = wk.CreateWKTable(Teiln::Table);
    teams.Open();
    for (TRecordReader team(teams, QStringList{Teiln::IdNr, Teiln::IstStartgeld}); team.Next();) {
        fees_[team.Value(0).toInt()] = ToCents(team.Value(1).toDouble());
    }
}

// --- What lists have as paid ---

void TImportBezahlt::ForgetTeams(const TOLWKDaten& wk, TKarteiTable& clubDB, bool comesAgain) {
    const TBezahlteStaffeln marked = ReadBezahlte(wk);
    Zahlungen.emplace(ReadZahlungen(wk));
    TBuchungen gone;
    for (const auto& [key, lines] : std::map(Zahlungen->All())) {
        if (key.HasLeft && !comesAgain) continue;
        const TZahlung zahlung = ZahlungOf(*Zahlungen, key);
        const auto team = key.HasLeft ? marked.end() : marked.find(key.IdNr);
        KeepZahlung(*Zahlungen, key, {});
        if (team == marked.end()) {
            gone[zahlung.ClubNr] -= zahlung.Verein;
            if (!comesAgain && zahlung.Verein > 0) {
                KeepZahlung(*Zahlungen, {key.IdNr, true}, zahlung);
            }
        } else if (zahlung.Bezahlt) { // what was booked beside the mark
            gone[team->second.ClubNr] -= zahlung.Gezahlt - team->second.Summe;
        }
    }
    Zahlungen->Save();
    if (comesAgain) Buche(clubDB, gone);
}

void TImportBezahlt::SayAmount(int idNr, double amount, int former) {
    const bool isKnown = former == idNr;
    amounts_[idNr] = {.Betrag = ToCents(amount), .IsKnown = isKnown};
    if (!isKnown && former != 0) news_[former] = {};
}

void TImportBezahlt::SayMark(int idNr, bool isPaid, double amount) {
    amounts_[idNr] = {.Betrag = ToCents(amount), .IsOwn = true, .IsPaid = isPaid};
}

void TImportBezahlt::TakeAmounts(TKarteiTable& teilnDB, TKarteiTable& clubDB) {
    for (const auto& [idNr, said] : amounts_) {
        if (!teilnDB.Locate(Teiln::IdNr, idNr)) continue;
        const TCents fee = ToCents(teilnDB.FieldByName(Teiln::IstStartgeld).AsFloat());
        // What another one has paid in its place stays with his club, unless it goes on with him.
        if (!said.IsKnown && !news_.contains(idNr)) KeepZahlung(*Zahlungen, idNr, {});
        TZahlung zahlung = said.IsKnown ? ZahlungOf(*Zahlungen, idNr) : TZahlung();
        TNews& news = news_[idNr] = {.Name = TeamText(teilnDB, clubDB), .Liste = zahlung.Liste};
        const bool wasMarked = before_.contains(idNr);
        const int clubNr = teilnDB.FieldByName(Teiln::ClubNr).AsInteger();
        if (!said.IsOwn && !wasMarked && zahlung == TZahlung()) TakeForgotten(clubNr, said.Betrag);
        zahlung.SeeMark(wasMarked, fees_[idNr]);
        if (!said.IsOwn) {
            news.Mehr = zahlung.TakeAmount(said.Betrag, fee);
        } else {
            // Our own list has the mark of the desk too, whatever the team owes since.
            const bool wasOpen = std::exchange(zahlung.Offen, !said.IsPaid);
            const bool isNews = wasOpen || !wasMarked || fees_[idNr] != fee;
            if (said.IsPaid && isNews) news.Mehr = zahlung.TakeMark(said.Betrag);
        }
        TField& mark = teilnDB.FieldByName(Teiln::Bezahlt);
        const bool isMarked = mark.AsBoolean() || (fee > 0 && zahlung.Gezahlt >= fee);
        if (!isMarked) {
            zahlung.Verein = zahlung.Gezahlt;
            zahlung.ClubNr = clubNr;
        } else if (!wasMarked) {
            zahlung.Verein = 0;
        }
        if (isMarked != mark.AsBoolean()) {
            teilnDB.Edit();
            mark.SetValue(true);
            teilnDB.Post();
        }
        zahlung.Bezahlt = isMarked;
        news.Jetzt = zahlung;
    }
}

// The list says again what stands at the club for a team that was deleted with all others.
void TImportBezahlt::TakeForgotten(int clubNr, TCents amount) {
    for (const auto& [key, lines] : Zahlungen->All()) {
        const TZahlung zahlung = ZahlungOf(*Zahlungen, key);
        const bool isIt = key.HasLeft && zahlung.ClubNr == clubNr && zahlung.Verein <= amount;
        if (isIt && saidAgain_.insert(key).second) return;
    }
}

// The money that stands at clubs, for teams that aren't marked.
TBuchungen TImportBezahlt::AtClubs(const TBezahlteStaffeln& marked) const {
    TBuchungen clubs;
    for (const auto& [key, lines] : Zahlungen->All()) {
        const TZahlung zahlung = ZahlungOf(*Zahlungen, key);
        const bool isMarked = !key.HasLeft && marked.contains(key.IdNr);
        if (!isMarked) clubs[zahlung.ClubNr] += zahlung.Verein;
    }
    return clubs;
}

// What a marked team's mark doesn't cover of the news.
TCents TImportBezahlt::BesideMark(int idNr, const TBezahlteStaffel& team) {
    const TNews& news = news_.at(idNr);
    const auto [former, isNew] = before_.try_emplace(idNr, team);
    TCents& paid = former->second.Summe;
    if (isNew) {
        if (!amounts_.at(idNr).IsOwn) paid = news.Jetzt.Gezahlt;
        return 0;
    }
    // What it owes more since may be paid with that.
    const TCents covered = std::clamp<TCents>(team.Summe - paid, 0, std::max<TCents>(news.Mehr, 0));
    paid += covered;
    return news.Mehr - covered;
}

void TImportBezahlt::BookAmounts(const TBezahlteStaffeln& after, TKarteiTable& clubDB,
                                 IImportProtokoll& protokoll) {
    const TBuchungen former = AtClubs(before_);
    for (const auto& [idNr, news] : news_) KeepZahlung(*Zahlungen, idNr, news.Jetzt);
    for (const TLastTeam& team : saidAgain_) KeepZahlung(*Zahlungen, team, {});
    TBuchungen bookings = AtClubs(after);
    for (const auto& [clubNr, betrag] : former) bookings[clubNr] -= betrag;
    for (const auto& [idNr, news] : news_) {
        TCents booked = news.Mehr;
        int clubNr = news.Jetzt.ClubNr;
        if (const auto team = after.find(idNr); team != after.end()) {
            booked = BesideMark(idNr, team->second);
            clubNr = team->second.ClubNr;
            bookings[clubNr] += booked;
        }
        if (booked != 0) {
            protokoll.TellChange(
                "Zahlungen der Liste",
                clubNr > VakantClubNr ? "beim Verein unter \"Bezahlt\" gebucht"
                                      : "ohne Verein in keiner Rechnung",
                NewFeeText(news.Name, FromCents(news.Liste), FromCents(news.Jetzt.Liste)));
        }
        if (const TCents known = news.Jetzt.Liste - news.Liste - news.Mehr; known > 0) {
            protokoll.TellChange("Zahlungen der Liste", "hier schon bezahlt",
                                 news.Name + ": " + FeeText(FromCents(known)));
        }
    }
    Buche(clubDB, bookings);
}

void TImportBezahlt::Book(const TOLWKDaten& wk, TKarteiTable& clubDB, IImportProtokoll& protokoll) {
    const TBezahlteStaffeln after = ReadBezahlte(wk);
    BookAmounts(after, clubDB, protokoll);
    TUnterschiede changes = VergleicheBezahlte(before_, after);
    std::erase_if(changes, [this](const TUnterschied& team) { return said_.contains(team.IdNr); });
    const auto tell = [&](const TUnterschiede& teams, const char* what) {
        for (const TUnterschied& team : teams) {
            protokoll.TellChange(
                "Bezahlte Staffeln", what,
                NewFeeText(team.Name, FromCents(team.Vorher), FromCents(team.Jetzt)));
        }
    };
    const TUnterschiede without = BucheOffen(clubDB, changes);
    std::erase_if(changes, [&](const TUnterschied& team) {
        return std::ranges::find(without, team.IdNr, &TUnterschied::IdNr) != without.end();
    });
    tell(changes, "Der Unterschied ist offen");
    tell(without, "Ohne Verein steht der offene Unterschied in keiner Rechnung");
}
