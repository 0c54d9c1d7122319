#include "framework/config/CertificateFile.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "framework/web/ZNHttpNeu.h"
#include "platform/files/Files.h"
#include "support/framework/Windows.h"
#include "support/platform/HttpServer.h"

#include "base/Abort.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr bool Get = true, Post = false;
constexpr auto Reply = THttpServer::Reply;

class Request : public testing::Test {
protected:
    Request() {
        qputenv("no_proxy", "127.0.0.1");
        ReplaceFile(Up, "<up/>");
    }
    ~Request() override { QFile::remove(GetCertificateFile()); }

    int Ask(bool doGet, int kind = rqLogin) {
        Text = "{\"ü\":1}";
        return DoRequest(Owner, "Agent", "Dienst", "Titel", doGet, Server.UseTLS, kind,
                         Server.Address(), "/a?b=1", "kim", Password, WithBox, Bar, Text, Up, Down);
    }
    void Answer(const QByteArray& reply) { Server.Replies["/a?b=1"] = reply; }
    static QByteArray ContentOf(const QString& file) {
        return QFile::exists(file) ? ReadWholeFile(file) : "missing";
    }

    QTemporaryDir Dir;
    THttpServer Server;
    QString Up = Dir.filePath("up.xml"), Down = Dir.filePath("list.xml"), Text, Password = "pw";
    std::unique_ptr<QWidget> Window = std::make_unique<QWidget>();
    QWidget* Owner = Window.get();
    TZNProgressbar* Bar = new TZNProgressbar(Owner);
    bool WithBox = false;
};

} // namespace

TEST_F(Request, EachReplyGivesItsResultFileAndErrorText) {
    const QByteArray refusal = Reply(422, "no", "error-message: Klasse fehlt\r\n");
    const struct {
        bool DoGet;
        int Kind;
        QByteArray Reply;
        int Result;
        const char* File;
        const char* Text = "";
    } rows[]{
        {Get, 0, Reply(200, "list", {}), 0, "list"},
        {Get, 0, Reply(200, "", {}), 3, "old"},
        {Post, 0, Reply(204, "", {}), 0, ""},
        {Get, 0, Reply(404, "page", {}), -404, "old"},
        {Post, 0, Reply(500, "why", {}), -500, "why"},
        {Post, 4, refusal, -422, "no", "Klasse fehlt"},
        {Post, 5, refusal, -422, "no"},
        {Get, 0, "HTTP/1.1 200 X\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nab\r\n0\r\n\r\n", 0,
         "ab"},
        {Get, 0, "HTTP/1.1 200 X\r\n\r\nno length", 0, "no length"},
        {Get, 0, Reply(200, "broken off", {}).chopped(4), 1, "old", nullptr},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.Reply.toStdString());
        ReplaceFile(Down, "old");
        Answer(row.Reply);
        EXPECT_EQ(Ask(row.DoGet, row.Kind), row.Result);
        EXPECT_EQ(ContentOf(Down), row.File);
        EXPECT_TRUE(row.Text ? Text == row.Text : !Text.isEmpty()) << Text.toStdString();
    }
    EXPECT_EQ(ContentOf(Dir.filePath("list.Error.html")), "page");
}

TEST_F(Request, FailuresWithoutAReplyAreReported) {
    Answer(Reply(200, "list", {}));
    QFile::remove(Up);
    EXPECT_EQ(Ask(Post), hrNotSent);
    EXPECT_EQ(Text, "Datei konnte nicht geoeffnet werden: " + Up);
    Down = Dir.filePath("none/list.xml");
    EXPECT_EQ(Ask(Get), hrNotSent);
    EXPECT_TRUE(Server.Requests.empty());
    QDir().mkpath(Down);
    EXPECT_EQ(Ask(Get), hrNotSaved);
    Server.close();
    EXPECT_EQ(Ask(Get), hrFailed);
    EXPECT_EQ(Text, "Der Server nimmt keine Verbindung an.");
    EXPECT_TRUE(Bar->StatusText().endsWith(" Dienst: HTTP Keine Verbindung"));
}

TEST_F(Request, HeadersAndBodyOfEachKind) {
    const struct {
        bool DoGet;
        int Kind;
        const char* Headers;
        const char* Body;
    } rows[]{
        {Get, 0, "Username: kim\r\nPassword: pw\r\n", ""},
        {Get, 1, "apikey: pw\r\nAccept: text/csv\r\n", ""},
        {Post, 3, "Authorization: Bearer pw\r\n", "<up/>"},
        {Post, 4, "Username: kim\r\nPassword: pw\r\n", "<up/>"},
        {Get, 6, "Accept: text/csv\r\n", ""},
        {Post, 6, "Accept: text/xml\r\n", "name=\"apiKey\"\r\n\r\npw\r\n"},
        {Post, 6, "multipart/form-data", "\"up.xml\"\r\nContent-Type: text/xml\r\n\r\n<up/>\r\n"},
        {Post, 8, "Content-Type: application/json;charset=UTF-8\r\n", "{\"ü\":1}"},
        {Get, 8, "Username: kim\r\n", ""},
    };
    Answer(Reply(200, "ok", {}));
    for (const auto& row : rows) {
        SCOPED_TRACE(row.Kind);
        ASSERT_EQ(Ask(row.DoGet, row.Kind), hrOK);
        const std::string head = Server.Requests.back().Head.toStdString();
        EXPECT_THAT(head, testing::StartsWith(row.DoGet ? "GET /a?b=1 " : "POST /a?b=1 "));
        EXPECT_THAT(head, HasSubstr(row.Headers));
        EXPECT_THAT(head, HasSubstr("User-Agent: Agent\r\n"));
        EXPECT_THAT(head, HasSubstr("Host: " + Server.Address().toStdString()));
        EXPECT_THAT(head, Not(HasSubstr("urlencoded")));
        EXPECT_THAT(Server.Requests.back().Body.toStdString(), HasSubstr(row.Body));
    }
    Password = "pw\r\nEvil: 1";
    Ask(Get);
    EXPECT_FALSE(Server.Requests.back().Head.contains("\nEvil"));
}

TEST_F(Request, LoginIsSentOnlyToTheTrustedServerThatWasNamed) {
    THttpServer open;
    Server.UseTLS = true;
    Answer(Reply(302, "", "Location: /b\r\nConnection: close\r\n"));
    Server.Replies["/b"] = Reply(200, "moved", {});
    EXPECT_EQ(Ask(Get), hrFailed);
    EXPECT_TRUE(Text.contains(ToSystemPath(GetCertificateFile())));
    EXPECT_TRUE(Server.Requests.empty());
    ReplaceFile(GetCertificateFile(), Server.CertificatePem());
    EXPECT_EQ(Ask(Get), -302);
    Password = " ";
    EXPECT_EQ(Ask(Get), hrOK);
    Answer(Reply(302, "", "Location: http://" + open.Address().toUtf8() + "/\r\n"));
    EXPECT_EQ(Ask(Get), hrFailed);
    EXPECT_TRUE(open.Requests.empty());
}

TEST_F(Request, AQuietUploadTimesOutAndLeavesNoFiles) {
    Bar = nullptr;
    Answer({});
    ReplaceFile(Down, "old");
    EXPECT_EQ(Ask(Post), hrFailed);
    EXPECT_TRUE(QDir(Dir.path()).isEmpty());
}

TEST_F(Request, ShowsItsStatusAndSurvivesTheClosingOfItsWindow) {
    Answer(Reply(200, "list", {}));
    WithBox = true;
    Server.OnRequest = [&] {
        EXPECT_EQ(Bar->StatusText(), "HTTP Warte auf Dienst");
        EXPECT_EQ(Owner->findChild<QLabel*>("fld_Label")->text(), "HTTP Warte auf Dienst");
    };
    EXPECT_EQ(Ask(Get), hrOK);
    Settle();
    EXPECT_TRUE(Bar->StatusText().endsWith(" Dienst OK"));
    WithBox = false;
    Server.OnRequest = [&] { Window.reset(); };
    EXPECT_EQ(Ask(Get), hrOK);
}

TEST_F(Request, WaitingForASilentServerCanBeCancelled) {
    Answer({});
    WithBox = true;
    Owner->show();
    const std::function<void()> ways[]{
        [&] { Click(Owner->findChild<QAbstractButton*>("btn_Cancel")); },
        [&] { Press(Owner, "Esc"); },
    };
    for (const auto& giveUp : ways) {
        Server.OnRequest = [&] { PostCall(Owner, giveUp); };
        EXPECT_EQ(Ask(Get), hrNotSent);
        EXPECT_EQ(Text, "");
    }
}

TEST_F(Request, FailedRequestsShowAMessageAndAbort) {
    ShowHttpResult(nullptr, hrOK, "x", "Weg");
    ShowHttpResult(nullptr, hrNotSent, "", "Weg");
    AnswerNextBox("OK");
    EXPECT_THROW(ShowHttpResult(nullptr, hrFailed, "refused", "Weg"), EAbort);
    AnswerNextBox("OK");
    EXPECT_THROW(ShowHttpResult(nullptr, -404, "", "Weg"), EAbort);
    EXPECT_EQ(ShownBoxes().join('|'), "Weg\nrefused|HTTP Abfrage konnte nicht ausgefuehrt werden\n"
                                      "404: HTTP Abfrage unbekannt");
}
