#include "services/eventor/EMXMLAuth.h"

#include "base/Abort.h"

using TReader = TXMLImportEventorAuthenticate;

TReader::TChildren TReader::BeginList(const TTag& root) {
    if (!root.Is("Person")) Abort();
    XMLDocType = "EventorAuthenticate";
    EvClubliste.clear();
    return &TReader::InUser;
}

TReader::TChild TReader::InUser(const TTag& tag) {
    if (!tag.Is("Role")) return {};
    return TElement{&TReader::InUserRole};
}

TReader::TChild TReader::InUserRole(const TTag& tag) {
    if (!tag.Is("OrganisationId")) return {};
    return TElement{.Content = [this](const QString& text) {
        bool isNumber = false;
        const int id = text.toInt(&isNumber);
        if (isNumber) EvClubliste.insert(id);
    }};
}

void TReader::Finalize() {
    QString line;
    for (const int id : EvClubliste) line += QString::number(id) + ';';
    WriteLine(line);
    TXMLImportIOF::Finalize();
}
