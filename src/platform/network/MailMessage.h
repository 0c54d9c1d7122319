// An e-mail with one attachment.
#pragma once

#include <QByteArray>
#include <QString>

struct TMailbox {
    QString Name; // may be empty
    QString Address;

    static TMailbox FromText(const QString& text); // "kim@example.org", "Kim <kim@example.org>"
    // Returns whether Address is a single address, without characters that have a meaning in
    // headers or commands.
    bool IsValid() const;
};

struct TMailMessage {
    TMailbox From, To;
    QString Subject;
    QString Text;
    QString AttachmentName; // without the path
    QByteArray Attachment;

    // Returns the message as it is sent. Names and subject are encoded, and their line breaks
    // become blanks. Both mailboxes must be valid.
    QByteArray Encoded() const;
};
