// Posts that nobody waits for, and what a line can say about their outcome.
#pragma once

#include "framework/web/ZNHttpNeu.h"
#include "services/link/ServiceLink.h"

// A POST with the link's login and no body yet. None when the service has no host.
std::optional<THttpCall> CreatePostCall(const TServiceLink& link, const QString& path);

// Translated, in one line; empty after a success.
QString FailureLine(const TServiceLink& link, const TServiceReply& reply);
