// Compares names of people, clubs and classes. Ignores letter case, and treats "ue" like "ü".
#pragma once

#include <QStringList>

QString NameKey(const QString& name);

// Returns whether the names differ only in spelling, such as "Gruenwald" and "Grünwald".
bool IsSpellingVariant(const QString& name, const QString& other);

// Returns all spellings under which a table may contain the name, the name itself first. Search for
// each of them, since a search finds only one spelling.
QStringList SpellingsOf(const QString& name);
