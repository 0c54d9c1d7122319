// The folder of the last backup is on a hanging share.

#include "FilledCompetition.h"
#include "base/FolderAnswer.h"
#include "platform/files/SilentFolder.h"
#include "support/engine/SilentFolder.h"

namespace {

using namespace std::chrono_literals;

TEST_F(FilledCompetition, CanBeBackedUpAndRestoredElsewhere) {
    const QTemporaryDir share;
    AppCfg().LastWKBackupFile = share.filePath("Alt_20240512_101500000.znb");
    AppCfg().LastWKRestoreFile = AppCfg().LastWKBackupFile;
    TFolderAnswer::Patience = 300ms;
    const auto usual = qScopeGuard([] { TFolderAnswer::Patience = 3s; });
    const TSilentFolder silent(share.path().toStdString() + '/');
    const QString file = Root + "Neu.znb";
    In<TOLWKSichernForm>("miWKSichern",
                         [&](auto* form) {
                             Click(form->btn_OK);
                             EXPECT_THAT(Marked(form), Has(ESilentFolder::Message));
                             Press(form, "Ctrl+A", file, "Enter");
                         },
                         {"OK"});
    EXPECT_TRUE(QFile::exists(file));

    In<TQVWKWiederherstellenForm>("miWKWiederherstellen", [&](auto* form) {
        Click(form->btn_OK);
        EXPECT_THAT(Marked(form), Has(ESilentFolder::Message));
        Press(form, "Ctrl+A", file);
        Click(form->btn_OK);
    });
    EXPECT_NE(AktWK()->aktWKVerz, Verz);
}

} // namespace
