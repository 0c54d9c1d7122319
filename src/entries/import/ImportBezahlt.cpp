#include "entries/import/ImportBezahlt.h"

#include "data/competition/OLWKDaten.h"
#include "data/race/ListClub.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/rules/Rechnung.h"
#include "framework/basics/ZNML.h"
#include "imports/FeeTexts.h"

static void TellOpen(const TStaffelSumme& team, IImportProtokoll& protokoll) {
    protokoll.TellChange("Bezahlte Staffeln", "Der Unterschied ist offen",
                         NewFeeText(team.Name, FromCents(team.Gezahlt), FromCents(team.Summe)));
}

// Without runners: what clubs have beside their teams needs none.
static void WithClubs(const TOLWKDaten& wk, const std::function<void(const TMldClub&)>& use) {
    TKarteiTable kats = wk.CreateWKTable(Kat::Table), clubs = wk.CreateWKTable(Club::Table);
    TKarteiTable teams = wk.CreateWKTable(Teiln::Table);
    for (TKarteiTable* table : {&kats, &clubs, &teams}) table->Open();
    const TMeldungen meldungen(kats, clubs, teams, nullptr, {});
    for (clubs.First(); !clubs.Eof(); clubs.Next()) {
        const int clubNr = clubs.FieldByName(Club::ClubNr).AsInteger();
        if (clubNr != VakantClubNr && clubNr != BckClubNr) use(*meldungen.FindClub(clubNr));
    }
}

void TImportBezahlt::Begin(const TOLWKDaten& wk) {
    teams_.clear();
    before_ = NoteMarks(wk);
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
        protokoll.TellChange("Vereine", "Keine Staffel mehr, das Geld steht in der Rechnung",
                             FormatClubAbkOrt(club.Ort, club.Abk) + ": " + money.join(", "));
    });
}

// Lists tell a team's total, sooner or later also what the desk has taken of it. So only what is
// missing here is news, or what was given back; but just the sum that was open is another payment.
static TCents BookPortal(TCents portal, TCents paidHere, TStaffelSumme& team,
                         IImportProtokoll& protokoll) {
    const TCents news = portal - team.Portal;
    const bool isRest = news == team.Startgeld - paidHere && portal != paidHere;
    const TCents told = isRest ? news
                               : std::clamp(portal - paidHere, std::min<TCents>(news, 0),
                                            std::max<TCents>(news, 0));
    const TCents mehr = std::max(told, -team.Gebucht); // what the desk has taken stays
    const auto tell = [&](const char* what, TCents cents) {
        if (cents <= 0) return;
        protokoll.TellChange("Zahlungen der Liste", what,
                             team.Name + ": " + FeeText(FromCents(cents)));
    };
    tell("hier schon bezahlt", news - mehr);
    tell("dort zurueckgegeben, aber hier bezahlt", mehr - told);
    team.Gezahlt += mehr;
    team.Portal = portal;
    team.Gebucht = std::min(team.Gebucht + mehr, portal);
    return mehr;
}

void TImportBezahlt::BookTeam(int idNr, const TTeam& team, TStaffelSumme& now,
                              IImportProtokoll& protokoll) {
    const auto before = before_.find(team.Former);
    const bool isKnown = before != before_.end(), isAnew = isKnown && team.Former != idNr;
    // All were deleted, and the list says all amounts again.
    const TStaffelSumme was =
        isKnown && !(isAnew && team.Portal) ? before->second : TStaffelSumme();
    if (isAnew) {
        now.Portal = was.Portal;
        now.Gebucht = was.Gebucht;
        now.Gezahlt = was.Of(now.Bezahlt, now.Startgeld, now.Summe);
    }
    const TCents named = now.Summe - now.Startgeld + team.Fee.value_or(now.Startgeld);
    if (was.Bezahlt && team.PaysMore && now.Summe > was.Summe) {
        now.Gezahlt = std::max(now.Gezahlt, std::min(now.Gezahlt + now.Summe - was.Summe, named));
    }
    if (team.Fee && now.Bezahlt && !was.Bezahlt) {
        now.Gezahlt = std::max(was.Gezahlt, now.Gezahlt - now.Startgeld + *team.Fee);
        now.Bezahlt = now.Gezahlt >= now.Startgeld;
    }
    if (team.Portal) {
        // The list has neither extra runners nor rented chips. What had been paid for these is none
        // of its payments.
        const TCents extras = was.Gezahlt >= was.Summe ? was.Summe - was.Startgeld : 0;
        const TCents mehr = BookPortal(*team.Portal, now.Gezahlt - extras, now, protokoll);
        // Who has got it back hasn't paid.
        if (mehr < 0) now.Bezahlt = false;
    } else if (team.IsSilent && now.Gebucht > 0) {
        protokoll.TellChange("Zahlungen der Liste", "fehlt jetzt dort, bleibt hier bezahlt",
                             now.Name + ": " + FeeText(FromCents(now.Gebucht)));
    }
    now.Bezahlt = now.Bezahlt || (now.Startgeld > 0 && now.Gezahlt >= now.Startgeld);
    const TCents rest = now.Summe - now.Gezahlt;
    const bool hasPaid = now.Gezahlt != 0 || was.Gezahlt != 0;
    if (hasPaid && rest != 0 && rest != was.Summe - was.Gezahlt) {
        TellOpen(now, protokoll);
    }
}

void TImportBezahlt::Book(const TOLWKDaten& wk, TKarteiTable& teilnDB,
                          IImportProtokoll& protokoll) {
    // A list that names what some have paid has nothing from the others.
    const bool namesPaid = std::ranges::any_of(
        teams_, [](const auto& team) { return team.second.Portal.has_value(); });
    for (auto& [idNr, team] : teams_) {
        if (namesPaid && team.IsSilent && !team.Portal) team.Portal = 0;
    }
    TStaffelSummen others = before_;
    const TStaffelSummen after = ChangeZahlungen(wk, 0, [&](int idNr, TStaffelSumme& now) {
        const auto team = teams_.find(idNr);
        if (team == teams_.end()) return;
        others.erase(idNr);
        const bool wasMarked = now.Bezahlt;
        BookTeam(idNr, team->second, now, protokoll);
        if (now.Bezahlt == wasMarked || !teilnDB.Locate(Teiln::IdNr, idNr)) return;
        teilnDB.Edit();
        teilnDB.FieldByName(Teiln::Bezahlt).SetValue(now.Bezahlt);
        teilnDB.Post();
    });
    // They owe more or less by it too, as when it has another class.
    for (const auto& [idNr, team] : NewlyOpen(others, after)) TellOpen(team, protokoll);
}
