#include "startlists/rules/Startliste.h"

#include "data/rules/LookupTexts.h"
#include "data/rules/QVZeiten.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/Wertung.h"
#include "framework/basics/ZNML.h"
#include "reports/window/ListGroups.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/RecordReader.h"

// --- Texts ---

void TStlFelder::WriteTo(ILabelFields& to) const {
    for (const auto& [feldId, text] : texts_) to.WriteFeld(text, feldId);
}

QString TStlFelder::operator[](int feldId) const {
    const auto found = std::ranges::find(texts_, feldId, &std::pair<int, QString>::first);
    return found == texts_.end() ? QString() : found->second;
}

// For a number that its table doesn't have, as in LookupTexts.h.
static QString UnknownText(const QVariant& nr) {
    return VarToInt(nr) < 0 ? "" : "???";
}

QString TStlStaffel::ClubText(bool abkFirst) const {
    if (!Club->ClubOK) return UnknownText(ClubNr);
    return (abkFirst ? FormatClubAbkOrt : FormatClubOrtAbk)(Club->Ort, Club->Abk);
}

QString TStlStaffel::KatKurz() const {
    return Kat ? Kat->KatKurz : UnknownText(KatNr);
}

QString TStlStaffel::KatLang() const {
    return Kat ? Kat->KatLang : UnknownText(KatNr);
}

QString TStlStaffel::AKPrefix() const {
    return AKKen ? MLText("AK_notclass") + ' ' : QString();
}

QString TStlStaffel::Name() const {
    return AKPrefix() + FormatTeamBez(ClubText(), StBez);
}

// --- Starts ---

TStlStrecke TStlStaffel::Strecke(int lNr) const {
    return lNr >= 1 && lNr <= std::ssize(Strecken) ? Strecken[lNr - 1] : TStlStrecke();
}

bool TStlStart::IsImNotstart() const {
    return Strecke().Start == Staffel->Kat->Notstart.at(Laeufer->Leg());
}

bool TStlStart::IsWaiting() const {
    return Strecke().Start == Zeit::Keine && !Strecke().IsNichtAngetreten;
}

bool TStlStart::LacksStart() const {
    return IsWaiting() && (Staffel->ClubNr != QVariant(VakantClubNr) || Staffel->HasZiel);
}

// --- Reading ---

TStartliste::TStartliste(const TQVExportDBs& dbs, int nameLayout, std::optional<int> onlyKatNr) {
    for (dbs.KatDB.First(); !dbs.KatDB.Eof(); dbs.KatDB.Next()) {
        const TKatStarts kat = KatStartsOf(dbs.KatDB);
        kats_[kat.KatNr] = kat;
    }
    ReadStaffeln(dbs, onlyKatNr);
    ReadLaeufer(dbs.TeilnStDB, nameLayout);
    // A team that another PC moves meanwhile may come twice.
    QSet<int> seen;
    for (TRecordReader team(dbs.TeilnDB, QStringList{Teiln::IdNr}); team.Next();) {
        const TStlStaffel* staffel = FindStaffel(team.Value(0).toInt());
        if (!staffel || seen.contains(staffel->IdNr)) continue;
        seen += staffel->IdNr;
        order_.push_back(staffel);
        ++counts_[staffel->KatNr.toInt()];
        for (const TStlLaeufer& laeufer : staffel->Laeufer) {
            laeufer_.insert(laeufer.IdNr, {staffel, &laeufer});
        }
    }
}

static TStlStrecke ReadStrecke(TDataSet& teilnDB, TQVZeiten& zeiten, const TKatStarts& kat,
                               int lNr) {
    TStlStrecke strecke{zeiten.CalcStartzeit(lNr),
                        teilnDB.FieldByName(Teiln::Start(lNr)).AsInteger() == Zeit::Notstart};
    if (kat.Notstart[lNr] == Zeit::Keine && !kat.IsRestartLeg(lNr)) return strecke;
    bool notstart;
    const TWKZeit gesamt = zeiten.CalcGesamtzeit(lNr - 1, notstart, SSMMSSHH);
    TWKZeit ziel = zeiten.CalcZielzeit(lNr - 1, false, SSMMSSHH);
    if (ziel.IsNull()) ziel = gesamt;
    strecke.ZielVorher = ziel.ncKen == Wertung::NichtAngetreten ? Zeit::NichtAngetreten : ziel.Wert;
    strecke.IsNichtAngetreten = gesamt.ncKen == Wertung::NichtAngetreten;
    return strecke;
}

void TStartliste::ReadStaffeln(const TQVExportDBs& dbs, std::optional<int> onlyKatNr) {
    TDataSet& teilnDB = dbs.TeilnDB;
    const auto value = [&](const char* field) { return teilnDB.FieldByName(field).Value(); };
    TQVZeiten zeiten(0, teilnDB, dbs.KatDB);
    // Class by class, so that the table of classes seldom has to move.
    const TIndexGuard index(teilnDB);
    teilnDB.SetIndexFieldNames(Teiln::KatNr);
    for (teilnDB.First(); !teilnDB.Eof(); teilnDB.Next()) {
        TStlStaffel staffel;
        staffel.KatNr = value(Teiln::KatNr);
        if (onlyKatNr && staffel.KatNr != QVariant(*onlyKatNr)) continue;
        FillExtraFelder(staffel, teilnDB);
        staffel.IdNr = value(Teiln::IdNr).toInt();
        staffel.StartNr = value(Teiln::StartNr);
        staffel.ClubNr = value(Teiln::ClubNr);
        staffel.StBez = value(Teiln::StBez).toString();
        staffel.AKKen = value(Teiln::AKKen).toBool();

        const auto [club, isNew] = clubs_.try_emplace(VarToInt(staffel.ClubNr));
        if (isNew) club->second = LoadClubExport(staffel.ClubNr, dbs.ClubDB);
        staffel.Club = &club->second;

        staffel.Kat = FindKat(VarToInt(staffel.KatNr));
        // TQVZeiten would go there itself, but take another PC's lock for a team without times.
        const bool hasKat =
            staffel.Kat && (dbs.KatDB.FieldByName(Kat::KatNr).Value() == staffel.KatNr ||
                            dbs.KatDB.Locate(Kat::KatNr, staffel.KatNr));
        for (int lNr = 1; hasKat && lNr <= staffel.Kat->AnzL; ++lNr) {
            staffel.Strecken.push_back(ReadStrecke(teilnDB, zeiten, *staffel.Kat, lNr));
            staffel.HasZiel |= zeiten.CalcZielzeit(lNr, false, SSMMSSHH).Wert < Zeit::Keine;
        }
        const int idNr = staffel.IdNr;
        staffeln_[idNr] = std::move(staffel);
    }
}

void TStartliste::ReadLaeufer(TDataSet& teilnStDB, int nameLayout) {
    TListFields felder;
    felder.Add(LaeuferFelder(teilnStDB));
    const TListStyle style{.NameLayout = nameLayout, .Anzeige = {}};
    const auto read = [&] {
        TStlLaeufer laeufer{teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger(),
                            teilnStDB.FieldByName(TeilnSt::LNr).AsInteger()};
        felder.Write(laeufer.Felder, style);
        return laeufer;
    };
    std::set<int> withXtras;
    for (teilnStDB.First(); !teilnStDB.Eof(); teilnStDB.Next()) {
        const auto staffel = staffeln_.find(teilnStDB.FieldByName(TeilnSt::StIdNr).AsInteger());
        if (staffel == staffeln_.end()) continue;
        if (!teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean()) {
            staffel->second.Laeufer.push_back(read());
        } else if (!TeilnStLeer(teilnStDB)) {
            withXtras.insert(staffel->first);
        }
    }
    // Only beside extra runners is anybody left out; those few teams are read once more.
    const TFilterGuard filter(teilnStDB);
    for (auto& [idNr, staffel] : staffeln_) {
        std::vector<TStlLaeufer>& laeufer = staffel.Laeufer;
        std::ranges::stable_sort(laeufer, {}, &TStlLaeufer::LNr);
        if (!withXtras.contains(idNr)) continue;
        laeufer.clear();
        ForEachTeilnSt(idNr, teilnStDB, [&](const TTeilnStZeile&) { laeufer.push_back(read()); });
    }
}

// --- Finding ---

const TKatStarts* TStartliste::FindKat(int katNr) const {
    const auto found = kats_.find(katNr);
    return found == kats_.end() ? nullptr : &found->second;
}

const TStlStaffel* TStartliste::FindStaffel(int idNr) const {
    const auto found = staffeln_.find(idNr);
    return found == staffeln_.end() ? nullptr : &found->second;
}

std::optional<TStlStart> TStartliste::FindLaeufer(int idNr) const {
    const auto found = laeufer_.find(idNr);
    return found == laeufer_.end() ? std::nullopt : std::optional(*found);
}

TStartliste::TStaffeln
TStartliste::Staffeln(const std::function<bool(const TStlStaffel&)>& isWanted) const {
    TStaffeln wanted;
    for (const TStlStaffel* staffel : order_) {
        if (staffel->IsReserve()) continue;
        if (!isWanted || isWanted(*staffel)) wanted.push_back(staffel);
    }
    return wanted;
}

std::vector<TStlStart> TStartliste::RestartLaeufer(const TStaffeln& staffeln, int onlyLNr) {
    std::vector<TStlStart> starts;
    for (const TStlStaffel* staffel : staffeln) {
        for (const TStlLaeufer& laeufer : staffel->Laeufer) {
            if (!staffel->Kat || !staffel->Kat->IsRestartLeg(laeufer.Leg())) continue;
            if (onlyLNr == 0 || laeufer.Leg() == onlyLNr) starts.push_back({staffel, &laeufer});
        }
    }
    return starts;
}

std::vector<TStlStart> TStartliste::NotstartLaeufer(int zeit) const {
    std::vector<TStlStart> starts;
    if (zeit >= Zeit::Keine) return starts;
    for (const TStlStaffel* staffel : order_) {
        const TKatStarts* kat = staffel->Kat;
        if (!kat || kat->IsReserve()) continue;
        if (staffel->ClubNr == QVariant(VakantClubNr) && !staffel->HasZiel) continue;
        const std::vector<int> legs = kat->LegsAt(kat->Notstart, zeit);
        for (const TStlLaeufer& laeufer : staffel->Laeufer) {
            if (std::ranges::count(legs, laeufer.Leg())) starts.push_back({staffel, &laeufer});
        }
    }
    std::ranges::stable_sort(starts, {}, [](const TStlStart& start) {
        return std::pair(start.Staffel->StartNr.toInt(), start.Laeufer->Leg());
    });
    return starts;
}
