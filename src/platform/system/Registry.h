// Values of the Windows registry. They are only read.
#pragma once

#include <QVariant>

#include <functional>

// A number is a uint, binary data a QByteArray; invalid when it is missing, unreadable or of
// another kind. The key lies below HKEY_LOCAL_MACHINE.
using TReadRegistry = std::function<QVariant(const QString& key, const QString& name)>;

// Empty where the system has no registry.
TReadRegistry SystemRegistry();
