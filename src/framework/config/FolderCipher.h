// Enciphers texts in settings files, so that they can't be read at a glance. All installations have
// the same key, so another PC can decipher the texts, also from a restored backup.
#pragma once

#include <QString>

// Enciphered texts are hexadecimal. DecipherEntry returns an empty text on failure.
QString EncipherEntry(const QString& text);
QString DecipherEntry(const QString& digits);

// Like EncipherEntry and DecipherEntry, but with a mark in front of the enciphered text.
// RevealSharedSecret returns a text without the mark unchanged.
QString ProtectSharedSecret(const QString& text); // an empty text stays empty
QString RevealSharedSecret(const QString& stored);
