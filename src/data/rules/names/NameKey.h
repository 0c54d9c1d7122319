// Compares names of people, clubs and classes. Ignores letter case, and treats "ue" like "ü", since
// some lists write names that way.
#pragma once

#include <QStringList>

QString NameKey(const QString& name);

// Returns whether the names differ only in spelling, such as "Gruenwald" and "Grünwald". Then a
// list with the other spelling contains no new name.
bool IsSpellingVariant(const QString& name, const QString& other);

// Returns all spellings under which a table may have the name, since a table finds only one
// spelling at a time. The name itself comes first, then "gruenwald" and "grünwald".
QStringList SpellingsOf(const QString& name);
