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

void TImportBezahlt::BookTeam(int idNr, const TTeam& team, TStaffelSumme& now,
                              IImportProtokoll& protokoll) {
    const auto before = before_.find(team.Former);
    const bool isKnown = before != before_.end(), isAnew = isKnown && team.Former != idNr;
    // All were deleted, and the list says all amounts again.
    const TStaffelSumme was =
        isKnown && !(isAnew && team.Portal) ? before->second : TStaffelSumme();
    if (isAnew) {
        now.Portal = was.Portal;
        now.Gezahlt = was.Of(now.Bezahlt, now.Startgeld, now.Summe);
    }
    if (was.Bezahlt && team.PaysMore) now.Gezahlt += std::max<TCents>(now.Summe - was.Summe, 0);
    if (team.Portal) {
        // It has neither extra runners nor rented chips. But who had paid these owes no more.
        const TCents owed = was.Gezahlt >= was.Summe ? now.Summe : now.Startgeld;
        const TCents open = owed - now.Gezahlt, news = *team.Portal - now.Portal;
        TCents mehr = std::max(news, -now.Gezahlt);
        if (news > 0 && now.Gezahlt > now.Portal) {
            // It may tell only now what the desk has taken. Then what it lacks of the fee is open
            // here, too; but just the sum that was open is another payment.
            const bool isRest = news == open && *team.Portal != now.Gezahlt;
            const TCents lacks = isRest ? 0 : std::max<TCents>(now.Startgeld - *team.Portal, 0);
            mehr = std::clamp<TCents>(open - lacks, 0, news);
        }
        if (mehr < news) {
            protokoll.TellChange("Zahlungen der Liste", "hier schon bezahlt",
                                 now.Name + ": " + FeeText(FromCents(news - mehr)));
        }
        now.Gezahlt += mehr;
        now.Portal = *team.Portal;
        if (mehr < 0 && now.Gezahlt == 0) now.Bezahlt = false;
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
