#include "entries/rules/FormerRunners.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "entries/rules/Runners.h"

using TOwn = TFormerRunners::TOwn;

static TOwn OwnOf(const TDataSet& runner, TOwnTable& addresses) {
    TOwn own{runner.FieldByName(TeilnSt::DBIdNr).Value(),
             runner.FieldByName(TeilnSt::IOFIdNr).Value(),
             {}};
    const QVariant link = runner.FieldByName(TeilnSt::AdressIdNr).Value();
    if (link.isNull() || !addresses.Locate(Adress::IdNr, link)) return own;
    for (int i = 0; i < addresses.FieldCount(); ++i) {
        own.Adresse[addresses.Fields(i).FieldName()] = addresses.Fields(i).AsString();
    }
    return own;
}

static bool ShareId(const TOwn& one, const TOwn& other) {
    const auto isSame = [](const QVariant& id, const QVariant& its) {
        return !id.toString().isEmpty() && id == its;
    };
    return isSame(one.DBIdNr, other.DBIdNr) || isSame(one.IOFIdNr, other.IOFIdNr);
}

std::optional<TOwn> TFormerRunners::Exchange(const TKarteiTable& teilnStDB,
                                             const TKarteiTable& adressDB) {
    const int place = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const int team = teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger();
    const QString key = TRunnerSigns(teilnStDB).Key;
    std::vector<TFormer>& formers = teams_[{AktWK()->Kennung(), team}];
    // So most runners are entered, and needn't wait for the tables.
    const bool wasNobody = TRunnerSigns(TLaeufer::Edited(teilnStDB)).IsNobody();
    if (wasNobody && formers.empty()) return {};

    std::optional<TOwn> mate;
    TOwnTable runners(teilnStDB), addresses(adressDB);
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetRange({team}, {team});
    for (runners.First(); !runners.Eof(); runners.Next()) {
        const TRunnerSigns runner(runners);
        if (runner.IsNobody()) continue;
        if (runners.FieldByName(TeilnSt::IdNr).AsInteger() != place) {
            if (runner.Key == key) mate = OwnOf(runners, addresses);
            continue;
        }
        const TFormer former{runner.Key, place, OwnOf(runners, addresses)};
        std::erase_if(formers, [&](const TFormer& one) {
            return one.Key == former.Key && (one.Place == place || ShareId(one.Own, former.Own));
        });
        formers.push_back(former);
    }

    const TFormer* found = nullptr;
    for (const TFormer& one : formers) {
        if (one.Key == key && (!found || found->Place != place)) found = &one;
    }
    // Of two with the same name he is the one who was here.
    if (mate && (!found || found->Place != place || ShareId(found->Own, *mate))) return mate;
    return found ? std::optional(found->Own) : std::nullopt;
}
