#include "base/Abort.h"
#include "data/competition/WKFolders.h"
#include "platform/files/Files.h"
#include "platform/files/Mounts.h"
#include "support/data/Competition.h"
#include "support/framework/Windows.h"

#include <gmock/gmock.h>

#include <QScopedValueRollback>

namespace {

class WKMount : public testing::Test {
protected:
    void MountWith(const QString& options) const {
        ReplaceFile(MountListFile,
                    ("40 22 0:45 / " + Daten + " rw - cifs //pc/wk " + options + '\n').toUtf8());
    }
    void Open() const { TQVWKDaten().Create(WK.Verz()); }

    const Competition WK = Competition::With();
    const QString Daten = QFileInfo(WK.Verz()).canonicalPath();
    QScopedValueRollback<QString> List{MountListFile, Daten + "/mounts"};
};

TEST_F(WKMount, FolderWithoutCommonLocksIsRefused) {
    MountWith("rw,nolease,nobrl");
    TMemTable list("WKListe", {{"WKOrdner", ftString, 255}});
    const std::function<void()> uses[] = {
        [&] { Open(); },
        [&] { CreateNeuenWK(Daten + "/Neu"); },
        [&] { ReadWKList(Daten, "QV", list); },
    };
    for (const auto& use : uses) {
        AnswerNextBox("OK");
        EXPECT_THROW(use(), EAbort);
        EXPECT_THAT(ShownBoxes().last().toStdString(), testing::HasSubstr("-o nolease"));
    }
    EXPECT_FALSE(QFileInfo::exists(Daten + "/Neu"));
    EXPECT_FALSE(TidyAndTestWKOfApp(WK.Verz(), "QV", true));
}

TEST_F(WKMount, ShareWithLeasesGetsOneWarning) {
    MountWith("rw,nolease");
    Open();
    EXPECT_EQ(ShownBoxes().size(), 0);
    MountWith("rw");
    AnswerNextBox("OK");
    Open();
    Open();
    EXPECT_EQ(ShownBoxes().size(), 1);
}

} // namespace
