// The notes of EditNote.h that lie in a folder.
#pragma once

#include <QStringList>

// The PCs where a record of the table is being edited.
QStringList EditingPCs(const QString& verz, const QString& tableName = {}); // none: any

bool IsEditNote(const QString& fileName); // which is no data
