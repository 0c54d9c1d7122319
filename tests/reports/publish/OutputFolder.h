// A folder for a test's outputs, with functions to read them.
#pragma once

#include "platform/files/Files.h"

#include <QDir>
#include <QTemporaryDir>

class OutputFolder {
public:
    QString operator/(const QString& name) const { return dir_.filePath(name); }
    QString Names() const { return QDir(dir_.path()).entryList(QDir::Files).join(' '); }
    QByteArray Bytes(const QString& name) const { return ReadWholeFile(*this / name); }
    QString Text(const QString& name) const { return QString::fromUtf8(Bytes(name)); }
    void Put(const QString& name, const QByteArray& content) const {
        ReplaceFile(*this / name, content);
    }

private:
    QTemporaryDir dir_;
};
