// Encrypts passwords in settings files. Each user has a key that nobody else can read. A protected
// text begins with a mark, unlike older plain texts.
#pragma once

#include <QString>

QString ProtectSecret(const QString& text); // an empty text stays empty
bool IsProtectedSecret(const QString& stored);
// Returns plain texts as they are, and an empty text if decryption fails.
QString RevealSecret(const QString& stored);

// Returns a fixed key or password from "defaults.ini" beside the program. Never log it.
QString ReadShippedKey(const QString& name);
