#include "services/upload/BackgroundPost.h"

#include "framework/basics/ZNML.h"

std::optional<THttpCall> CreatePostCall(const TServiceLink& link, const QString& path) {
    const TServiceLogin login = link.Login();
    if (login.Host.isEmpty()) return {};
    return THttpCall{.UserAgent = ServiceUserAgent(),
                     .DoGet = false,
                     .rqKind = link.Service.rqKind,
                     .Host = login.Host,
                     .Path = path,
                     .Username = login.Username,
                     .Password = login.Password};
}

QString FailureLine(const TServiceLink& link, const TServiceReply& reply) {
    if (reply.Code == hrOK) return {};
    if (const auto text = link.UnknownKeyText(reply)) return *text;
    if (!reply.ErrorText.isEmpty()) return reply.ErrorText.simplified();
    if (reply.Code > hrOK) return MLText("HTTP Keine Verbindung");
    return QString::number(-reply.Code) + ": " + GetHttpFehlerText(reply.Code);
}
