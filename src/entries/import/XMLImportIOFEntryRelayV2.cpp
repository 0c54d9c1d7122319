// The elements of an entry list in IOF XML 2.0.3. One that isn't known is looked through, so that
// "Family" is found inside "PersonName".
#include "entries/import/XMLImportIOFEntryRelay.h"

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InListV2(const TTag& tag) {
    if (!tag.Is("ClubEntry")) return {};
    club_ = {};
    isClubWritten_ = false;
    return TElement{.Children = &TXMLImportIOFEntryRelay::InClubEntry, .End = [this] {
                        WriteClub();
                        WriteEndOfRecord();
                    }};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InClubEntry(const TTag& tag) {
    if (tag.Is("Club") || tag.Is("ClubId")) {
        club_ = {};
        return tag.Is("Club") ? TElement{&TXMLImportIOFEntryRelay::InClub} : Into(club_.Nr);
    }
    if (tag.Is("Contact")) return InClub(tag);
    if (!tag.Is("Entry")) return {};
    WriteClub();
    team_ = {};
    return TElement{.Children = &TXMLImportIOFEntryRelay::InEntry, .End = [this] {
                        if (team_.IsTeam) WriteTeam();
                    }};
}

// --- A team ---

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InEntry(const TTag& tag) {
    if (tag.Is("EntryId")) return Into(team_.EntryIdNr);
    if (tag.Is("EntryDate")) return TElement{&TXMLImportIOFEntryRelay::InEntryDate};
    if (tag.Is("EntryClass")) return TElement{&TXMLImportIOFEntryRelay::InEntryClass};
    if (tag.Is("AllocationControl")) return TElement(); // names persons of other teams
    if (tag.Is("TeamName")) {
        team_.IsTeam = true;
        return FirstInto(team_.StBez);
    }
    if (tag.Is("TeamCompetitor")) {
        team_.IsTeam = true;
        AddMember();
        return TElement{&TXMLImportIOFEntryRelay::InTeamCompetitor};
    }
    // The standard itself has the runners' elements one after the other in the entry.
    if (tag.Is("Person") || tag.Is("PersonId")) AddMember();
    return team_.Members.empty() ? TChild() : InTeamCompetitor(tag);
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InEntryDate(const TTag& tag) {
    if (tag.Is("Date")) return Into(team_.EntryTime);
    return {};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InEntryClass(const TTag& tag) {
    if (tag.Is("ClassId")) return FirstInto(team_.KatNr);
    if (tag.Is("ClassShortName")) return FirstInto(team_.KatKurz);
    return {};
}

// --- Its runners ---

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InTeamCompetitor(const TTag& tag) {
    if (tag.Is("PersonId")) return Into(Member().DBIdNr);
    if (tag.Is("CCard")) return TElement{&TXMLImportIOFEntryRelay::InCCard};
    if (tag.Is("TeamSequence")) return Into(Member().Leg);
    if (tag.Is("TeamOrder")) return LegOrder();
    if (tag.Is("Rank") || tag.Is("Club")) return TElement();
    if (tag.Is("Person")) return Person(tag);
    return {};
}
