/*
 * Turns each competitor of the list into one line of fields. ReadListChild clears the shared
 * records Teilnehmer and club_ when a competitor starts and picks the child reader for the file's
 * version. The readers below it store texts in these two records, and WriteRecord puts them in
 * column order when the element ends. A new column therefore needs both a reader that stores it
 * and a place in WriteRecord.
 */
#include "archive/import/XMLIOFCompetitor.h"

#include "base/Abort.h"

TXMLImportIOFCompetitor::TChildReader TXMLImportIOFCompetitor::BeginListOrAbort(const TTag& root) {
    if (!root.Is("CompetitorList")) Abort();
    XMLDocType = "CompetitorList";
    // Points at the member itself, so ReadListChild may clear Teilnehmer by assignment without the
    // pointer going stale.
    person_ = &Teilnehmer;
    return &TXMLImportIOFCompetitor::ReadListChild;
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::ReadListChild(const TTag& tag) {
    if (!tag.Is("Competitor")) return {};
    // Without this reset, a runner without a card or class would get those of the runner before.
    Teilnehmer = {};
    club_ = {};
    return TElement{.Children = IsIOFV3 ? &TXMLImportIOFCompetitor::ReadCompetitorChild
                                        : &TXMLImportIOFCompetitor::ReadCompetitorChildV2,
                    .End = [this] { WriteRecord(); }};
}

// --- IOF XML 3.0 ---

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::ReadCompetitorChild(const TTag& tag) {
    if (tag.Is("Person")) return ReadPerson(tag);
    if (tag.Is("ControlCard")) return ReadControlCard(tag);
    if (tag.Is("Class")) {
        // Any stored number or name counts as a class, so the first class that has one wins and
        // later ones are skipped. After a class with Id 10, one with Id 20 is ignored.
        const bool hasKat = !(Teilnehmer.KatNr + Teilnehmer.KatKurz + Teilnehmer.KatLang).isEmpty();
        return hasKat ? TElement() : TElement{&TXMLImportIOFCompetitor::ReadClassChild};
    }
    if (tag.Is("Organisation")) {
        return club_.IsNamed() ? TElement()
                               : TElement{&TXMLImportIOFCompetitor::ReadRunnerClubChild};
    }
    if (!tag.Is("Score")) return {};
    // A score is a rank only if its type is "RankingPosition" and it has no other attribute. Any
    // other score, also one without a type, goes to the ranking points.
    const bool isRang = tag.Attributes.size() == 1 && IsTag(tag["type"], "RankingPosition");
    return TextInto(isRang ? Teilnehmer.Rang : Teilnehmer.RangPunkte);
}

// A card of an unknown system is imported as a SportIdent card, unless the runner has one already.
TXMLImportIOFCompetitor::TElement TXMLImportIOFCompetitor::ReadControlCard(const TTag& tag) {
    // A card without a system counts as SportIdent. One of another system goes to Card, which
    // WriteRecord uses only if SICard is empty.
    const QString system = tag["punchingSystem"];
    if (IsTag(system, "Daze")) return TextInto(Teilnehmer.DazeCard);
    return TextInto(system.isEmpty() || IsTag(system, "SI") ? Teilnehmer.SICard : Teilnehmer.Card);
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::ReadRunnerClubChild(const TTag& tag) {
    // Passes on just the children that fill the club columns of the line. Other details of the
    // organisation are not read.
    for (const char* name : {"Id", "Name", "ShortName", "MediaName", "Country"}) {
        if (tag.Is(name)) return ReadOrganisationChild(tag);
    }
    return {};
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::ReadClassChild(const TTag& tag) {
    if (tag.Is("Id")) return FirstTextInto(Teilnehmer.KatNr);
    if (tag.Is("Name")) return TextInto(Teilnehmer.KatLang);
    if (tag.Is("ShortName")) return TextInto(Teilnehmer.KatKurz);
    return {};
}

// --- IOF XML 2.0.3 ---

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::ReadCompetitorChildV2(const TTag& tag) {
    if (tag.Is("Person")) return ReadPerson(tag);
    if (tag.Is("Club")) return TElement{&TXMLImportIOFCompetitor::ReadRunnerClubChildV2};
    // The club's number may stand here without a club element. The line then has a club number but
    // no club name.
    if (tag.Is("ClubId")) return TextInto(club_.Nr);
    if (tag.Is("CCard")) return TElement{&TXMLImportIOFCompetitor::ReadCCardChild};
    if (tag.Is("Rank")) return TElement{&TXMLImportIOFCompetitor::ReadRankChild};
    if (tag.Is("PreSelectedClass"))
        return TElement{&TXMLImportIOFCompetitor::ReadPreSelectedClassChild};
    return {};
}

// The country in a club element has a name too, which must not replace the club's name.
TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::ReadRunnerClubChildV2(const TTag& tag) {
    if (tag.Is("ClubId")) return TextInto(club_.Nr);
    if (tag.Is("Name") || tag.Is("ShortName")) return TextInto(club_.Name);
    // The country's number may stand inside a country element or directly in the club, so both
    // ways lead to ReadCountryChild.
    if (tag.Is("Country")) return TElement{&TXMLImportIOFCompetitor::ReadCountryChild};
    return ReadCountryChild(tag);
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::ReadCountryChild(const TTag& tag) {
    return tag.Is("CountryId") ? ReadClubChild(tag) : TElement();
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::ReadRankChild(const TTag& tag) {
    if (tag.Is("RankPosition")) return TextInto(Teilnehmer.Rang);
    if (tag.Is("RankValue")) return TextInto(Teilnehmer.RangPunkte);
    return {};
}

TXMLImportIOFCompetitor::TChild
TXMLImportIOFCompetitor::ReadPreSelectedClassChild(const TTag& tag) {
    // Unlike in 3.0, a second class is opened too, so the first number must be kept here: with 10
    // and then 20, KatNr stays 10.
    if (tag.Is("ClassId")) return FirstTextInto(Teilnehmer.KatNr);
    return {};
}

// --- The line ---

void TXMLImportIOFCompetitor::WriteRecord() {
    constexpr int FreeFields = 6;
    const TCompetitor& t = Teilnehmer;
    TXMLAdresse a = t.Adresse;
    // The names are left out of this test, so a runner with nothing but a name gets empty address
    // columns. Blanks alone don't count as an address either.
    const bool hasAdresse =
        !(a.Strasse + a.PLZ + a.Ort + a.Tel + a.EMail + a.Fax + a.Mobil).trimmed().isEmpty();
    a.Nachname = t.Family;
    a.Vorname = t.Given;

    // The position in this list decides the column, so the empty texts here and below must stay,
    // or all later fields would shift.
    QStringList fields{
        {}, IsIOFV3 ? FirstNonEmpty(t.SICard, t.Card) : t.SICard, t.DazeCard, t.DBIdNr};
    fields << t.Family << t.Given << t.Jgg << t.Sex;
    fields << club_.Nr << "" << FirstNonEmpty(club_.Name, club_.ShortName, club_.MediaName)
           << club_.Nat << ""
           << "";
    // If one name is missing, the other fills both columns: "HE" without a long name gives "HE"
    // twice. A 2.0.3 list gives only a number, so both stay empty.
    fields << t.KatNr << FirstNonEmpty(t.KatKurz, t.KatLang) << FirstNonEmpty(t.KatLang, t.KatKurz);
    // The list of FreeFields empty texts is appended as six empty columns.
    fields << t.Rang << t.RangPunkte << QStringList(FreeFields);
    fields << AdressFieldValues(hasAdresse ? a : TXMLAdresse()) << "" << t.IOFIdNr;
    WriteFields(fields << "");
}
