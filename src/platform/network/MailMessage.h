// An e-mail with one attachment, and the bytes that it travels as.
#pragma once

#include <QByteArray>
#include <QString>

struct TMailbox {
    QString Name; // may be empty
    QString Address;

    static TMailbox FromText(const QString& text); // "kim@example.org", "Kim <kim@example.org>"
    // One address, with nothing in it that means something in a header or a command.
    bool IsValid() const;
};

struct TMailMessage {
    TMailbox From, To;
    QString Subject;
    QString Text;
    QString AttachmentName; // without a folder
    QByteArray Attachment;

    // Names and subject are encoded, and their line breaks become blanks. Both mailboxes must be
    // valid.
    QByteArray Encoded() const;
};
