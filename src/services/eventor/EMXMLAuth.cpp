/*
 * Walks from Person through Role to OrganisationId, collects the numbers in a set, and writes them
 * when the document ends.
 */
#include "services/eventor/EMXMLAuth.h"

#include "base/Abort.h"

TXMLImportEventorAuthenticate::TChildReader
TXMLImportEventorAuthenticate::BeginListOrAbort(const TTag& root) {
    if (!root.Is("Person")) Abort();
    XMLDocType = "EventorAuthenticate";
    EvClubliste.clear();
    return &TXMLImportEventorAuthenticate::ReadUserChild;
}

TXMLImportEventorAuthenticate::TChild
TXMLImportEventorAuthenticate::ReadUserChild(const TTag& tag) {
    if (!tag.Is("Role")) return {};
    return TElement{&TXMLImportEventorAuthenticate::ReadUserRoleChild};
}

TXMLImportEventorAuthenticate::TChild
TXMLImportEventorAuthenticate::ReadUserRoleChild(const TTag& tag) {
    if (!tag.Is("OrganisationId")) return {};
    return TElement{.Content = [this](const QString& text) {
        bool isNumber = false;
        const int id = text.toInt(&isNumber);
        // Text that is not a number is ignored, and the set drops an organisation found in several
        // roles.
        if (isNumber) EvClubliste.insert(id);
    }};
}

void TXMLImportEventorAuthenticate::Finalize() {
    QString line;
    // Ids read as 7, 3, 7 give "3;7;".
    for (const int id : EvClubliste) line += QString::number(id) + ';';
    WriteLine(line);
    TXMLImportIOF::Finalize();
}
