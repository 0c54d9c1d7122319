// The host names of the online services, from the section "Services" of "defaults.ini".
#pragma once

#include <QString>

#include <functional>

QString GetServiceHost(const QString& key); // empty if unknown
// Replaces the file by a function. An empty function restores the file.
void SetServiceHostsForTests(std::function<QString(const QString& key)> hostOf);
