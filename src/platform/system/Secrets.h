// Encrypts passwords in settings files. The key is created once for each user, and only this user
// can read it. A protected text begins with a mark, which distinguishes it from older plain texts.
#pragma once

#include <QString>

QString ProtectSecret(const QString& text); // an empty text stays empty
bool IsProtectedSecret(const QString& stored);
// Returns a plain text as it is. Returns an empty text if a protected one can't be decrypted.
QString RevealSecret(const QString& stored);

// Returns a fixed key or password from "defaults.ini" beside the program. Never log it.
QString FixedKey(const QString& name);
