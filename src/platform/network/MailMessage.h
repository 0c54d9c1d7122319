#pragma once

#include <QByteArray>
#include <QString>

struct TMailbox {
    QString Name; // may be empty
    QString Address;

    static TMailbox FromText(const QString& text); // "kim@example.org", "Kim <kim@example.org>"
    // Returns whether Address is a single address without the special characters of headers and
    // commands.
    bool IsValid() const;
};

struct TMailMessage {
    TMailbox From, To;
    QString Subject;
    QString Text;
    QString AttachmentName; // without the path
    QByteArray Attachment;

    // `From` and `To` must be valid. Line breaks in names and subject become blanks.
    QByteArray Encoded() const;
};
