#include "shell/NetworkFileSettings.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"

namespace {

constexpr char Server[] = "LanmanServer";
constexpr char Station[] = "LanmanWorkStation";
constexpr char Redirector[] = "MrxSmb";

constexpr struct {
    const char* Service;
    const char* Name;
    uint Value;
} Settings[]{
    {Server, "EnableOpLocks", 0},          {Server, "EnableLeasing", 0},
    {Server, "CachedOpenLimit", 0},        {Station, "DirectoryCacheLifetime", 0},
    {Station, "FileInfoCacheLifetime", 0}, {Station, "EnableBandwidthThrottling", 0},
    {Redirector, "OplocksDisabled", 1},
};

constexpr uint Longest = 0x7FFFFFFF; // minutes until an idle connection is closed
const QByteArray Never(4, '\xFF');   // "never", as some versions of Windows store it
constexpr uint KeepConn = 0xFFFF;    // seconds

} // namespace

bool AreNetworkFileSettingsRight(const TRegistryReader& registry) {
    const auto is = [&](const char* service, const char* name, const QVariant& value) {
        const QString key =
            QString("System\\CurrentControlSet\\Services\\%1\\Parameters").arg(service);
        return registry(key, name) == value;
    };
    for (const auto& setting : Settings) {
        if (!is(setting.Service, setting.Name, setting.Value)) return false;
    }
    if (is(Server, "AutoDisconnect", Never)) return is(Station, "AutoDisconnect", Never);
    return is(Server, "AutoDisconnect", Longest) && is(Station, "AutoDisconnect", Longest) &&
           is(Station, "KeepConn", KeepConn);
}

void CheckNetworkFileSettings() {
    const TRegistryReader registry = SystemRegistryReader();
    if (!registry || AreNetworkFileSettingsRight(registry)) return;
    ShowMeldung(nullptr, GetAppVersionText(),
                MLText("Fuer den fehlerfreien Betrieb der Tessarivandel muessen einige "
                       "Registrierungs-Einstellungen korrigiert werden.") +
                    '\n' +
                    MLText("Diese Einstellungen wurden wahrscheinlich von Windows Update "
                           "zurueckgesetzt.") +
                    '\n' +
                    MLText("Um diese Meldung in Zukunft zu vermeiden, fuehren Sie das Setup "
                           "nochmals aus."));
}
