/*
 * Converts the server settings to and from fields that each end with a semicolon. Reading must
 * follow the order of writing, since the fields have no names.
 */
#include "reports/model/WebServer.h"

#include "framework/basics/AllgemeinText.h"
#include "platform/system/Secrets.h"
#include "reports/model/StoredParts.h"

namespace {

QString Field(const QString& text) {
    // Quotes only texts whose semicolon or first quotation mark would be mistaken for a delimiter.
    return (text.contains(';') || text.startsWith('"') ? QuoteText(text) : text) + ';';
}

} // namespace

QString TWebServer::WritetoIniString() const {
    return Field(Servername) + Field(HostDirname) + Field(Username) +
           Field(ProtectSecret(Password)) + Field(UseSSL ? "1" : "0");
}

bool TWebServer::ReadFromIniString(const QString& text) {
    if (text.isEmpty()) return true;
    int position = 0;
    const auto field = [&] { return GetCSVField(text, position, ';', '"'); };
    Servername = field();
    HostDirname = field();
    Username = field();
    Password = RevealSecret(field());
    UseSSL = field() == "1";
    return true;
}
