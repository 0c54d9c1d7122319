// The host names of the online services, from the section "Services" of "defaults.ini".
#pragma once

#include <QString>

#include <functional>

QString GetServiceHost(const QString& key); // empty if unknown
// Makes GetServiceHost() call `hostOf`, unless it is empty, instead of reading "defaults.ini".
void SetServiceHostsForTests(std::function<QString(const QString& key)> hostOf);
