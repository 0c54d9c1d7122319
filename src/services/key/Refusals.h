// Reads from a service's reply why it has refused an upload.
#pragma once

#include "services/link/ServiceLink.h"

constexpr int HttpForbidden = -403, HttpNotFound = -404; // negative, as in TServiceReply::Code

// If the service has refused a request, returns the non-blank lines of its reply (none if it can't
// be read), otherwise std::nullopt.
std::optional<QStringList> ReadRefusal(const TServiceReply& reply);
// Returns the translated text for a message box: a heading, then `gapAfterHeading`, then the first
// reasons.
QString RefusalMessage(const QString& service, const QStringList& reasons,
                       const QString& gapAfterHeading);
