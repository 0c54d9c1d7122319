// Proof that a file comes from the owner of a key: Ed25519 over its SHA-512.
#pragma once

#include <QByteArray>
#include <QString>

// The key is the line between the marks of its PEM file, the signature its 64 bytes. False too for
// a key that is empty, unreadable or of another kind.
bool IsSignedBy(const QString& publicKey, const QByteArray& content, const QByteArray& signature);
