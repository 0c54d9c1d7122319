#include "courses/import/VerteilungImport.h"

#include "courses/import/XMLCourseData.h"
#include "courses/rules/Kombis.h"
#include "data/rules/courses/BahnTeile.h"
#include "framework/basics/ZNML.h"

namespace {

constexpr auto KeineKombination = "Keine Kombination angegeben";

struct TIdAndName {
    QString Id, Name;

    QString NameOrId() const { return Name.isEmpty() ? Id : Name; }
};
TIdAndName SplitIdAndName(const QString& text) {
    const qsizetype mark = text.indexOf('/');
    if (mark < 0) return {{}, text};
    return {text.left(mark).trimmed(), text.mid(mark + 1).trimmed()};
}

TIdAndName ParseIdAndName(const QString& text, TKombiFormat form) {
    return form == kfXMLV2 ? SplitIdAndName(text) : TIdAndName{{}, text};
}

int ParseVarianteNumberOrReject(const QString& text) {
    bool isNumber = false;
    const int tbNr = text.mid(text.startsWith('#') ? 1 : 0).toInt(&isNumber);
    if (!isNumber) Reject("Einfach-Modus: Kombination muss eine Zahl sein");
    return tbNr;
}

int OrderWithinLegOf(const TImportLine& line) {
    return std::max(line.Int(VerteilungFeld::LegOrder), 1);
}

} // namespace

TVerteilungImport::TVerteilungImport(const TVerteilungTables& dbs, TKombiFormat form)
    : format_(form),
      bahnenDB_(dbs.BahnenDB),
      bahnen_(ReadBahnDefs(dbs.BahnenDB)),
      staffeln_(dbs),
      varianten_(dbs.BahnTeilDB),
      sollPosten_(dbs.BahnTeilDB) {}

// --- The lines ---

void TVerteilungImport::CollectVarianteAndFirstRunner(const TImportLine& line) {
    CatchRejection({}, [&] {
        const TStaffel& staffel = staffeln_.StaffelOrReject(line.Int(VerteilungFeld::StartNr));
        const int leg = line.Int(VerteilungFeld::Leg);
        const int bahnNr = staffeln_.KatOrReject(staffel).BahnNr(leg);
        const QString text = line.Text(VerteilungFeld::Kombi);
        const QString family = CourseFamilyOf(line), bez = bahnen_.value(bahnNr).Bez;
        const QString name = GetVariantenName(text, family.isEmpty() ? bez : family);
        varianteNames_[bahnNr].insert(ParseIdAndName(name, format_).NameOrId().toUpper());
        if (OrderWithinLegOf(line) == 1) hasFirst_.insert({staffel.StartNr, leg});
    });
}

QString TVerteilungImport::CourseFamilyOf(const TImportLine& line) const {
    return format_ == kfXMLV3 ? line.Text(VerteilungFeld::Family) : QString();
}

void TVerteilungImport::ImportLaeufer(const TImportLine& line) {
    const QString text = GetVariantenName(line.Text(VerteilungFeld::Kombi), CourseFamilyOf(line));
    if (text.isEmpty() || text == "/") Reject(KeineKombination);
    TStaffel& staffel = staffeln_.StaffelOrReject(line.Int(VerteilungFeld::StartNr));
    const TKatBahnen& kat = staffeln_.KatOrReject(staffel);
    const int leg = line.Int(VerteilungFeld::Leg), order = OrderWithinLegOf(line);
    if (leg < 1 || leg > kat.AnzL()) Reject("Strecke des Laeufers fehlt oder ist falsch");
    if (order > 1 && (!kat.Xtras[leg - 1] || order > LNrsPerLeg)) Reject("Fehler Xtra-Laeufer");
    QList<int> posten;
    for (int field = VerteilungFeld::Posten; field <= line.Count(); ++field) {
        const int codeNr = line.Text(field).toInt(); // start and finish have no number
        if (codeNr > 0) posten += codeNr;
    }
    ImportKombi(staffel, FindOrAddLNr(staffel, leg, order), text, CourseFamilyOf(line), posten);
}

int TVerteilungImport::FindOrAddLNr(TStaffel& staffel, int leg, int order) {
    if (format_ == kfNumber) return order > 1 ? XtraLNr(leg, order - 1) : leg;
    const TStrecke strecke{staffel.StartNr, leg};
    if (!lNrs_.contains(strecke)) lNrs_.emplace(strecke, ComputeLNrOrderOrReject(staffel, leg));
    QList<int>& lNrs = lNrs_[strecke];
    // Maps are also printed for possible late entries, so the file may have one runner more than
    // the leg. Adds a place for him.
    if (order > 1 && order == lNrs.size() + 1) lNrs += staffeln_.AppendXtraPlace(staffel, leg);
    return lNrs.value(order - 1);
}

QList<int> TVerteilungImport::ComputeLNrOrderOrReject(TStaffel& staffel, int leg) {
    QList<int> lNrs, leere;
    bool isRead = false;
    for (const TLaeuferKombi& runner : staffel.Laeufer) {
        if (runner.Leg() != leg) continue;
        const bool isRepeated = !runner.IsXtra() && staffeln_.HasDuplicateRecord(runner);
        isRead |= isRepeated;
        if (!isRepeated && runner.MapNr > 0) (runner.IsNobody ? leere : lNrs) += runner.LNr;
    }
    const bool hasFirst = hasFirst_.contains({staffel.StartNr, leg});
    // When a card was read, another runner may have become the leg's regular runner. So nobody
    // knows whom the file means by runner number 1, and the line is rejected.
    if (hasFirst && isRead) Reject("Auf dieser Strecke ist schon ein Chip gelesen");
    // If the file has no runner number 1 for this leg, the leg had no regular runner at the export.
    // Adds the regular runner's LNr at the front, so that number 2 is the first extra runner.
    if (!hasFirst && lNrs.value(0) != leg) lNrs.prepend(leg);
    return lNrs + leere;
}

void TVerteilungImport::ImportStaffel(const TImportLine& line) {
    TStaffel& staffel = staffeln_.StaffelOrReject(line.Int(VerteilungFeld::StartNr));
    const QStringList texts =
        line.Texts(VerteilungFeld::StartNr + 1, staffeln_.KatOrReject(staffel).AnzL());
    if (texts.contains("")) Reject(KeineKombination);
    for (int leg = 1; leg <= texts.size(); ++leg) {
        try {
            ImportKombi(staffel, leg, texts[leg - 1]);
        } catch (const ERejected& rejected) {
            Reject(texts[leg - 1] + ": " + MLText(rejected.what()));
        }
    }
}

// Rejects a forking whose controls differ from those in the file, since courses and variants
// may have changed after the export.
void TVerteilungImport::ImportKombi(TStaffel& staffel, int lNr, const QString& text,
                                    const QString& family, const QList<int>& posten) {
    const int leg = TImportStaffeln::LaeuferOrReject(staffel, lNr).Leg();
    const TKombi kombi = FindKombiOrReject(staffel, leg, text, family);
    if (!posten.isEmpty() && kombi.TbNr != TKombi::NoTbNr &&
        posten != sollPosten_.Of(staffeln_.KatOrReject(staffel).BahnNr(leg), kombi)) {
        Reject("Diese Nummer hat andere Posten als die Zeile");
    }
    staffeln_.StoreAndShareKombi(staffel, lNr, kombi);
}

TKombi TVerteilungImport::FindKombiOrReject(const TStaffel& staffel, int leg, const QString& text,
                                            const QString& family) {
    const int bahnNr = staffeln_.KatOrReject(staffel).BahnNr(leg);
    if (bahnNr == KeineBahn) Reject("Keine Bahn definiert fuer diese Strecke");
    if (!bahnen_.contains(bahnNr)) Reject("Bahn nicht gefunden");
    const TBahnDef& bahn = bahnen_[bahnNr];
    RejectIfFamilyOfOtherBahn(family, bahn);
    const bool hasNoFamily = format_ == kfXMLV3 && family.isEmpty() && !BahnHasKombi(text, bahn);
    return ParseKombiOrReject(hasNoFamily ? GetVariantenName(text, bahn.Bez) : text, bahn);
}

// Rejects the line if `family` is the name of a stored course that the leg doesn't have. Accepts an
// unknown name, since the leg's course may have been renamed.
void TVerteilungImport::RejectIfFamilyOfOtherBahn(const QString& family,
                                                  const TBahnDef& bahn) const {
    const QString bez = AsStored(bahnenDB_.FieldByName(Bahnen::Bez), family);
    const auto hasFamilyName = [&](const TBahnDef& each) { return each.HasBez(bez); };
    if (bez.isEmpty() || hasFamilyName(bahn) || std::ranges::none_of(bahnen_, hasFamilyName))
        return;
    Reject(MLText("Diese Strecke hat die Bahn:") + ' ' + bahn.Bez);
}

// --- A forking ---

TKombi TVerteilungImport::ParseKombiOrReject(const QString& text, const TBahnDef& bahn) {
    if (bahn.SimpleModus) {
        const std::optional<int> tbNr = FindTbNr(text, bahn.BahnNr);
        if (!tbNr) Reject("Einfach-Modus: Kombination unbekannt");
        return {VarName(1), *tbNr};
    }
    const QString letters =
        NormalizeKombi(format_ == kfXMLV2 ? SplitIdAndName(text).Name : text, bahn);
    if (const QString fehler = GetKombiFehler(letters, bahn); !fehler.isEmpty()) Reject(fehler);
    return {letters};
}

bool TVerteilungImport::BahnHasKombi(const QString& text, const TBahnDef& bahn) {
    if (bahn.SimpleModus) return FindTbNr(text, bahn.BahnNr).has_value();
    return GetKombiFehler(NormalizeKombi(text, bahn), bahn).isEmpty();
}

std::optional<int> TVerteilungImport::FindTbNr(const QString& text, int bahnNr) {
    if (format_ == kfName) return FindTbNrByName(text, bahnNr);
    if (format_ != kfNumber) return FindTbNrByNameOrId(text, bahnNr);
    const QList<TVariante>& varianten = varianten_.Of(bahnNr);
    const int tbNr = ParseVarianteNumberOrReject(text);
    if (std::ranges::count(varianten, tbNr, &TVariante::TbNr) == 0) return std::nullopt;
    return tbNr;
}

// Returns std::nullopt if variants with different controls match the name, since a wrong guess
// would make the runner mispunch.
std::optional<int> TVerteilungImport::FindTbNrByName(const QString& name, int bahnNr) {
    QList<int> numbers = varianten_.FindTbNrsByName(bahnNr, name);
    if (numbers.isEmpty() && IsTruncatedNameUniqueInFile(name, bahnNr)) {
        numbers = varianten_.FindTbNrsByTruncatedName(bahnNr, name);
    }
    const auto postenOf = [&](int tbNr) { return sollPosten_.Of(bahnNr, {VarName(1), tbNr}); };
    const bool isAmbiguous = std::ranges::any_of(
        numbers, [&](int tbNr) { return postenOf(tbNr) != postenOf(numbers.first()); });
    if (numbers.isEmpty() || isAmbiguous) return std::nullopt;
    return numbers.first();
}

// Returns whether no other name in the file equals `name` after truncation. Older versions stored
// long names truncated.
bool TVerteilungImport::IsTruncatedNameUniqueInFile(const QString& name, int bahnNr) const {
    const auto namen = varianteNames_.find(bahnNr);
    if (namen == varianteNames_.end()) return false;
    return std::ranges::count_if(namen->second, [&](const QString& each) {
               return EqualsIgnoreCase(varianten_.TruncatedName(each),
                                       varianten_.TruncatedName(name));
           }) == 1;
}

// Finds a variant by its name or, if `text` has no name, by its id. Variants may be stored as
// "id/name".
std::optional<int> TVerteilungImport::FindTbNrByNameOrId(const QString& text, int bahnNr) {
    const TIdAndName named = ParseIdAndName(text, format_);
    for (const TVariante& variante : varianten_.Of(bahnNr)) {
        if (!variante.ImportVar.contains('/')) continue;
        const TIdAndName stored = SplitIdAndName(variante.ImportVar);
        if (named.Name.isEmpty() ? EqualsIgnoreCase(stored.Id, named.Id)
                                 : EqualsIgnoreCase(stored.Name, named.Name))
            return variante.TbNr;
    }
    return FindTbNrByName(named.NameOrId(), bahnNr);
}
