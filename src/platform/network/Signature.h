// Proves that a file comes from the owner of a key, by an Ed25519 signature of the file's SHA-512.
#pragma once

#include <QByteArray>
#include <QString>

// The key is the line between the marks of its PEM file, and the signature has 64 bytes. Returns
// false if the key is empty, unreadable or of another type, too.
bool IsSignedBy(const QString& publicKey, const QByteArray& content, const QByteArray& signature);
