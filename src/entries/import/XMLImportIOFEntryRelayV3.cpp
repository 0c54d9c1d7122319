// The elements of an entry list in IOF XML 3.0. One that isn't known is ignored with all it holds,
// and the protocol names it.
#include "entries/import/TeamImport.h"
#include "entries/import/XMLImportIOFEntryRelay.h"

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InList(const TTag& tag) {
    if (tag.Is("Event")) return TElement(); // see ListEvent.h
    if (!tag.Is("TeamEntry")) return {};
    club_ = {};
    team_ = {};
    isClubWritten_ = false;
    return TElement{.Children = &TXMLImportIOFEntryRelay::InTeamEntry, .End = [this] {
                        WriteClub();
                        WriteTeam();
                        WriteEndOfRecord();
                    }};
}

// --- The team ---

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InTeamEntry(const TTag& tag) {
    if (tag.Is("Id")) return Into(team_.EntryIdNr);
    if (tag.Is("Name")) return FirstInto(team_.StBez);
    if (tag.Is("EntryTime")) return Into(team_.EntryTime);
    if (tag.Is("Class")) return TElement{&TXMLImportIOFEntryRelay::InClass};
    if (tag.Is("AssignedFee")) return TElement{&TXMLImportIOFEntryRelay::InAssignedFee};
    if (tag.Is("Extensions") && (IsOris() || IsTag(Creator, OlEventsCreator))) {
        return TElement{&TXMLImportIOFEntryRelay::InTeamExtensions};
    }
    // A team of several clubs has an element for each.
    if (tag.Is("Organisation")) {
        return club_.IsNamed() ? TElement() : TElement{&TXMLImportIOFEntryRelay::InOrganisation};
    }
    if (tag.Is("TeamEntryPerson")) {
        AddMember();
        return TElement{&TXMLImportIOFEntryRelay::InTeamEntryPerson};
    }
    return {};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InClass(const TTag& tag) {
    if (tag.Is("Id")) return FirstInto(team_.KatNr);
    if (tag.Is("ShortName")) return FirstInto(team_.KatKurz);
    if (tag.Is("Name")) return FirstInto(team_.KatLang); // often the only one
    return {};
}

// An entry has one for each thing that is to be paid.
TXMLImportIOFEntryRelay::TElement TXMLImportIOFEntryRelay::AddedUp(QString& sum) {
    return {.Content = [&sum](const QString& amount) {
        sum = sum.isEmpty() ? amount : QString::number(AmountOf(sum) + AmountOf(amount), 'f', 2);
    }};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InAssignedFee(const TTag& tag) {
    if (tag.Is("Fee")) return TElement{&TXMLImportIOFEntryRelay::InFee};
    if (tag.Is("PaidAmount")) return AddedUp(team_.Paid);
    return {};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InFee(const TTag& tag) {
    if (tag.Is("Amount")) return AddedUp(team_.Fee);
    if (tag.Is("Name")) return TElement();
    return {};
}

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InTeamExtensions(const TTag& tag) {
    if (IsOris()) return tag.Is("Note") ? Into(team_.CzeNote) : TElement();
    if (tag.Is("BibNumber")) return Into(team_.StartNr);
    return {};
}

// --- Its runners ---

TXMLImportIOFEntryRelay::TChild TXMLImportIOFEntryRelay::InTeamEntryPerson(const TTag& tag) {
    if (tag.Is("Leg")) return Into(Member().Leg);
    if (tag.Is("LegOrder")) return LegOrder();
    if (tag.Is("ControlCard")) return Into(Member().Card);
    if (tag.Is("Score")) return TElement();
    if (tag.Is("Person")) return Person(tag);
    return {};
}
