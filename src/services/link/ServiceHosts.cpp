#include "services/link/ServiceHosts.h"

#include "platform/files/IniFile.h"
#include "platform/system/System.h"

static std::function<QString(const QString&)> testHosts;

QString GetServiceHost(const QString& key) {
    if (testHosts) return testHosts(key);
    return IniFile(ProgramFolder() + "defaults.ini").ReadString("Services", key);
}

void SetServiceHostsForTests(std::function<QString(const QString&)> hostOf) {
    testHosts = std::move(hostOf);
}
