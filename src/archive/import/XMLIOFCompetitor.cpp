#include "archive/import/XMLIOFCompetitor.h"

#include "base/Abort.h"

using TReader = TXMLImportIOFCompetitor;

TReader::TChildren TReader::BeginList(const TTag& root) {
    if (!root.Is("CompetitorList")) Abort();
    XMLDocType = "CompetitorList";
    person_ = &Teilnehmer;
    return &TReader::InList;
}

TReader::TChild TReader::InList(const TTag& tag) {
    if (!tag.Is("Competitor")) return {};
    Teilnehmer = {};
    club_ = {};
    return TElement{.Children = IsIOFV3 ? &TReader::InCompetitor : &TReader::InCompetitorV2,
                    .End = [this] { WriteRecord(); }};
}

// --- IOF XML 3.0 ---

TReader::TChild TReader::InCompetitor(const TTag& tag) {
    if (tag.Is("Person")) return Person(tag);
    if (tag.Is("ControlCard")) return ControlCard(tag);
    if (tag.Is("Class")) {
        const bool hasKat = !(Teilnehmer.KatNr + Teilnehmer.KatKurz + Teilnehmer.KatLang).isEmpty();
        return hasKat ? TElement() : TElement{&TReader::InClass};
    }
    if (tag.Is("Organisation")) {
        return club_.IsNamed() ? TElement() : TElement{&TReader::InOwnOrganisation};
    }
    if (!tag.Is("Score")) return {};
    const bool isRang = tag.Attributes.size() == 1 && IsTag(tag["type"], "RankingPosition");
    return Into(isRang ? Teilnehmer.Rang : Teilnehmer.RangPunkte);
}

// A card of any other system counts as one of SportIdent, unless the runner has a real one.
TReader::TElement TReader::ControlCard(const TTag& tag) {
    const QString system = tag["punchingSystem"];
    if (IsTag(system, "Daze")) return Into(Teilnehmer.DazeCard);
    return Into(system.isEmpty() || IsTag(system, "SI") ? Teilnehmer.SICard : Teilnehmer.Card);
}

TReader::TChild TReader::InOwnOrganisation(const TTag& tag) {
    for (const char* name : {"Id", "Name", "ShortName", "MediaName", "Country"}) {
        if (tag.Is(name)) return InOrganisation(tag);
    }
    return {};
}

TReader::TChild TReader::InClass(const TTag& tag) {
    if (tag.Is("Id")) return FirstInto(Teilnehmer.KatNr);
    if (tag.Is("Name")) return Into(Teilnehmer.KatLang);
    if (tag.Is("ShortName")) return Into(Teilnehmer.KatKurz);
    return {};
}

// --- IOF XML 2.0.3 ---

TReader::TChild TReader::InCompetitorV2(const TTag& tag) {
    if (tag.Is("Person")) return Person(tag);
    if (tag.Is("Club")) return TElement{&TReader::InOwnClub};
    if (tag.Is("ClubId")) return Into(club_.Nr);
    if (tag.Is("CCard")) return TElement{&TReader::InCCard};
    if (tag.Is("Rank")) return TElement{&TReader::InRank};
    if (tag.Is("PreSelectedClass")) return TElement{&TReader::InPreSelectedClass};
    return {};
}

// Its country has a name too, and its addresses have countries.
TReader::TChild TReader::InOwnClub(const TTag& tag) {
    if (tag.Is("ClubId")) return Into(club_.Nr);
    if (tag.Is("Name") || tag.Is("ShortName")) return Into(club_.Name);
    if (tag.Is("Country")) return TElement{&TReader::InCountry};
    return InCountry(tag);
}

TReader::TChild TReader::InCountry(const TTag& tag) {
    return tag.Is("CountryId") ? InClub(tag) : TElement();
}

TReader::TChild TReader::InRank(const TTag& tag) {
    if (tag.Is("RankPosition")) return Into(Teilnehmer.Rang);
    if (tag.Is("RankValue")) return Into(Teilnehmer.RangPunkte);
    return {};
}

TReader::TChild TReader::InPreSelectedClass(const TTag& tag) {
    if (tag.Is("ClassId")) return FirstInto(Teilnehmer.KatNr);
    return {};
}

// --- The line ---

void TReader::WriteRecord() {
    constexpr int FreeFields = 6;
    const TCompetitor& t = Teilnehmer;
    TXMLAdresse a = t.Adresse;
    const bool hasAdresse =
        !(a.Strasse + a.PLZ + a.Ort + a.Tel + a.EMail + a.Fax + a.Mobil).trimmed().isEmpty();
    a.Nachname = t.Family;
    a.Vorname = t.Given;

    QStringList fields{{}, IsIOFV3 ? FirstOf(t.SICard, t.Card) : t.SICard, t.DazeCard, t.DBIdNr};
    fields << t.Family << t.Given << t.Jgg << t.Sex;
    fields << club_.Nr << "" << FirstOf(club_.Name, club_.ShortName, club_.MediaName) << club_.Nat
           << ""
           << "";
    fields << t.KatNr << FirstOf(t.KatKurz, t.KatLang) << FirstOf(t.KatLang, t.KatKurz);
    fields << t.Rang << t.RangPunkte << QStringList(FreeFields);
    fields << AdressFields(hasAdresse ? a : TXMLAdresse()) << "" << t.IOFIdNr;
    WriteFields(fields << "");
}
