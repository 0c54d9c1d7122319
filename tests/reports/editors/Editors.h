// Opens the editors of the sample report from its menu.
#pragma once

#include "reports/editors/LayoutEditors.h"
#include "reports/editors/LayoutZoom.h"
#include "reports/editors/fields/ZNLabelEditor.h"
#include "reports/editors/lines/ZNReportEditor.h"
#include "reports/window/SampleReport.h"
#include "support/framework/Dragging.h"

// Runs `action` in the next dialog, which must be of this type.
template <class Dialog>
void In(std::function<void(Dialog&)> action) {
    InNextDialog([action](TZNForm* form) {
        auto* dialog = dynamic_cast<Dialog*>(form);
        if (dialog) return action(*dialog);
        ADD_FAILURE() << "another dialog: " << form->windowTitle().toStdString();
        form->SetModalResult(mrCancel);
    });
}

inline void Drag(const QWidget& control, QPoint from, QPoint way) {
    DragAndDrop(control, control.mapToGlobal(from), control.mapToGlobal(from + way));
}

inline void Retype(QLineEdit* edit, const QString& text) {
    Click(edit);
    Press(edit, "Ctrl+A", "Del");
    if (!text.isEmpty()) Press(edit, text);
}

class EditorTest : public ReportTest {
protected:
    EditorTest() {
        InstallLayoutEditors();
        WindowsDetail::Modals::Instance().IsPatient = true;
    }

    // Runs `work` in the editor, and closes it without saving.
    template <class Editor>
    void Edit(TZNMenuItem* item, std::function<void(Editor&)> work) {
        In<Editor>([work](Editor& editor) {
            editor.activateWindow();
            Settle();
            work(editor);
            if (editor.ModalResult() != mrNone) return;
            if (editor.Geaendert()) AnswerNextBox("Nein");
            Click(editor.miClose);
        });
        Click(item);
    }
    // The editor starts with the stored layout, so the test's changes are stored first.
    void EditLines(std::function<void(TZNReportEditorForm&)> work) {
        window->ReportWriter.SaveLayoutSettings();
        Edit(window->miLayout, std::move(work));
    }
    void EditLabel(std::function<void(TZNLabelEditorForm&)> work) {
        window->LabelLayout.SaveLayoutSettings();
        Edit(window->miLabelLayout, std::move(work));
    }

    QString NewPicture(int width = 80) const {
        QImage picture(width, width / 2, QImage::Format_RGB32);
        picture.fill(Qt::red);
        EXPECT_TRUE(picture.save(Folders.User("Logo.bmp")));
        return Folders.User("Logo.bmp");
    }
};
