/*
 * Invents the members of the demo clubs and writes them, with clubs and addresses, into an
 * archive. The members aren't passed around: whoever needs them calls MakeMembers again and gets
 * the same people, because the dice start with a fixed seed. That is how the contact of a club is
 * also found among the runners of the archive.
 */
#include "People.h"

#include "data/competition/ArchivDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/ArchivTables.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"

namespace {

// Fixed instead of the current year, so that the years of birth don't depend on the day of the
// build.
constexpr int YearOfAges = 2026;
constexpr int FirstChipNr = 8100000; // a type of card with room for each course

// Several rows of one kind are joined. Names must be separated by exactly one blank, since a
// second one would give an empty name.
QStringList NamesOf(const TDemoText& text, const QString& kind) {
    QStringList names;
    for (const TDemoRow& row : text["Names"]) {
        if (row.Text("Of") == kind) names += row.Text("Names").split(' ');
    }
    return names;
}

QString ForMailAddress(const QString& name) {
    // The decomposition splits "ü" into "u" and a mark, which is then removed: "Müller" becomes
    // "muller". Letters that can't be decomposed, such as "ß", vanish.
    static const QRegularExpression others("[^a-z]");
    return name.toLower().normalized(QString::NormalizationForm_D).remove(others);
}

} // namespace

void TMember::Put(TDataSet& table) const {
    PutValues(table, {{TeilnSt::Name, Name},
                      {TeilnSt::Vorname, Vorname},
                      {TeilnSt::Jgg, Jgg},
                      {TeilnSt::Maennlich, Maennlich},
                      {TeilnSt::DBIdNr, DBIdNr()},
                      {TeilnSt::ChipNr, ChipNr}});
}

// Goes through the categories within each club. Each roll of the dice affects the following ones,
// so an additional roll or another order changes the people from there on.
std::vector<TMember> MakeMembers(const TDemoText& text) {
    const QStringList families = NamesOf(text, "Family");
    const QStringList firstNames[]{NamesOf(text, "Women"), NamesOf(text, "Men")};
    TDice dice(1);
    QSet<QString> taken;
    std::vector<TMember> members;
    for (const TDemoRow& club : text["Club"]) {
        for (const TDemoRow& kat : text["ArKat"]) {
            for (int i = 0; i < kat.Number("Members"); ++i) {
                TMember member{.IdNr = static_cast<int>(members.size()) + 1,
                               .ClubNr = club.Number("ClubNr"),
                               .KatNr = kat.Number("KatNr"),
                               .KatKurz = kat.Text("KatKurz"),
                               .Maennlich = kat.Text("Maennlich") == "yes"};
                // The index is a bool: 0 for women, 1 for men.
                const QStringList& names = firstNames[member.Maennlich];
                // Rolls until the full name is new in all clubs. The texts must offer more
                // combinations than there are members of that sex, or the loop wouldn't end.
                do {
                    member.Name = families[dice.Below(families.size())];
                    member.Vorname = names[dice.Below(names.size())];
                } while (taken.contains(member.Vorname + member.Name));
                taken += member.Vorname + member.Name;
                const int youngest = kat.Number("AlterVon"), oldest = kat.Number("AlterBis");
                // AlterBis itself isn't reached and must be greater than AlterVon. From 21 to 35,
                // the dice give 0 to 13, thus the years 2005 down to 1992.
                member.Jgg = YearOfAges - youngest - dice.Below(oldest - youngest);
                // Each member has a hundred numbers of its own, so no card occurs twice: member 7
                // gets one from 8100700 to 8100799.
                member.ChipNr = FirstChipNr + member.IdNr * 100 + dice.Below(100);
                members.push_back(member);
            }
        }
    }
    return members;
}

int AddAddress(const TDemoText& text, const TMember& member, TKarteiTable& adressDB) {
    // Relies on the clubs being numbered 1, 2, 3 and so on in the order of their rows.
    const TDemoRow club = text["Club"].at(member.ClubNr - 1);
    const QString mail =
        ForMailAddress(member.Vorname) + '@' + ForMailAddress(club.Text("Ort")) + ".example";
    return AddRecord(adressDB, nullptr, nullptr,
                     {{Adress::Name, member.Name},
                      {Adress::Vorname, member.Vorname},
                      {Adress::Strasse, club.Text("Strasse")},
                      {Adress::PLZ, club.Text("PLZ")},
                      {Adress::Ort, club.Text("Ort")},
                      {Adress::Tel, QString("0000 %1").arg(member.ChipNr % 100000)},
                      {Adress::EMail, mail}});
}

void AddClubs(const TDemoText& text, TKarteiTable& clubDB, void (*init)(TDataSet&),
              TKarteiTable& adressDB) {
    const std::vector<TMember> members = MakeMembers(text);
    for (const TDemoRow& club : text["Club"]) {
        // Searches from the end, so the contact is the club's last member. Each club needs at
        // least one, as the result is used without a check.
        const auto contact = std::ranges::find(members.rbegin(), members.rend(),
                                               club.Number("ClubNr"), &TMember::ClubNr);
        AddRecord(clubDB, init, &club,
                  {{Club::AdressIdNr(1), AddAddress(text, *contact, adressDB)}});
    }
}

void MakeArchive(const TDemoText& text, const QString& verz) {
    CreateNeuesArchiv(verz);
    TArchivDaten archiv;
    archiv.Create(verz);
    const TDemoRow head = text["Archive"].first();
    archiv.Bez = head.Text("Bez");
    archiv.NzDatum = QDate::fromString(head.Text("Datum"), Qt::ISODate).startOfDay();
    archiv.WriteWKCfg(0);

    TTableCursor katTypDB(archiv.CreateWKTable(ArKatTyp::Table));
    TTableCursor katDB(archiv.CreateWKTable(ArKat::Table));
    TTableCursor clubDB(archiv.CreateWKTable(ArClub::Table));
    TTableCursor adressDB(archiv.CreateWKTable(ArAdress::Table));
    TTableCursor teilnDB(archiv.CreateWKTable(ArTeiln::Table));
    InitKatTypDB(katTypDB);
    for (const TDemoRow& kat : text["ArKat"]) AddRecord(katDB, InitArKatRec, &kat);
    AddClubs(text, clubDB, nullptr, adressDB);
    // The same people as in AddClubs, numbered from 1. The defaults are set first, so that the
    // member's values replace them.
    for (const TMember& member : MakeMembers(text)) {
        teilnDB.Append();
        InitArTeilnRec(teilnDB);
        member.Put(teilnDB);
        PutValues(teilnDB, {{ArTeiln::IdNr, member.IdNr},
                            {ArTeiln::ClubNr, member.ClubNr},
                            {ArTeiln::KatNr, member.KatNr}});
        teilnDB.Post();
    }
}
