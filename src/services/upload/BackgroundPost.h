// Prepares uploads that run in the background, and formats their outcome for a status line.
#pragma once

#include "framework/web/ZNHttpNeu.h"
#include "services/link/ServiceLink.h"

// Returns a POST with the link's login, but without a body. Returns std::nullopt if the service has
// no host.
std::optional<THttpCall> CreatePostCall(const TServiceLink& link, const QString& path);

// Returns the translated failure in one line, or an empty text after a success.
QString FailureLine(const TServiceLink& link, const TServiceReply& reply);
