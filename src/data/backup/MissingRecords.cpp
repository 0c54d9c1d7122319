#include "data/backup/MissingRecords.h"

#include "data/backup/OpenedTable.h"
#include "data/rules/TableChanges.h"
#include "data/rules/names/NamedRecords.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/WKZeit.h"
#include "framework/tabledb/DBTables.h"
#include "tables/dataset/RecordReader.h"

#include <map>
#include <set>

namespace {

QSet<int> NumbersOf(TDataSet& table, const char* field) {
    QSet<int> numbers;
    for (TRecordReader record(table, QStringList{field}); record.Next();) {
        numbers += record.Value(0).toInt();
    }
    return numbers;
}

// --- Clubs ---

const QStringList ClubAdressen{Club::AdressIdNr(1), Club::AdressIdNr(2), Club::AdressIdNr(3)};

void AppendClub(TDataSet& quellDB, TDataSet& clubDB, int clubNr) {
    clubDB.Append();
    InitClubRec(clubDB);
    CopyRecordFields(quellDB, clubDB);
    clubDB.FieldByName(Club::ClubNr).SetValue(clubNr);
    for (const QString& field : ClubAdressen) clubDB.FieldByName(field).Clear();
    ClearPayments(clubDB);
}

void FillClub(const TDataSet& quellDB, TDataSet& clubDB) {
    clubDB.Edit();
    for (const char* name : {Club::Nat, Club::ClubOrt, Club::Region, Club::ArchivIdNr, Club::Num1,
                             Club::Num2, Club::Text1, Club::Text2}) {
        TField& field = clubDB.FieldByName(name);
        if (field.AsString().isEmpty()) field.SetValue(quellDB.FieldByName(name).Value());
    }
}

// Into the club that is being edited, unless it has some of its own.
void CopyAdressen(const TDataSet& quellDB, TDataSet& quellAdressDB, TDataSet& clubDB,
                  TKarteiTable& adressDB) {
    const auto isThere = [&](const QString& name) { return !clubDB.FieldByName(name).IsNull(); };
    if (std::ranges::any_of(ClubAdressen, isThere)) return;
    for (const QString& name : ClubAdressen) {
        const QVariant idNr = quellDB.FieldByName(name).Value();
        if (idNr.isNull() || !quellAdressDB.Locate(Adress::IdNr, idNr)) continue;
        adressDB.Append();
        CopyRecordFields(quellAdressDB, adressDB);
        PostNumbered(adressDB);
        clubDB.FieldByName(name).SetValue(adressDB.FieldByName(Adress::IdNr).Value());
    }
}

// --- Classes ---

// "H35 Herren" isn't "H21 Herren", which the other competition has too.
std::optional<int> FindKat(TOpenedTable& katDB, const TOpenedTable& quellDB,
                           const std::set<QString>& quellNamen) {
    const QString kurz = quellDB.Text(Kat::KatKurz);
    if (!kurz.isEmpty() && !IsKatKurzFree(katDB, kurz)) return katDB.Int(Kat::KatNr);
    const std::optional<int> found =
        FindNamedKat(katDB, quellDB.Int(Kat::KatNr), kurz, quellDB.Text(Kat::KatLang));
    if (!found) return {};
    return quellNamen.contains(katDB.Text(Kat::KatKurz).toCaseFolded()) ? std::nullopt : found;
}

// Starts are times of day. Those before the zero time couldn't be held.
void TakeStarts(TDataSet& katDB, const TKatUebernahme& takes, bool takesStartNr) {
    const auto setTime = [&](const QString& name, bool isTaken) {
        TField& field = katDB.FieldByName(name);
        const int zeit = field.IsNull() ? Zeit::Keine : field.AsInteger();
        const int moved = zeit + takes.Nullzeit;
        if (zeit >= Zeit::Keine) return;
        field.SetValue(isTaken && moved >= 0 ? moved : Zeit::Keine);
    };
    setTime(Kat::StartZ1, takes.Starts);
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        setTime(Kat::NotStartZ1(lNr), takes.Starts);
        setTime(Kat::RestartZ(lNr), takes.Starts);
        if (!takes.Starts) katDB.FieldByName(Kat::RestartL(lNr)).SetValue(Zeit::Keine);
        katDB.FieldByName(Kat::ErgDr(lNr)).SetValue(0);
        katDB.FieldByName(Kat::ErgDrOW(lNr)).SetValue(0);
    }
    if (takesStartNr) return;
    katDB.FieldByName(Kat::StartNr1).Clear();
    katDB.FieldByName(Kat::Vakant).Clear();
}

void CopyFunkposten(TOpenedTable& quellDB, TKarteiTable& spKatDB, int fromKatNr, int toKatNr) {
    for (quellDB.First(); !quellDB.Eof(); quellDB.Next()) {
        if (quellDB.Int(SpKat::KatNr) != fromKatNr) continue;
        spKatDB.Append();
        CopyRecordFields(quellDB, spKatDB);
        spKatDB.FieldByName(SpKat::KatNr).SetValue(toKatNr);
        PostNumbered(spKatDB);
    }
}

std::map<int, QString> BahnNamen(const QString& verz) {
    TOpenedTable bahnenDB(verz, Bahnen::Table);
    std::map<int, QString> namen;
    for (TRecordReader bahn(bahnenDB, QStringList{Bahnen::BahnNr, Bahnen::Bez}); bahn.Next();) {
        namen[bahn.Value(0).toInt()] = bahn.Value(1).toString().toCaseFolded();
    }
    return namen;
}

} // namespace

void ClearPayments(TDataSet& clubDB) {
    for (int i = 1; i <= 5; ++i) {
        clubDB.FieldByName(Club::SGAnz(i)).SetValue(0);
        clubDB.FieldByName(Club::SG(i)).SetValue(0.0);
    }
}

void AddMissingClubs(const QString& quellVerz, const QString& zielVerz) {
    TOpenedTable quellDB(quellVerz, Club::Table), quellAdressDB(quellVerz, Adress::Table);
    TOpenedTable clubDB(zielVerz, Club::Table, true), adressDB(zielVerz, Adress::Table, true);
    const QSet<int> wanted = NumbersOf(quellDB, Club::ClubNr);
    for (; !quellDB.Eof(); quellDB.Next()) {
        const int clubNr = quellDB.Int(Club::ClubNr);
        if (clubNr == VakantClubNr || clubNr == BckClubNr) continue; // the program makes them
        if (FindNamedClub(clubDB, clubNr, quellDB.Text(Club::Abk), quellDB.Text(Club::Ort))) {
            FillClub(quellDB, clubDB);
        } else {
            AppendClub(quellDB, clubDB, FreeClubNr(clubDB, clubNr, wanted));
        }
        CopyAdressen(quellDB, quellAdressDB, clubDB, adressDB);
        clubDB.Post();
    }
}

void AddMissingKats(const QString& quellVerz, const QString& zielVerz,
                    const TKatUebernahme& takes) {
    TOpenedTable quellDB(quellVerz, Kat::Table), quellTypDB(quellVerz, KatTyp::Table);
    TOpenedTable quellSpKatDB(quellVerz, SpKat::Table);
    TOpenedTable katDB(zielVerz, Kat::Table, true), katTypDB(zielVerz, KatTyp::Table, true);
    TOpenedTable spKatDB(zielVerz, SpKat::Table, true);
    const QSet<int> wanted = NumbersOf(quellDB, Kat::KatNr);
    std::set<QString> quellNamen;
    for (TRecordReader kat(quellDB, QStringList{Kat::KatKurz}); kat.Next();) {
        quellNamen.insert(kat.Value(0).toString().toCaseFolded());
    }
    // Where numbers have been given, those of other classes would be among them.
    const QSet<int> startNrn = NumbersOf(katDB, Kat::StartNr1);
    const bool takesStartNr = takes.Starts && (startNrn - QSet<int>{0}).isEmpty();
    QStringList newTypes;
    for (; !quellDB.Eof(); quellDB.Next()) {
        const int katNr = quellDB.Int(Kat::KatNr);
        if (katNr == ReserveKatNr || FindKat(katDB, quellDB, quellNamen)) continue;
        const int neuNr = FreeKatNr(katDB, katNr, wanted);
        const QString typ =
            quellTypDB.Locate(KatTyp::IdNr, quellDB.FieldByName(Kat::KatTyp1).Value())
                ? quellTypDB.Text(KatTyp::Name)
                : QString();
        const QVariant typNr = FindOrAppendKatTyp(katTypDB, typ, newTypes);
        katDB.Append();
        InitKatRec(katDB);
        CopyRecordFields(quellDB, katDB);
        katDB.FieldByName(Kat::KatNr).SetValue(neuNr);
        katDB.FieldByName(Kat::KatTyp1).SetValue(typNr.isNull() ? QVariant(0) : typNr);
        TakeStarts(katDB, takes, takesStartNr);
        for (int lNr = 1; lNr <= MaxLegs && !takes.Bahnen; ++lNr) {
            katDB.FieldByName(Kat::BahnNr(lNr)).Clear();
        }
        katDB.Post();
        CopyFunkposten(quellSpKatDB, spKatDB, katNr, neuNr);
    }
}

void FollowBahnen(const QString& formerVerz, const QString& zielVerz) {
    const std::map<int, QString> former = BahnNamen(formerVerz);
    std::map<QString, int> now;
    for (const auto& [bahnNr, name] : BahnNamen(zielVerz)) now[name] = bahnNr;
    TOpenedTable katDB(zielVerz, Kat::Table, true);
    for (; !katDB.Eof(); katDB.Next()) {
        katDB.Edit();
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            TField& field = katDB.FieldByName(Kat::BahnNr(lNr));
            const auto name = former.find(field.AsInteger());
            const auto bahn = name == former.end() ? now.end() : now.find(name->second);
            if (field.IsNull()) continue;
            field.SetValue(bahn == now.end() ? QVariant() : QVariant(bahn->second));
        }
        katDB.Post();
    }
}
