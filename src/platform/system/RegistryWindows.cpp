#include "platform/system/Registry.h"

#include <windows.h>

static QVariant ReadMachineRegistryValue(const QString& key, const QString& name) {
    const auto text = [](const QString& s) { return reinterpret_cast<LPCWSTR>(s.utf16()); };
    DWORD type = 0;
    QByteArray data(64, 0); // all values that the program reads are shorter
    auto size = static_cast<DWORD>(data.size());
    if (RegGetValueW(HKEY_LOCAL_MACHINE, text(key), text(name),
                     RRF_RT_REG_DWORD | RRF_RT_REG_BINARY, &type, data.data(),
                     &size) != ERROR_SUCCESS) {
        return {};
    }
    data.truncate(static_cast<qsizetype>(size));
    if (type == REG_BINARY) return data;
    DWORD number = 0;
    memcpy(&number, data.constData(), sizeof number);
    return static_cast<uint>(number);
}

TRegistryReader SystemRegistryReader() {
    return ReadMachineRegistryValue;
}
