// Proves that a file comes from the owner of a key, by an Ed25519 signature of the file's SHA-512.
#pragma once

#include <QByteArray>
#include <QString>

// `publicKey` is the line between the marks of a PEM file, and `signature` has 64 bytes. Returns
// false if the signature or the key is invalid.
bool IsSignedBy(const QString& publicKey, const QByteArray& content, const QByteArray& signature);
