// Passwords in settings files: enciphered with a key that is made once for each user and that only
// this user can read. A protected text stands behind a mark, so an old plain one is known as such.
#pragma once

#include <QString>

QString ProtectSecret(const QString& text); // an empty text stays empty
bool IsProtectedSecret(const QString& stored);
// A plain text is returned as it is; a protected one that can't be deciphered gives an empty text.
QString RevealSecret(const QString& stored);

// Keys and passwords with a fixed value, from "defaults.ini" beside the program. Never logged.
QString FixedKey(const QString& name);
