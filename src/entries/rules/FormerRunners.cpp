#include "entries/rules/FormerRunners.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/rules/Runners.h"
#include "tables/dataset/FilterText.h"

static TPersonalData PersonalDataOf(const TKarteiTable& runner) {
    const QVariantList its =
        ValuesOf(runner.FieldList(Keys(TeilnSt::DBIdNr, TeilnSt::IOFIdNr, TeilnSt::ChipNr,
                                       TeilnSt::MietChip, TeilnSt::AdressIdNr)));
    TPersonalData own{its[0], its[1], its[2], its[3], {}};
    const QVariant& link = its[4];
    if (link.isNull()) return own;
    TTableCursor addresses(TKarteiTable(runner.DatabaseName(), Adress::Table));
    if (!addresses.Locate(Adress::IdNr, link)) return own;
    for (int i = 0; i < addresses.FieldCount(); ++i) {
        own.Adresse[addresses.Fields(i).FieldName()] = addresses.Fields(i).AsString();
    }
    return own;
}

// As he stands in another place of his club.
static std::optional<TPersonalData> FindSameRunnerInClub(const TKarteiTable& teilnStDB,
                                                         int clubNr) {
    const TRunnerIdentity now(teilnStDB);
    if (now.HasNoName() || clubNr <= VakantClubNr) return {};
    TTableCursor runners(teilnStDB), teams(TKarteiTable(teilnStDB.DatabaseName(), Teiln::Table));
    runners.SetFilter(FilterText(TeilnSt::Name, now.Name));
    runners.SetFiltered(true);
    for (; !runners.Eof(); runners.Next()) {
        const bool isHere = runners.FieldByName(TeilnSt::IdNr).Value() ==
                            teilnStDB.FieldByName(TeilnSt::IdNr).Value();
        const QVariant team = runners.FieldByName(TeilnSt::StIdNr).Value();
        if (!isHere && TRunnerIdentity(runners).Key == now.Key &&
            teams.Lookup(Teiln::IdNr, team, Teiln::ClubNr) == clubNr) {
            return PersonalDataOf(runners);
        }
    }
    return {};
}

bool IsPersonReplaced(const TDataSet& runner, bool isKnown) {
    const auto named = [](const TPersonKey& its) {
        return TRunnerIdentity({its.Name, its.Vorname, 0});
    };
    const TRunnerIdentity former = named(TPersonKey::BeforeEdit(runner)),
                          now = named(TPersonKey(runner));
    if (former.HasNoName()) return !now.HasNoName();
    if (Compare(former, now)) return false;
    const auto keeps = [&](const char* name) {
        const TField& field = runner.FieldByName(name);
        return !field.AsString().isEmpty() && field.Value() == field.OldValue();
    };
    const bool isMarried = keeps(TeilnSt::Vorname) && keeps(TeilnSt::Jgg) && keeps(TeilnSt::ChipNr);
    return now.HasNoName() || isKnown || !isMarried;
}

std::optional<TPersonalData> TFormerRunners::Find(const TKarteiTable& teilnStDB, int clubNr) const {
    const QString key = TRunnerIdentity(teilnStDB).Key;
    if (key == TRunnerIdentity(TPersonKey::BeforeEdit(teilnStDB)).Key) return {};
    const auto own = FindSameRunnerInClub(teilnStDB, clubNr);
    const auto his = typedOver_.find({clubNr, key});
    return own || his == typedOver_.end() ? own : his->second;
}

std::optional<TPersonalData> TFormerRunners::Exchange(const TKarteiTable& teilnStDB, int clubNr) {
    const TRunnerIdentity former(TPersonKey::BeforeEdit(teilnStDB));
    const std::optional<TPersonalData> own = Find(teilnStDB, clubNr);
    TTableCursor runners(teilnStDB);
    const QVariant place = teilnStDB.FieldByName(TeilnSt::IdNr).Value();
    if (!former.HasNoName() && runners.Locate(TeilnSt::IdNr, place)) {
        typedOver_[{clubNr, former.Key}] = PersonalDataOf(runners);
    }
    if (!IsPersonReplaced(teilnStDB, own.has_value())) return {};
    // What stands with nobody was entered for whoever comes.
    return own || former.HasNoName() ? own : TPersonalData();
}
