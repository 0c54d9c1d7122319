// Choosing a folder on a hanging share.

#include "base/FolderAnswer.h"
#include "framework/controls/forms/FehlerHintPanel.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/dialogs/ZNPathBar.h"
#include "platform/files/SilentFolder.h"
#include "support/engine/SilentFolder.h"
#include "support/framework/Eventually.h"

namespace {

using namespace std::chrono_literals;

TEST(SilentChooser, MarksATypedFolderThatDoesntAnswer) {
    InstallZNStyle();
    // Shortens the wait for a folder's answer, so the test doesn't take the usual time.
    TFolderAnswer::Patience = 300ms;
    // The setting is global. The guard restores it even if an ASSERT leaves the test early.
    const auto usual = qScopeGuard([] { TFolderAnswer::Patience = 3s; });
    const QTemporaryDir share;
    QWidget window;
    auto* const bar = new TZNPathBar(&window);
    bar->SetPath("/");
    window.show();
    bar->setText(share.path());
    {
        // The folder stays silent only while this object lives, so the inner block ends the hang.
        const TSilentFolder silent(share.path().toStdString() + '/');
        EXPECT_FALSE(bar->AcceptInput());
        const auto* const mark =
            dynamic_cast<TZNFehlerHintPanel*>(window.findChild<QWidget*>("FehlerHintPanel"));
        ASSERT_TRUE(mark);
        EXPECT_EQ(mark->LastFehlertext, ESilentFolder::Message);
    }
    // The same text is accepted once the folder answers again, which may take a few attempts.
    ASSERT_TRUE(Eventually([&] { return bar->AcceptInput(); }));
    EXPECT_EQ(bar->Path(), share.path() + '/');
}

} // namespace
