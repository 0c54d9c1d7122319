#include "platform/network/MailMessage.h"

#include <QDateTime>
#include <QRegularExpression>
#include <QUrl>
#include <QUuid>

namespace {

constexpr int LineLength = 76;
constexpr int WordBytes = 39; // an encoded word must fit behind the header's name

QByteArray Base64Lines(const QByteArray& content) {
    const QByteArray digits = content.toBase64();
    QByteArray lines;
    for (qsizetype at = 0; at < digits.size(); at += LineLength)
        lines += digits.mid(at, LineLength) + "\r\n";
    return lines;
}

bool IsPlainHeaderText(const QString& text) {
    static const QRegularExpression plain(R"(\A[A-Za-z0-9 _.-]{0,60}\z)");
    return plain.match(text).hasMatch();
}

QByteArray EncodedWords(const QString& text) {
    const QByteArray bytes = text.toUtf8();
    QByteArrayList words;
    for (qsizetype at = 0; at < bytes.size();) {
        qsizetype end = std::min(at + WordBytes, bytes.size());
        while (end < bytes.size() && (bytes[end] & 0xC0) == 0x80) --end; // don't split a letter
        words += "=?UTF-8?B?" + bytes.mid(at, end - at).toBase64() + "?=";
        at = end;
    }
    return words.join("\r\n ");
}

QByteArray MailboxHeaderText(const TMailbox& mailbox) {
    const QString name = mailbox.Name.simplified();
    const QByteArray address = '<' + mailbox.Address.toUtf8() + '>';
    if (name.isEmpty()) return address;
    return (IsPlainHeaderText(name) ? '"' + name.toUtf8() + '"' : EncodedWords(name)) + "\r\n " +
           address;
}

QByteArray MimeTypeOf(const QString& fileName) {
    if (fileName.endsWith(".pdf", Qt::CaseInsensitive)) return "application/pdf";
    if (fileName.endsWith(".zip", Qt::CaseInsensitive)) return "application/zip";
    return "application/octet-stream";
}

QByteArray FileNameParameter(const QString& fileName) {
    return IsPlainHeaderText(fileName) ? "filename=\"" + fileName.toUtf8() + '"'
                                       : "filename*=UTF-8''" + QUrl::toPercentEncoding(fileName);
}

} // namespace

TMailbox TMailbox::FromText(const QString& text) {
    static const QRegularExpression named(R"re(\A"?(.*?)"?\s*<([^<>]*)>\z)re");
    const auto match = named.match(text.trimmed());
    if (!match.hasMatch()) return {{}, text.trimmed()};
    return {match.captured(1), match.captured(2).trimmed()};
}

bool TMailbox::IsValid() const {
    static const QString part = R"([^\x00-\x20\x7F<>(),;:"\\@]+)";
    static const QRegularExpression address("\\A" + part + '@' + part + "\\z");
    return address.match(Address).hasMatch();
}

QByteArray TMailMessage::Encoded() const {
    const QByteArray id = QUuid::createUuid().toByteArray(QUuid::Id128);
    const QByteArray boundary = "=_" + id;
    const QString subject = Subject.simplified();
    const QByteArray text = Text.toUtf8().replace("\r\n", "\n").replace('\n', "\r\n");
    const QByteArrayList lines{
        "Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toUtf8(),
        "From: " + MailboxHeaderText(From),
        "To: " + MailboxHeaderText(To),
        "Subject: " + (IsPlainHeaderText(subject) ? subject.toUtf8() : EncodedWords(subject)),
        "Message-ID: <" + id + '@' + From.Address.section('@', 1).toUtf8() + '>',
        "MIME-Version: 1.0",
        "Content-Type: multipart/mixed;\r\n boundary=\"" + boundary + '"',
        "",
        "--" + boundary,
        "Content-Type: text/plain; charset=UTF-8",
        "Content-Transfer-Encoding: base64",
        "",
        Base64Lines(text),
        "--" + boundary,
        "Content-Type: " + MimeTypeOf(AttachmentName),
        "Content-Disposition: attachment;\r\n " + FileNameParameter(AttachmentName),
        "Content-Transfer-Encoding: base64",
        "",
        Base64Lines(Attachment),
        "--" + boundary + "--\r\n",
    };
    return lines.join("\r\n");
}
