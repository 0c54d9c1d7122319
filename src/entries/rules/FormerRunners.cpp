#include "entries/rules/FormerRunners.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/rules/Runners.h"
#include "tables/dataset/FilterText.h"

static TOwnOfRunner OwnOf(const TKarteiTable& runner) {
    const QVariantList its =
        ValuesOf(runner.FieldList(Keys(TeilnSt::DBIdNr, TeilnSt::IOFIdNr, TeilnSt::ChipNr,
                                       TeilnSt::MietChip, TeilnSt::AdressIdNr)));
    TOwnOfRunner own{its[0], its[1], its[2], its[3], {}};
    const QVariant& link = its[4];
    if (link.isNull()) return own;
    TOwnTable addresses(TKarteiTable(runner.DatabaseName(), Adress::Table));
    if (!addresses.Locate(Adress::IdNr, link)) return own;
    for (int i = 0; i < addresses.FieldCount(); ++i) {
        own.Adresse[addresses.Fields(i).FieldName()] = addresses.Fields(i).AsString();
    }
    return own;
}

// As he stands in another place of his club.
static std::optional<TOwnOfRunner> FindInClub(const TKarteiTable& teilnStDB, int clubNr) {
    const TRunnerSigns now(teilnStDB);
    if (now.IsNobody() || clubNr <= VakantClubNr) return {};
    TOwnTable runners(teilnStDB), teams(TKarteiTable(teilnStDB.DatabaseName(), Teiln::Table));
    runners.SetFilter(FilterText(TeilnSt::Name, now.Name));
    runners.SetFiltered(true);
    for (; !runners.Eof(); runners.Next()) {
        const bool isHere = runners.FieldByName(TeilnSt::IdNr).Value() ==
                            teilnStDB.FieldByName(TeilnSt::IdNr).Value();
        const QVariant team = runners.FieldByName(TeilnSt::StIdNr).Value();
        if (!isHere && TRunnerSigns(runners).Key == now.Key &&
            teams.Lookup(Teiln::IdNr, team, Teiln::ClubNr) == clubNr) {
            return OwnOf(runners);
        }
    }
    return {};
}

bool IsSomebodyElse(const TDataSet& runner, bool isKnown) {
    const auto named = [](const TLaeufer& its) { return TRunnerSigns({its.Name, its.Vorname, 0}); };
    const TRunnerSigns former = named(TLaeufer::Edited(runner)), now = named(TLaeufer(runner));
    if (former.IsNobody()) return !now.IsNobody();
    if (Compare(former, now)) return false;
    const auto keeps = [&](const char* name) {
        const TField& field = runner.FieldByName(name);
        return !field.AsString().isEmpty() && field.Value() == field.OldValue();
    };
    const bool isMarried = keeps(TeilnSt::Vorname) && keeps(TeilnSt::Jgg) && keeps(TeilnSt::ChipNr);
    return now.IsNobody() || isKnown || !isMarried;
}

std::optional<TOwnOfRunner> TFormerRunners::Find(const TKarteiTable& teilnStDB, int clubNr) const {
    const QString key = TRunnerSigns(teilnStDB).Key;
    if (key == TRunnerSigns(TLaeufer::Edited(teilnStDB)).Key) return {};
    const auto own = FindInClub(teilnStDB, clubNr);
    const auto his = typedOver_.find({clubNr, key});
    return own || his == typedOver_.end() ? own : his->second;
}

std::optional<TOwnOfRunner> TFormerRunners::Exchange(const TKarteiTable& teilnStDB, int clubNr) {
    const TRunnerSigns former(TLaeufer::Edited(teilnStDB));
    const std::optional<TOwnOfRunner> own = Find(teilnStDB, clubNr);
    TOwnTable runners(teilnStDB);
    const QVariant place = teilnStDB.FieldByName(TeilnSt::IdNr).Value();
    if (!former.IsNobody() && runners.Locate(TeilnSt::IdNr, place)) {
        typedOver_[{clubNr, former.Key}] = OwnOf(runners);
    }
    if (!IsSomebodyElse(teilnStDB, own.has_value())) return {};
    // What stands with nobody was entered for whoever comes.
    return own || former.IsNobody() ? own : TOwnOfRunner();
}
