// Simulates all online services, over TLS with a trusted certificate. While the object lives, it
// gets the requests of all links. Create it after the test's settings folder.
//
//     server.Answer("/api/export/classes?eventId=7&version=3.0", ClassList({"H21"}));
//     …
//     EXPECT_EQ(server.Header("Username"), "kim");
#pragma once

#include "framework/config/CertificateFile.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "services/link/ServiceHosts.h"
#include "support/platform/HttpServer.h"

#include <QDir>

class TServiceServer : public THttpServer {
public:
    QString HostKey; // of the last requested host: "TestEventor_IOF"

    TServiceServer() {
        UseTLS = true;
        QDir().mkpath(AppCfg().AppSettingsVerz);
        ReplaceFile(GetCertificateFile(), CertificatePem());
        SetServiceHostsForTests([this](const QString& key) {
            HostKey = key;
            return address_;
        });
    }
    // Leaves all hosts empty, so that no test ever reaches a real service.
    ~TServiceServer() override {
        SetServiceHostsForTests([](const QString&) { return QString(); });
    }

    // Sets the reply for a path; others are "not found". Headers must end with "\r\n". After
    // close() the server doesn't answer.
    void Answer(const QByteArray& path, const QByteArray& body, int status = 200,
                const QByteArray& headers = {}) {
        Replies[path] = Reply(status, body, headers);
    }

    // These functions describe the last request.
    QString RequestLine() const { // "GET /api/events"
        return Requests.empty() ? QString() : QString(Requests.back().Head).section(' ', 0, 1);
    }
    QString Header(const QString& name) const {
        if (Requests.empty()) return {};
        return QString(Requests.back().Head).section("\r\n" + name + ": ", 1).section('\r', 0, 0);
    }

private:
    const QString address_ = Address();
};
