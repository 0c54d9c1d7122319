#include "shell/NetworkFileSettings.h"

#include <gtest/gtest.h>

#include <QMap>

namespace {

const QByteArray Never(4, '\xFF');

using TValues = QMap<QString, QVariant>; // by service and name

const TValues Right{
    {"LanmanServer EnableOpLocks", 0u},
    {"LanmanServer EnableLeasing", 0u},
    {"LanmanServer CachedOpenLimit", 0u},
    {"LanmanWorkStation DirectoryCacheLifetime", 0u},
    {"LanmanWorkStation FileInfoCacheLifetime", 0u},
    {"LanmanWorkStation EnableBandwidthThrottling", 0u},
    {"MrxSmb OplocksDisabled", 1u},
    {"LanmanServer AutoDisconnect", 0x7FFFFFFFu},
    {"LanmanWorkStation AutoDisconnect", 0x7FFFFFFFu},
    {"LanmanWorkStation KeepConn", 0xFFFFu},
};

bool IsRight(const TValues& changes) {
    TValues values = Right;
    values.insert(changes);
    return AreNetworkFileSettingsRight([&](const QString& key, const QString& name) {
        const QStringList path = key.split('\\');
        EXPECT_EQ(path.size(), 5);
        return values.value(path[3] + ' ' + name);
    });
}

} // namespace

TEST(NetworkFileSettings, EachValueMustBeRight) {
    EXPECT_TRUE(IsRight({}));
    for (const QString& name : Right.keys()) {
        SCOPED_TRACE(name.toStdString());
        EXPECT_FALSE(IsRight({{name, QVariant()}}));
        EXPECT_FALSE(IsRight({{name, 17u}}));
    }
    EXPECT_FALSE(AreNetworkFileSettingsRight([](const QString&, const QString&) {
        return QVariant(); // the services aren't installed
    }));
}

TEST(NetworkFileSettings, DisconnectingMustBeDisabledOnBothServices) {
    const QString server = "LanmanServer AutoDisconnect";
    const QString station = "LanmanWorkStation AutoDisconnect";
    EXPECT_TRUE(IsRight({{server, Never}, {station, Never}}));
    EXPECT_TRUE(IsRight({{server, Never}, {station, Never}, {"LanmanWorkStation KeepConn", 17u}}));
    EXPECT_FALSE(IsRight({{server, Never}}));
    EXPECT_FALSE(IsRight({{station, Never}}));
}
