// Enciphers texts in settings files with a key that is the same in every installation. The texts
// can't be read at a glance, but another PC can still decipher them, also from a restored backup.
#pragma once

#include <QString>

// An enciphered text has two hexadecimal digits for each byte. DecipherEntry returns an empty text
// if it can't decipher the digits.
QString EncipherEntry(const QString& text);
QString DecipherEntry(const QString& digits);

// Work like the functions above, but put a mark in front of the enciphered text, so that a plain
// text may look like hexadecimal digits. RevealSharedSecret returns a text without the mark
// unchanged.
QString ProtectSharedSecret(const QString& text); // an empty text stays empty
QString RevealSharedSecret(const QString& stored);
