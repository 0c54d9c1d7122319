#include "courses/import/BahnImport.h"

#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/OLTables.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBFieldTexts.h"
#include "framework/tabledb/DBKeys.h"
#include "tables/dataset/RecordReader.h"

// Accepts "4.25" and "4,25". Returns null if the text is no number.
static QVariant ParseKm(QString text) {
    bool isNumber = false;
    const double km = text.remove('"').replace(',', '.').toDouble(&isNumber);
    return isNumber && std::isfinite(km) ? km : QVariant();
}

TBahnImport::TBahnImport(const TBahnImportContext& context)
    : TBahnImportContext(context), Varianten(DBs.BahnTeilDB), kats_(ReadKatBahnen(DBs.KatDB)) {
    for (TRecordReader posten(DBs.PosbesDB); posten.Next();) {
        posten_ += posten[PosBes::CodeNr].toInt();
    }
}

QList<TBahnImport::TRecord> TBahnImport::ParseRecords(const QStringList& lines,
                                                      const TCSVFormat&) const {
    QList<TRecord> records;
    for (const QString& line : lines) {
        if (!line.trimmed().isEmpty()) records.append(TRecord{TImportLine(line)});
    }
    return records;
}

bool TBahnImport::TryOrLogError(const TImportLine& line, TImportCounts& counts,
                                const QString& reason, const std::function<void()>& work) {
    const QString rejected = CatchRejection(reason, work);
    if (rejected.isEmpty()) return true;
    DBs.Tables.Cancel();
    ++counts.Fehler;
    Protokoll.WriteErrorLine(line.Raw(), rejected);
    return false;
}

TBahnImport::TOptionalText TBahnImport::TextIfPresent(const TImportLine& line, int field) {
    if (!line.OverwritesField(field)) return {};
    return line.Text(field);
}

// --- Controls ---

QList<int> TBahnImport::ParsePostenOrReject(const QStringList& codes) {
    QList<int> posten;
    for (const QString& code : codes.mid(0, MaxTeilPosten)) {
        if (code.isEmpty()) break;
        if (code.toInt() < 1) Reject(MLText("Code-Nr. unzulaessig:") + ' ' + code);
        posten += code.toInt();
    }
    return posten;
}

QList<int> TBahnImport::InsertPosten(const TImportLine& line, const QStringList& codes) {
    const QList<int> posten = ParsePostenOrReject(codes);
    const QString rest = codes.mid(MaxTeilPosten).join(' ').trimmed();
    if (!rest.isEmpty()) {
        Protokoll.WriteErrorLine(
            line.Raw(), MLText("Hoechstens 64 Posten. Nicht geprueft werden:") + ' ' + rest);
    }
    for (const int codeNr : posten) {
        if (HasPosten(codeNr)) {
            ++Counts.Posten.Updates;
            continue;
        }
        try {
            DBs.PosbesDB.Append();
            InitPosbesRec(DBs.PosbesDB);
            DBs.PosbesDB.FieldByName(PosBes::CodeNr).SetValue(codeNr);
            DBs.PosbesDB.FieldByName(PosBes::PBes).SetValue(MLText("Importiert"));
            DBs.PosbesDB.Post();
        } catch (...) {
            ++Counts.Posten.Fehler;
            throw;
        }
        posten_ += codeNr;
        ++Counts.Posten.Inserts;
    }
    return posten;
}

// --- Courses ---

bool TBahnImport::LocateBahn(const QString& bez) {
    const QString stored = AsStored(DBs.BahnenDB.FieldByName(Bahnen::Bez), bez);
    return DBs.BahnenDB.Locate(Bahnen::Bez, stored, loCaseInsensitive);
}

int TBahnImport::AktBahnNr() const {
    return DBs.BahnenDB.FieldByName(Bahnen::BahnNr).AsInteger();
}

QString TBahnImport::AktBahnText() const {
    return QString::number(AktBahnNr()) + ' ' + DBs.BahnenDB.FieldByName(Bahnen::Bez).AsString();
}

int TBahnImport::NextAutoBahnNr() const {
    constexpr int FirstAutoBahnNr = 9001;
    return GetNextIdNr(DBs.BahnenDB, {}, FirstAutoBahnNr);
}

void TBahnImport::RejectUnlessSimpleBahn() const {
    const auto value = [&](const char* field) { return DBs.BahnenDB.FieldByName(field).Value(); };
    const bool isSingle = value(Bahnen::AnzTb) == 1 && value(Bahnen::AnzVar) == 1;
    if (isSingle || value(Bahnen::SimpleModus).toBool()) return;
    Reject("Bahn muss im Einfach-Modus definiert sein");
}

void TBahnImport::AppendSimpleBahn(const QString& bez, const TOptionalText& start,
                                   const TOptionalText& ziel) {
    TKarteiTable& bahn = DBs.BahnenDB;
    const int bahnNr = NextAutoBahnNr();
    bahn.Append();
    InitBahnenRec(bahn);
    bahn.FieldByName(Bahnen::BahnNr).SetValue(bahnNr);
    bahn.FieldByName(Bahnen::Bez).SetValue(bez);
    bahn.FieldByName(Bahnen::SimpleModus).SetValue(true);
    bahn.FieldByName(Bahnen::AnzTb).SetValue(1);
    bahn.FieldByName(Bahnen::AnzVar).SetValue(0);
    SetStartAndZiel(start, ziel);
    bahn.Post();
    FilterAndAdjustBahnTeile(bahn, DBs.BahnTeilDB, 1,
                             0); // removes parts left over from a deleted course
    DBs.BahnTeilDB.SetFiltered(false);
    ++Counts.Bahnen.Inserts;
    Protokoll.WriteErrorLine(QString::number(bahnNr) + ' ' + bez, "Bahn neu eingefuegt");
}

void TBahnImport::SetStartAndZiel(const TOptionalText& start, const TOptionalText& ziel) {
    if (start) SetIntFeldFromStr(DBs.BahnenDB, Bahnen::StartCodeNr, *start);
    if (ziel) SetIntFeldFromStr(DBs.BahnenDB, Bahnen::ZielStr, *ziel);
}

void TBahnImport::AssignTo(int katNr, const QList<int>& legs, bool areLegsStated) {
    if (!DBs.KatDB.Locate(Kat::KatNr, katNr)) Reject(KatNotAssigned);
    QSet<int>& choice = candidateBahnen_[katNr];
    if (!areLegsStated) choice += AktBahnNr();
    const bool isOpen = !areLegsStated && choice.size() > 1;
    // Whether the file gives a leg two courses, for example because forks are separate courses.
    bool hasOther = false;
    DBs.KatDB.Edit();
    for (const int leg : legs) {
        int& bahnNr = kats_[katNr].BahnNrs[leg - 1];
        if (areLegsStated && statedLegs_.contains({katNr, leg})) {
            hasOther |= bahnNr != AktBahnNr();
        } else if (areLegsStated) {
            bahnNr = AktBahnNr();
            statedLegs_.emplace(katNr, leg);
        }
        const bool stays = statedLegs_.contains({katNr, leg}) || choice.contains(bahnNr);
        const int newBahnNr = stays ? bahnNr : AktBahnNr();
        DBs.KatDB.FieldByName(Kat::BahnNr(leg)).SetValue(isOpen && !stays ? QVariant() : newBahnNr);
    }
    DBs.KatDB.Post();
    if (hasOther) Reject("Die Datei hat schon eine andere Bahn fuer die Strecke");
}

// --- Parts ---

TVariante& TBahnImport::AppendSimpleVariante() {
    QList<TVariante>& varianten = Varianten.Of(AktBahnNr());
    TField& anzVar = DBs.BahnenDB.FieldByName(Bahnen::AnzVar);
    const int tbNr = anzVar.AsInteger() + 1;
    DBs.BahnenDB.Edit();
    anzVar.SetValue(tbNr);
    DBs.BahnenDB.FieldByName(Bahnen::SimpleModus).SetValue(true);
    DBs.BahnenDB.Post();
    if (!LocateBahnTeil(DBs.BahnTeilDB, AktBahnNr(), tbNr, VarName(1))) {
        AppendBahnTeil(DBs.BahnTeilDB, AktBahnNr(), tbNr, VarName(1));
    }
    return varianten.emplace_back(TVariante{tbNr});
}

static TBahnTeile::key_type KeyOf(const TDataSet& teil) {
    return {teil.FieldByName(BahnTeil::BahnNr).AsInteger(),
            teil.FieldByName(BahnTeil::TbNr).AsInteger(),
            teil.FieldByName(BahnTeil::Var).AsString()};
}

void TBahnImport::StoreTeil(const TOptionalText& importVar, const TOptionalText& km,
                            const TOptionalText& hm, const std::optional<QList<int>>& posten) {
    TKarteiTable& teil = DBs.BahnTeilDB;
    teil.Edit();
    if (importVar) teil.FieldByName(BahnTeil::ImportVar).SetValue(Varianten.StoredName(*importVar));
    if (km) teil.FieldByName(BahnTeil::BahnKm).SetValue(ParseKm(*km));
    if (hm) SetIntFeldFromStr(teil, BahnTeil::BahnHm, *hm);
    if (posten) SetQVBahnPosten(teil, *posten);
    teil.Post();
    importedTeile_.insert(KeyOf(teil));
}

void TBahnImport::MarkVarianteImported(int tbNr) {
    importedTeile_.insert({AktBahnNr(), tbNr, VarName(1)});
}

void TBahnImport::MergeVariantenOfRenamedBahnen(const TBahnSnapshot& previous) {
    const auto hasNummer = [](const TKombi& kombi) { return kombi.TbNr > 0; };
    if (std::ranges::none_of(previous.Kombis, hasNummer)) return;
    const auto isOfFile = [&](int bahnNr) {
        return std::ranges::any_of(importedTeile_,
                                   [&](const auto& teil) { return std::get<0>(teil) == bahnNr; });
    };
    std::set<int> mergedBahnen;
    for (const TKatBahnen& kat : ReadKatBahnen(DBs.KatDB)) {
        for (const int leg : kat.LegNumbers()) {
            const int bahnNr = kat.BahnNr(leg);
            const TBahnDef former = previous.Bahnen.value(previous.BahnNr(kat.KatNr, leg));
            if (previous.Bahnen.value(bahnNr).BahnNr == bahnNr || former.BahnNr < 1) continue;
            if (!former.SimpleModus || isOfFile(former.BahnNr)) continue;
            if (mergedBahnen.insert(bahnNr).second) MergeFormerVarianten(bahnNr, former.BahnNr);
        }
    }
}

void TBahnImport::MergeFormerVarianten(int bahnNr, int formerBahnNr) {
    TKarteiTable& bahn = DBs.BahnenDB;
    if (!bahn.Locate(Bahnen::BahnNr, bahnNr) || !bahn.FieldByName(Bahnen::SimpleModus).AsBoolean())
        return;
    TTableCursor teile(DBs.BahnTeilDB);
    TVarianten varianten(teile);
    QList<int> numbers = varianten.FindStoredTbNrs(formerBahnNr, varianten.Of(bahnNr));
    if (numbers.size() < 2 || numbers.count(0) == numbers.size()) return;

    auto anzVar = static_cast<int>(varianten.Of(formerBahnNr).size());
    std::erase_if(importedTeile_, [&](const auto& teil) { return std::get<0>(teil) == bahnNr; });
    FilterBahnTeile(teile, bahnNr);
    teile.First();
    for (int& tbNr : numbers) {
        if (tbNr == 0) tbNr = ++anzVar;
        teile.StoreValues(teile.FieldList(BahnTeil::TbNr), {tbNr});
        importedTeile_.insert(KeyOf(teile));
        teile.Next();
    }
    teile.SetFiltered(false);
    for (const TVariante& variante : varianten.Of(formerBahnNr)) {
        if (numbers.contains(variante.TbNr)) continue;
        LocateBahnTeil(teile, formerBahnNr, variante.TbNr, VarName(1));
        teile.AppendCopy();
        teile.FieldByName(BahnTeil::BahnNr).SetValue(bahnNr);
        PostWithNewIdNr(teile);
    }
    bahn.Edit();
    bahn.FieldByName(Bahnen::AnzVar).SetValue(anzVar);
    bahn.Post();
    DBs.BahnTeilDB.Refresh();
}

void TBahnImport::ClearImportVarsReusedByFile() {
    TKarteiTable& teil = DBs.BahnTeilDB;
    TField& importVar = teil.FieldByName(BahnTeil::ImportVar);
    const auto isOfFile = [&] { return importedTeile_.contains(KeyOf(teil)); };
    const auto nameInBahn = [&] {
        return std::pair(teil.FieldByName(BahnTeil::BahnNr).AsInteger(),
                         importVar.AsString().toUpper());
    };
    std::set<std::pair<int, QString>> ofFile;
    for (teil.First(); !teil.Eof(); teil.Next()) {
        if (isOfFile()) ofFile.insert(nameInBahn());
    }
    for (teil.First(); !teil.Eof(); teil.Next()) {
        if (importVar.IsNull() || isOfFile() || !ofFile.contains(nameInBahn())) continue;
        teil.Edit();
        importVar.Clear();
        teil.Post();
    }
}
