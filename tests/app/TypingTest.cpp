// People type values into a column, one below the other. Each value must reach the record that its
// row showed when typing began, even if the list is sorted by this column.
#include "data/schema/FieldNames.h"
#include "framework/work/BaseWork.h"
#include "support/app/Program.h"

namespace {

// One case of the test. Typed holds one value for each row from the top, so the list must show at
// least that many rows.
struct TList {
    const char* Entry; // menu entry
    int Tab;
    const char* Table;
    const char* Column;
    QStringList Typed;
};

class Typing : public ProgramTest, public testing::WithParamInterface<TList> {
protected:
    // Adds records so that the lists of courses, controls and reserves have enough rows to type
    // into.
    Typing() {
        for (const char* bez : {"Lang", "Mittel", "Kurz"}) {
            Wk.Add(Bahnen::Table, {{Bahnen::Bez, bez}, {Bahnen::AnzTb, 1}, {Bahnen::AnzVar, 1}});
        }
        // Code 31 gets the reserve 131, and so on up to 34 with 134.
        for (int codeNr = 31; codeNr <= 34; ++codeNr) {
            Wk.Add(PosBes::Table, {{PosBes::CodeNr, codeNr}, {PosBes::PBes, "Stein"}});
            Wk.Add(PosReserv::Table,
                   {{PosReserv::CodeNr, codeNr}, {PosReserv::ReserveCodeNr, codeNr + 100}});
        }
    }
};

} // namespace

TEST_P(Typing, InASortedColumnDoesNotReorderTheRows) {
    const TList& list = GetParam();
    Start();
    auto* const window = Open<TBaseWorkForm>(list.Entry);
    ASSERT_TRUE(window);
    if (list.Tab > 0) window->WorkTabs->setCurrentIndex(list.Tab);
    TZNGridView& view = *window->WorkGrid->ActiveView();
    TZNGridColumn& column = view.Column(list.Column);
    view.ClearSorting();
    // With this order, a "Z" saved in the first row belongs at the end. If the row moved there at
    // once, Down would lead to the wrong record.
    column.SetSortOrder(soAscending);

    // The record numbers are noted before typing, because rows can't identify records once the
    // order changes. The first field of the data set serves as the key.
    std::vector<int> numbers;
    for (int row = 0; row < list.Typed.size(); ++row) {
        const QString key = view.DataSet()->Fields(0).FieldName();
        numbers.push_back(view.Value(view.RecordAt(row), key).toInt());
    }
    view.FocusRow(0);
    view.FocusColumn(&column);
    // Enter ends the input and Down goes to the row below.
    for (const QString& text : list.Typed) Press(window, text, "Enter", "Down");
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        EXPECT_EQ(Wk.Value(list.Table, numbers[i], list.Column).toString(),
                  list.Typed[static_cast<int>(i)]);
    }
}

INSTANTIATE_TEST_SUITE_P(
    Lists, Typing,
    testing::Values(TList{"miMldTeilnehmer", 0, Teiln::Table, Teiln::StartNr, {"903", "902", "1"}},
                    TList{"miMldTeilnehmer", 0, Teiln::Table, Teiln::StBez, {"Z", "Y", "A"}},
                    TList{"miMldTeilnehmer", 1, Club::Table, Club::Region, {"Z", "Y", "A"}},
                    TList{"miMldTeilnehmer", 2, Kat::Table, Kat::KatKurz, {"Z", "A"}},
                    TList{"miBahnBahnen", 0, Bahnen::Table, Bahnen::Bez, {"Z", "Y", "A"}},
                    TList{"miBahnBahnen", 1, PosBes::Table, PosBes::PBes, {"Z", "Y", "A"}},
                    TList{"miBahnPosReserv",
                          0,
                          PosReserv::Table,
                          PosReserv::ReserveCodeNr,
                          {"203", "202", "101"}}),
    [](const auto& info) {
        // Test names must be unique, and the entry alone isn't: miMldTeilnehmer occurs four times.
        return QString("%1_%2").arg(info.param.Entry, info.param.Column).toStdString();
    });
