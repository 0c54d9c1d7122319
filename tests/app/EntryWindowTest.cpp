// The entry window in the real main window, used as organisers do.
#include "entries/window/QVMldTeilnehmer.h"
#include "support/app/Looks.h"
#include "support/app/Program.h"

namespace {

class Entries : public ProgramTest {
protected:
    void OpenEntries(TLanguage language = German) {
        Start(language);
        Window = Open<TQVMldTeilnehmerForm>("miMldTeilnehmer");
        ASSERT_TRUE(Window);
    }
    template <class Control = QWidget>
    Control* Part(const char* name) const {
        return FindPart<Control>(Window, name);
    }

    QPointer<TQVMldTeilnehmerForm> Window;
};

TEST_F(Entries, MenuClosesWhenAnotherWindowIsUsed) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    ClickLikeAPerson(Window->miAnsicht);
    EXPECT_TRUE(Window->smAnsicht->isVisible());
    ClickLikeAPerson(Main->MenuItem("miWK"));
    EXPECT_FALSE(Window->smAnsicht->isVisible());
    EXPECT_TRUE(Main->MenuItem("miWK")->SubMenu()->isVisible());
    ClickLikeAPerson(Window->miFormate);
    EXPECT_FALSE(Main->MenuItem("miWK")->SubMenu()->isVisible());
    EXPECT_TRUE(Window->smFormate->isVisible());
}

TEST_F(Entries, FirstAddressOfAClubCanBeEntered) {
    ASSERT_NO_FATAL_FAILURE(OpenEntries());
    ClickLikeAPerson(Part("miClubDetails"));
    ClickLikeAPerson(PartsOf<TZNGraphicButton>(Part("gb_ClubAdresse1")).at(0));
    ASSERT_TRUE(ClickLikeAPerson(Part("fld_ClubAdresse1Strasse")));
    Press(Window, "Seeweg 3", "Enter");
    const QVariant address = Wk.Value("Club", Wk.Find("Club", "Ort", "Altdorf"), "AdressIdNr1");
    EXPECT_EQ(Wk.Value("Adress", address.toInt(), "Strasse"), "Seeweg 3");
}

} // namespace
