// Compares names of people, clubs and classes. Ignores letter case, and treats "ue" like "ü".
#pragma once

#include <QStringList>

QString NameKey(const QString& name);

// Returns whether the names differ only in spelling, such as "Gruenwald" and "Grünwald".
bool IsSpellingVariant(const QString& name, const QString& other);

// Returns all spellings under which a table may have the name, since a table finds only one at a
// time. The name itself comes first.
QStringList SpellingsOf(const QString& name);
