// The elements of an entry list in IOF XML 2.0.3. One that isn't known is looked through, so that
// "Family" is found inside "PersonName".
#include "entries/import/XMLImportIOFEntryRelay.h"

using TReader = TXMLImportIOFEntryRelay;

TReader::TChild TReader::InListV2(const TTag& tag) {
    if (!tag.Is("ClubEntry")) return {};
    club_ = {};
    isClubWritten_ = false;
    return TElement{.Children = &TReader::InClubEntry, .End = [this] {
                        WriteClub();
                        WriteEndOfRecord();
                    }};
}

TReader::TChild TReader::InClubEntry(const TTag& tag) {
    if (tag.Is("Club") || tag.Is("ClubId")) {
        club_ = {};
        return tag.Is("Club") ? TElement{&TReader::InClub} : Into(club_.Nr);
    }
    if (tag.Is("Contact")) return InClub(tag);
    if (!tag.Is("Entry")) return {};
    WriteClub();
    team_ = {};
    return TElement{.Children = &TReader::InEntry, .End = [this] {
                        if (team_.IsTeam) WriteTeam();
                    }};
}

// --- The club ---

// Further ones replace the third: the last is the contact for this entry.
void TReader::NextClubAdresseV2() {
    UseClubAdresse(std::min<int>(club_.AdrNr + 1, std::ssize(club_.Adressen)));
    *adresse_ = {};
}

TReader::TChild TReader::InClub(const TTag& tag) {
    if (tag.Is("ClubId")) return Into(club_.Nr);
    if (tag.Is("Name") || tag.Is("ShortName")) return FirstInto(club_.Name);
    if (tag.Is("OrganisationId")) return Into(club_.Region);
    if (tag.Is("CountryId")) {
        SetNation(tag);
        return TElement();
    }
    if (tag.Is("Contact")) {
        NextClubAdresseV2();
        return TElement{&TReader::InContact};
    }
    if (tag.Is("Address")) NextClubAdresseV2();
    if (tag.Is("Tele")) UseClubAdresse(std::max(club_.AdrNr, 1));
    return AddressOrTele(tag);
}

TReader::TChild TReader::InContact(const TTag& tag) {
    if (tag.Is("Family")) return AddedTo(adresse_->NAchname);
    if (tag.Is("Given")) return AddedTo(adresse_->Vorname);
    return AddressOrTele(tag);
}

TReader::TChild TReader::AddressOrTele(const TTag& tag) {
    static const std::pair<const char*, QString TXMLAdresse::*> fields[]{
        {"careOf", &TXMLAdresse::NAchname},   {"street", &TXMLAdresse::Strasse},
        {"zipCode", &TXMLAdresse::PLZ},       {"city", &TXMLAdresse::Ort},
        {"phoneNumber", &TXMLAdresse::Tel},   {"mobilePhoneNumber", &TXMLAdresse::Mobil},
        {"mailAddress", &TXMLAdresse::EMail}, {"faxNumber", &TXMLAdresse::Fax},
    };
    if (!tag.Is("Address") && !tag.Is("Tele")) return {};
    for (const auto& [attribute, field] : fields) {
        if (const QString text = tag[attribute]; !text.isEmpty()) adresse_->*field = text;
    }
    return TElement();
}

// --- A team ---

TReader::TChild TReader::InEntry(const TTag& tag) {
    if (tag.Is("EntryId")) return Into(team_.EntryIdNr);
    if (tag.Is("EntryDate")) return TElement{&TReader::InEntryDate};
    if (tag.Is("EntryClass")) return TElement{&TReader::InEntryClass};
    if (tag.Is("AllocationControl")) return TElement(); // names persons of other teams
    if (tag.Is("TeamName")) {
        team_.IsTeam = true;
        return FirstInto(team_.StBez);
    }
    if (tag.Is("TeamCompetitor")) {
        team_.IsTeam = true;
        AddMember();
        return TElement{&TReader::InTeamCompetitor};
    }
    // The standard itself has the runners' elements one after the other in the entry.
    if (tag.Is("Person") || tag.Is("PersonId")) AddMember();
    return team_.Members.empty() ? TChild() : InTeamCompetitor(tag);
}

TReader::TChild TReader::InEntryDate(const TTag& tag) {
    if (tag.Is("Date")) return Into(team_.EntryTime);
    return {};
}

TReader::TChild TReader::InEntryClass(const TTag& tag) {
    if (tag.Is("ClassId")) return FirstInto(team_.KatNr);
    if (tag.Is("ClassShortName")) return FirstInto(team_.KatKurz);
    return {};
}

// --- Its runners ---

TReader::TChild TReader::InTeamCompetitor(const TTag& tag) {
    if (tag.Is("PersonId")) return Into(Member().DBIdNr);
    if (tag.Is("CCard")) return TElement{&TReader::InCCard};
    if (tag.Is("TeamSequence")) return Into(Member().Leg);
    if (tag.Is("TeamOrder")) return LegOrder();
    if (tag.Is("Rank") || tag.Is("Club")) return TElement();
    if (!tag.Is("Person")) return {};
    SetSex(tag);
    return TElement{&TReader::InCompetitor};
}

TReader::TChild TReader::InCompetitor(const TTag& tag) {
    if (tag.Is("PersonId")) return Into(Member().DBIdNr);
    if (tag.Is("BirthDate")) return TElement{&TReader::InBirthDate};
    if (tag.Is("Family") || tag.Is("Given")) return InPersonName(tag);
    return AddressOrTele(tag);
}

TReader::TChild TReader::InBirthDate(const TTag& tag) {
    if (tag.Is("Date")) return BirthYear();
    return {};
}

TReader::TChild TReader::InCCard(const TTag& tag) {
    TMember& member = Member();
    if (tag.Is("CCardId")) return Into(member.Card);
    if (!tag.Is("PunchingUnitType")) return {};
    if (IsTag(tag["value"], "SI")) member.SICard = member.Card;
    if (IsTag(tag["value"], "Daze")) member.DazeCard = member.Card;
    member.Card.clear();
    return TElement();
}
