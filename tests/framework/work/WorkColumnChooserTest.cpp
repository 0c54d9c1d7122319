#include "framework/work/WorkColumnChooser.h"

#include "SampleWork.h"

namespace {

class ColumnChooser : public WorkTest {};

} // namespace

TEST_F(ColumnChooser, Size) {
    Open();
    struct F : QObject { bool eventFilter(QObject* o, QEvent* e) override { if (e->type()==QEvent::LayoutRequest||e->type()==QEvent::Show) { QWidget* w=static_cast<QWidget*>(o); if (window->smWorkGridColumns->isAncestorOf(w) || w==window->smWorkGridColumns) qDebug() << e->type() << typeid(*w).name() << w->size() << w->sizeHint(); } return false; } TSampleWorkForm* window; } f; f.window = window;
    qApp->installEventFilter(&f);
    Click(window->miWorkGridColumns);
    qApp->removeEventFilter(&f);
    auto* c = window->smWorkGridColumns;
    for (QWidget* w = c->fld_WorkGridColumns; w != window; w = w->parentWidget()) {
        qDebug() << typeid(*w).name() << w->geometry() << w->sizeHint() << w->minimumSizeHint() << w->minimumSize();
    }
}
