// Which programs have a competition open. One whose windows are all closed has none of its tables
// open, so others can't see it by them.
#pragma once

#include <QStringList>

// This program has that one open, and no other any more; an empty folder is none. It ends with the
// program, however that ends. Nothing is raised: on a folder that can't be written to nobody knows.
void MarkAsOpen(const QString& verz);

QStringList PCsWithOpenWK(const QString& verz); // the names of their PCs

// Those that have, or had when they were killed, a copy of the folder open on a disk of their own:
// a service keeps the folders alike. Each is named once.
QStringList PCsWithOpenCopy(const QString& verz);
