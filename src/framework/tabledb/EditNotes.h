// Finds the files that show which PC is editing a record (EditNote.h).
#pragma once

#include <QStringList>

// Returns the PCs that are editing records of the table, or of any table if the name is empty.
QStringList EditingPCs(const QString& verz, const QString& tableName = {});

bool IsEditNote(const QString& fileName); // such a file contains no data
