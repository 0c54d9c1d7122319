#include "framework/dialogs/ZNVerzEdit.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/dialogs/ZNVerzDlg.h"
#include "platform/files/Files.h"

namespace {
constexpr int FolderImage = 1;
const QColor Missing{0xD0, 0, 0};
} // namespace

TZNVerzEdit::TZNVerzEdit(QWidget* parent) : TZNTextEdit(parent) {
    RightButton()->SetImage(&ImageModul().imlEditButtons, FolderImage);
    RightButton()->setToolTip("Ordner auswaehlen");
    RightButton()->OnClick = [this] { SelectVerz(); };
    Connect(this, &QLineEdit::textChanged, this,
            [this] { SetFontColor(Exists() ? Qt::black : Missing); });
}

QString TZNVerzEdit::Verz() const {
    return WithSlash(text().trimmed());
}

void TZNVerzEdit::SetVerz(const QString& verz) {
    setText(ToSystemPath(verz));
    ShowTextRight();
}

bool TZNVerzEdit::Exists() const {
    const QString verz = Verz();
    return QDir::isAbsolutePath(verz) && IsFolder(verz);
}

void TZNVerzEdit::SelectVerz() {
    const QPointer<TZNVerzEdit> self = this;
    const TFormPtr dialog(CreateForm<TZNVerzForm>(window()));
    dialog->AlignWindow();
    QString verz = Verz();
    const bool chosen = dialog->SelectVerz(verz);
    if (!self) return;
    if (chosen) SetVerz(verz);
    if (self) OnSelect();
}
