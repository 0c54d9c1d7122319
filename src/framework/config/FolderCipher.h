// Texts of settings files under the key of the folder entries, which every installation has: hidden
// from a glance, and still readable on another PC or from a restored backup.
#pragma once

#include <QString>

// Two hexadecimal digits for each byte of the text. What can't be deciphered is empty.
QString EncipherEntry(const QString& text);
QString DecipherEntry(const QString& digits);

// The same behind a mark, for texts that may look like such digits. One without the mark is plain.
QString ProtectSharedSecret(const QString& text); // an empty text stays empty
QString RevealSharedSecret(const QString& stored);
