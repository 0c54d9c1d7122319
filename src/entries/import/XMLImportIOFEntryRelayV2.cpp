// Reads entry lists in IOF XML 2.0.3. XMLImportIOF.h says how unknown elements are handled.
#include "entries/import/XMLImportIOFEntryRelay.h"

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadListChildV2(const TTag& tag) {
    if (!tag.Is("ClubEntry")) return {};
    club_ = {};
    isClubWritten_ = false;
    return TElement{.Children = &TXMLImportIOFEntryRelay::ReadClubEntryChild, .End = [this] {
                        WriteClub();
                        WriteEndOfRecordLine();
                    }};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadClubEntryChild(const TTag& tag) {
    if (tag.Is("Club") || tag.Is("ClubId")) {
        club_ = {};
        return tag.Is("Club") ? TElement{&TXMLImportIOFEntryRelay::ReadClubChild}
                              : TextInto(club_.Nr);
    }
    if (tag.Is("Contact")) return ReadClubChild(tag);
    if (!tag.Is("Entry")) return {};
    WriteClub();
    team_ = {};
    return TElement{.Children = &TXMLImportIOFEntryRelay::ReadEntryChild, .End = [this] {
                        if (team_.IsTeam) WriteTeamLines();
                    }};
}

// --- A team ---

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadEntryChild(const TTag& tag) {
    if (tag.Is("EntryId")) return TextInto(team_.EntryIdNr);
    if (tag.Is("EntryDate")) return TElement{&TXMLImportIOFEntryRelay::ReadEntryDateChild};
    if (tag.Is("EntryClass")) return TElement{&TXMLImportIOFEntryRelay::ReadEntryClassChild};
    if (tag.Is("AllocationControl")) return TElement(); // contains persons of other teams
    if (tag.Is("TeamName")) {
        team_.IsTeam = true;
        return FirstTextInto(team_.StBez);
    }
    if (tag.Is("TeamCompetitor")) {
        team_.IsTeam = true;
        BeginMember();
        return TElement{&TXMLImportIOFEntryRelay::ReadTeamCompetitorChild};
    }
    // In the IOF standard, no element encloses the data of a runner in the entry. So each of these
    // tags begins a new runner.
    if (tag.Is("Person") || tag.Is("PersonId")) BeginMember();
    return team_.Members.empty() ? TChild() : ReadTeamCompetitorChild(tag);
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadEntryDateChild(const TTag& tag) {
    if (tag.Is("Date")) return TextInto(team_.EntryTime);
    return {};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadEntryClassChild(const TTag& tag) {
    if (tag.Is("ClassId")) return FirstTextInto(team_.KatNr);
    if (tag.Is("ClassShortName")) return FirstTextInto(team_.KatKurz);
    return {};
}

// --- Its runners ---

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::ReadTeamCompetitorChild(const TTag& tag) {
    if (tag.Is("PersonId")) return TextInto(CurrentMember().DBIdNr);
    if (tag.Is("CCard")) return TElement{&TXMLImportIOFEntryRelay::ReadCCardChild};
    if (tag.Is("TeamSequence")) return TextInto(CurrentMember().Leg);
    if (tag.Is("TeamOrder")) return ReadLegOrder();
    if (tag.Is("Rank") || tag.Is("Club")) return TElement();
    if (tag.Is("Person")) return ReadPerson(tag);
    return {};
}
