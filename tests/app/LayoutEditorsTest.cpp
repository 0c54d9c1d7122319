// The layout editors aren't registered windows, but open from lists.
#include "platform/files/IniFile.h"
#include "reports/editors/fields/ZNLabelEditor.h"
#include "reports/editors/lines/ZNReportEditor.h"
#include "reports/window/BaseReport.h"
#include "support/app/Looks.h"
#include "support/app/Program.h"

namespace {

class LayoutEditors : public ProgramTest, public testing::WithParamInterface<TLanguage> {
protected:
    LayoutEditors() { WindowsDetail::Modals::Instance().IsPatient = true; }

    // Opens the item's window, checks its look, runs `work` in it and closes it.
    template <class Form = TZNForm>
    void Visit(QWidget* item, std::function<void(Form&)> work = {}) {
        InNextDialog([this, work](TZNForm* form) {
            Looks.Check(form);
            if (work) work(dynamic_cast<Form&>(*form));
            form->Close();
        });
        ClickLikeAPerson(item);
    }

    TLooks Looks{GetParam()};
};

} // namespace

TEST_P(LayoutEditors, ShowOnlyTheCurrentLanguage) {
    Looks.Allow("Pokal Altdorf Bern Cham Kim Toni Bus " + QFontDatabase::families().join(' ') +
                " Arial");
    ASSERT_NO_FATAL_FAILURE(Start(GetParam()));
    auto* report = Open<TBaseReportForm>("miRptErgKatVorl");
    ASSERT_NE(report, nullptr);
    Visit<TZNReportEditorForm>(report->miLayout, [&](TZNReportEditorForm& editor) {
        ClickAt(editor.ReportLines.at(1)->ReportLine, {30, 10}, Qt::RightButton);
        Looks.Check(&editor);
        Visit(editor.miFont);
        Visit(editor.miDrucker);
        Visit(editor.miReportGrafik);
        Click(editor.ReportLines.at(1)->btnColumns);
        Looks.Check(&editor);
    });
    Visit<TZNLabelEditorForm>(report->miLabelLayout, [&](TZNLabelEditorForm& editor) {
        const TLabelFields& fields = editor.LabelFieldsEditor->Fields;
        ClickAt(editor.LabelFieldsEditor, fields.Bounds(*fields.BackToFront().back()).center(),
                Qt::RightButton);
        EXPECT_TRUE(editor.smLabelField->isVisible());
        Looks.Check(&editor);
        Visit(editor.miLayoutDef);
    });
}

// The overview creates its row of prices from the columns; the layout doesn't contain it.
TEST_P(LayoutEditors, FeeOverviewKeepsItsPricesUnderTheirColumns) {
    Looks.Allow("Pokal Altdorf Bern Cham Bus");
    ASSERT_NO_FATAL_FAILURE(Start(GetParam()));
    auto* report = Open<TBaseReportForm>("miMldRptStartgeld");
    ASSERT_NE(report, nullptr);
    const TZNReportWriter& writer = report->ReportWriter;
    const QString price = writer.RptLabelListe[2][2].Caption;
    ASSERT_NE(price, "");
    Visit<TZNReportEditorForm>(report->miLayout, [](TZNReportEditorForm& editor) {
        EXPECT_EQ(editor.ReportLines.size(), 1u);
        editor.ReportLines.at(1)->Columns.MoveColumn(2, 0);
        editor.fld_LayoutName->setText("Miete");
        Click(editor.miPost);
    });
    EXPECT_EQ(writer.RptLabelListe[2][0].Caption, price);
    EXPECT_FALSE(IniFile(writer.GetLayoutFileName()).SectionHasKeys("L0_Line2"));
}

INSTANTIATE_TEST_SUITE_P(, LayoutEditors, testing::Values(German, English));
