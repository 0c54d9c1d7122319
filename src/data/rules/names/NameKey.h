// Names of people, clubs and classes as they are compared: whatever the case, and some lists write
// "ue" for "ü".
#pragma once

#include <QStringList>

QString NameKey(const QString& name);

// One is "Gruenwald" and the other one "Grünwald": whoever reads that hasn't got a new name.
bool IsSpellingVariant(const QString& name, const QString& other);

// For tables, which can only be searched for one after the other: the name itself first, then
// "gruenwald", "grünwald".
QStringList SpellingsOf(const QString& name);
