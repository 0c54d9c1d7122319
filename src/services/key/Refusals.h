// The reasons that a service gives for refusing an upload, in the body of its reply.
#pragma once

#include "services/link/ServiceLink.h"

constexpr int HttpForbidden = -403, HttpNotFound = -404; // as results of a request

// None when the reply is no refusal; else its lines that aren't blank, and none of a file that
// can't be read.
std::optional<QStringList> ReadRefusal(const TServiceReply& reply);
// For a box: the first of them below a heading, or that there are none. Translated.
QString RefusalMessage(const QString& service, const QStringList& reasons, const QString& gap);
