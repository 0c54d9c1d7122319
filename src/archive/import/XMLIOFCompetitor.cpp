#include "archive/import/XMLIOFCompetitor.h"

#include "base/Abort.h"

TXMLImportIOFCompetitor::TChildren TXMLImportIOFCompetitor::BeginList(const TTag& root) {
    if (!root.Is("CompetitorList")) Abort();
    XMLDocType = "CompetitorList";
    person_ = &Teilnehmer;
    return &TXMLImportIOFCompetitor::InList;
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::InList(const TTag& tag) {
    if (!tag.Is("Competitor")) return {};
    Teilnehmer = {};
    club_ = {};
    return TElement{.Children = IsIOFV3 ? &TXMLImportIOFCompetitor::InCompetitor
                                        : &TXMLImportIOFCompetitor::InCompetitorV2,
                    .End = [this] { WriteRecord(); }};
}

// --- IOF XML 3.0 ---

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::InCompetitor(const TTag& tag) {
    if (tag.Is("Person")) return Person(tag);
    if (tag.Is("ControlCard")) return ControlCard(tag);
    if (tag.Is("Class")) {
        const bool hasKat = !(Teilnehmer.KatNr + Teilnehmer.KatKurz + Teilnehmer.KatLang).isEmpty();
        return hasKat ? TElement() : TElement{&TXMLImportIOFCompetitor::InClass};
    }
    if (tag.Is("Organisation")) {
        return club_.IsNamed() ? TElement() : TElement{&TXMLImportIOFCompetitor::InOwnOrganisation};
    }
    if (!tag.Is("Score")) return {};
    const bool isRang = tag.Attributes.size() == 1 && IsTag(tag["type"], "RankingPosition");
    return Into(isRang ? Teilnehmer.Rang : Teilnehmer.RangPunkte);
}

// A card of any other system counts as one of SportIdent, unless the runner has a real one.
TXMLImportIOFCompetitor::TElement TXMLImportIOFCompetitor::ControlCard(const TTag& tag) {
    const QString system = tag["punchingSystem"];
    if (IsTag(system, "Daze")) return Into(Teilnehmer.DazeCard);
    return Into(system.isEmpty() || IsTag(system, "SI") ? Teilnehmer.SICard : Teilnehmer.Card);
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::InOwnOrganisation(const TTag& tag) {
    for (const char* name : {"Id", "Name", "ShortName", "MediaName", "Country"}) {
        if (tag.Is(name)) return InOrganisation(tag);
    }
    return {};
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::InClass(const TTag& tag) {
    if (tag.Is("Id")) return FirstInto(Teilnehmer.KatNr);
    if (tag.Is("Name")) return Into(Teilnehmer.KatLang);
    if (tag.Is("ShortName")) return Into(Teilnehmer.KatKurz);
    return {};
}

// --- IOF XML 2.0.3 ---

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::InCompetitorV2(const TTag& tag) {
    if (tag.Is("Person")) return Person(tag);
    if (tag.Is("Club")) return TElement{&TXMLImportIOFCompetitor::InOwnClub};
    if (tag.Is("ClubId")) return Into(club_.Nr);
    if (tag.Is("CCard")) return TElement{&TXMLImportIOFCompetitor::InCCard};
    if (tag.Is("Rank")) return TElement{&TXMLImportIOFCompetitor::InRank};
    if (tag.Is("PreSelectedClass")) return TElement{&TXMLImportIOFCompetitor::InPreSelectedClass};
    return {};
}

// Its country has a name too, and its addresses have countries.
TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::InOwnClub(const TTag& tag) {
    if (tag.Is("ClubId")) return Into(club_.Nr);
    if (tag.Is("Name") || tag.Is("ShortName")) return Into(club_.Name);
    if (tag.Is("Country")) return TElement{&TXMLImportIOFCompetitor::InCountry};
    return InCountry(tag);
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::InCountry(const TTag& tag) {
    return tag.Is("CountryId") ? InClub(tag) : TElement();
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::InRank(const TTag& tag) {
    if (tag.Is("RankPosition")) return Into(Teilnehmer.Rang);
    if (tag.Is("RankValue")) return Into(Teilnehmer.RangPunkte);
    return {};
}

TXMLImportIOFCompetitor::TChild TXMLImportIOFCompetitor::InPreSelectedClass(const TTag& tag) {
    if (tag.Is("ClassId")) return FirstInto(Teilnehmer.KatNr);
    return {};
}

// --- The line ---

void TXMLImportIOFCompetitor::WriteRecord() {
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
