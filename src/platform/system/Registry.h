// Reads values of the Windows registry.
#pragma once

#include <QVariant>

#include <functional>

// `key` is below HKEY_LOCAL_MACHINE. A number is returned as uint, binary data as QByteArray. The
// result is invalid if the value is missing, unreadable or of another type.
using TRegistryReader = std::function<QVariant(const QString& key, const QString& name)>;

// Returns an empty function if the system has no registry.
TRegistryReader SystemRegistryReader();
