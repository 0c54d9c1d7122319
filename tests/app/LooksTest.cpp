// Tests the checks of TLooks, on which the tests of all windows rely.
#include "support/app/Looks.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/grid/ZNGrid.h"
#include "support/app/Program.h"

#include <gtest/gtest-spi.h>

namespace {

constexpr char LongCaption[] = "Optimise the widths of the columns";

// Returns the faults found in a window with the controls that `build` adds.
QString FaultsOf(const std::function<void(QWidget* window)>& build) {
    ProgramTest::SetUpProgram();
    QWidget window;
    window.resize(300, 200);
    build(&window);
    window.show();
    Settle();
    testing::TestPartResultArray results;
    {
        const testing::ScopedFakeTestPartResultReporter reporter(&results);
        TLooks looks(English);
        looks.Allow(LongCaption);
        looks.Check(&window);
    }
    QStringList faults;
    for (int i = 0; i < results.size(); ++i) faults += results.GetTestPartResult(i).message();
    return faults.join('\n');
}

TEST(Looks, ReportsUntranslatedOrCutOffTextsAndOversizedWindows) {
    const std::pair<const char*, void (*)(QWidget*)> cases[]{
        {"", [](QWidget* w) { new TZNLabel("Cancel: 12 /tmp/Wettkampf", w); }},
        {"has no entry", [](QWidget* w) { new TZNLabel("Abbrechen", w); }},
        {"doesn't fit the screen", [](QWidget* w) { w->resize(1400, 200); }},
        {"is cut off: it needs",
         [](QWidget* w) { (new TZNLabel(LongCaption, w))->resize(60, 20); }},
        {"is cut off: it needs",
         [](QWidget* w) {
             auto* button = new TZNButton(w);
             button->setText(LongCaption);
             button->setFixedWidth(60);
         }},
        {"is cut off by the edge",
         [](QWidget* w) { (new TZNLabel(LongCaption, w))->move(200, 0); }},
        {"is cut off",
         [](QWidget* w) {
             auto* column = new TZNToolBar(Qt::Vertical, w);
             column->resize(100, 200);
             auto* box = new TZNCheckbox;
             box->setText(LongCaption);
             column->Items->addWidget(box);
         }},
        {"of column Name",
         [](QWidget* w) {
             auto* grid = new TZNGrid(w);
             grid->AddLevel("Level", {}, grid->AddView("View"));
             grid->Views(0).AddColumn({"Name", LongCaption, 60});
         }},
    };
    for (const auto& [fault, build] : cases) {
        const QString faults = FaultsOf(build);
        EXPECT_TRUE(*fault ? faults.contains(fault) : faults.isEmpty())
            << fault << " / " << faults.toStdString();
    }
}

} // namespace
