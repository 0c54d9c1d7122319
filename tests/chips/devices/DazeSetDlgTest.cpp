/*
 * Operates the settings dialog through its widgets against a simulated unit and checks both sides:
 * the unit's state and the result messages that reach the dialog's owner. The dialog reads the
 * unit after it is shown, so the test first waits for the displayed card count.
 */
#include "chips/daze/DazeSetDlg.h"

#include "chips/driver/StationMessages.h"
#include "support/chips/Devices.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class TResultOwner : public TGuarded<QWidget> {
public:
    QList<int> Results;

protected:
    void HandleMessage(TZNMessage& message) override {
        // Other messages are ignored, so the list holds just the results, in order of arrival.
        if (auto* result = message.As<TStationResultMsg>()) Results += result->CodeOrRejectedCount;
    }
};

} // namespace

TEST(DazeSetDlg, ShowsTheUnitAndChangesIt) {
    TSimDaze unit("ECU");
    unit.ClockAhead = 3600000;
    unit.Backup.resize(3);
    TResultOwner owner;
    const TFormPtr dialog(CreateForm<TDazeSetEcuDlgForm>(&owner));
    dialog->show();
    ASSERT_TRUE(Eventually([&] { return dialog->fld_AnzChips->text() == "3"; }));
    EXPECT_TRUE(dialog->fld_GeraetZeit->text().endsWith("Fehler"));
    Picture(dialog.get(), "DazeSetEcu");

    Click(dialog->btn_SetTime);
    EXPECT_LT(std::abs(unit.ClockAhead), 60000);
    AnswerNextBox("Enter");
    Click(dialog->btn_Erase);
    EXPECT_EQ(dialog->fld_AnzChips->text(), "0");
    for (const char* code : {"255", "44"}) {
        Click(dialog->fld_CodeNr);
        Press(dialog.get(), "Ctrl+A", code);
        Click(dialog->btn_SetCodeNr);
    }
    EXPECT_EQ(unit.Status.CodeNr, 44);

    // Neither a refused change nor a silent unit adds a result. Of the codes 255 and 44 just one
    // is reported as set, so the final list has three entries.
    unit.RefusesChanges = true;
    AnswerNextBox("Enter");
    Click(dialog->btn_SetCodeNr);
    unit.IsSilent = true;
    AnswerNextBox("Enter");
    Click(dialog->btn_SetTime);
    EXPECT_EQ(ShownBoxes().last(), "ttyDaze0: nicht bereit");
    EXPECT_THAT(owner.Results, ElementsAre(TStationResultMsg::ClockSet, TStationResultMsg::Erased,
                                           TStationResultMsg::CodeNrSet));
}
