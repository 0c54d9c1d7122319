#include "reports/window/AuswahlSearch.h"

#include "framework/controls/AddControls.h"
#include "framework/grid/GridRoutines.h"
#include "platform/system/System.h"
#include "reports/window/BaseReport.h"

static constexpr int SearchImage = 0, SearchWidth = 140;

TZNTextEdit* AddAuswahlSearch(TZNMenuPanel* panel, TZNGridView& view) {
    auto* const edit = AddControl<TZNTextEdit>(panel, "miSuchen");
    edit->setToolTip("In der Spalte suchen, nach der sortiert ist");
    edit->setFixedWidth(SearchWidth);
    edit->LeftButton()->SetImage(&ImageModul().imlEditButtons, SearchImage);
    const auto search = [edit, &view](bool fromStart) {
        const bool found = GridIncrementalSearch(view, edit->text(), 0, fromStart);
        // Without a sorted column, GridIncrementalSearch has beeped already.
        if (!found && !view.SortingColumns().empty()) SystemBeep();
    };
    edit->LeftButton()->OnClick = [search] { search(false); };
    edit->OnChange = [search] { search(true); };
    return edit;
}
