/*
 * Turns typed or selected text into a path and checks it for a dialog. Dateiname() interprets the
 * text, and the other methods work with its result and show paths in the system's notation. verz_
 * keeps the last existing folder, so that a bare name typed over a whole path still belongs to a
 * folder. It is updated whenever a path is set or checked.
 */
#include "framework/dialogs/ZNDateiEdit.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/DefaultFolders.h"
#include "framework/dialogs/ZNFileDlg.h"
#include "platform/files/Files.h"

#include <algorithm>

namespace {

constexpr int FolderImage = 1;
constexpr int LeastWidth = 380;

QString DateinameOrDocuments(const QString& dateiname) {
    return dateiname.isEmpty() ? DocumentsFolder() : dateiname;
}

} // namespace

TZNDateiEdit::TZNDateiEdit(QWidget* parent) : TZNTextEdit(parent) {
    setMinimumWidth(LeastWidth);
    RightButton()->SetImage(&ImageModul().imlEditButtons, FolderImage);
    RightButton()->setToolTip("Datei auswaehlen");
    RightButton()->OnClick = [this] { SelectDatei(); };
}

QString TZNDateiEdit::Dateiname() const {
    // Trims twice, since blanks can stand outside and inside the quotes.
    const QString name = ToForwardSlashes(DequoteStr(text().trimmed(), '"').trimmed());
    // With verz_ "C:/Daten/", the text "liste.csv" gives "C:/Daten/liste.csv". A relative path
    // with a slash is returned as it is, and CheckName() rejects it.
    return name.isEmpty() || name.contains('/') ? name : verz_ + name;
}

void TZNDateiEdit::SetDateinameOrDocuments(const QString& dateiname) {
    // The edit can be gone after setText(), so members are used only while self is set.
    const QPointer<TZNDateiEdit> self = this;
    setText(ToSystemPath(DateinameOrDocuments(dateiname)));
    if (!self) return;
    UpdateLastVerz();
    ShowTextRight();
}

void TZNDateiEdit::UpdateLastVerz() {
    const QString dateiname = Dateiname();
    // A path without an existing folder leaves the remembered folder unchanged.
    if (!QDir::isAbsolutePath(dateiname) || !FileVerzExists(dateiname)) return;
    // The slash makes a folder count as a whole: without it, "C:/Daten" would be cut to "C:/".
    const QString whole = IsFolder(dateiname) ? WithSlash(dateiname) : dateiname;
    verz_ = whole.left(whole.lastIndexOf('/') + 1);
}

// The edit has no width before it is shown, so ShowTextRight() must wait.
bool TZNDateiEdit::Event(QEvent* e) {
    if (e->type() == QEvent::Show) ShowTextRight();
    return TZNTextEdit::Event(e);
}

void TZNDateiEdit::SelectDatei() {
    const QPointer<TZNDateiEdit> self = this;
    QString dateiname = DateinameOrDocuments(Dateiname());
    const TFormPtr dialog(CreateForm<TZNFileForm>(window()));
    dialog->AlignWindow();
    // The edit can be destroyed while the modal dialog is open.
    if (!dialog->SelectFile(dateiname, Extensions, ShowAll) || !self) return;
    SetDateinameOrDocuments(dateiname);
    if (self) OnSelect();
}

// --- Checks ---

void TZNDateiEdit::CheckName(TBaseDlgForm& dialog) {
    const QString dateiname = Dateiname();
    // Shows the completed path, so that the user sees which folder a bare name was given.
    setText(ToSystemPath(dateiname));
    UpdateLastVerz();
    if (dateiname.isEmpty()) {
        dialog.CheckEingabe(this);
    } else if (IsFolder(dateiname)) {
        dialog.SetFehler(this, "Geben Sie bitte einen Dateinamen an!");
    } else if (!QDir::isAbsolutePath(dateiname) || !FileVerzExists(dateiname)) {
        dialog.SetFehler(this, MissingFolderText(QFileInfo(dateiname).path()));
    }
    // Throws if a branch above has marked the edit, so callers continue only with a name in an
    // existing folder.
    dialog.CheckFehler();
}

void TZNDateiEdit::CheckAndCompleteTargetFile(TBaseDlgForm& dialog) {
    CheckName(dialog);
    CompleteExtension();
}

void TZNDateiEdit::CheckSourceFile(TBaseDlgForm& dialog) {
    CheckName(dialog);
    if (!QFileInfo::exists(PathAsOnDisk(Dateiname())))
        dialog.SetFehler(this, "Datei nicht gefunden");
    dialog.CheckFehler();
}

void TZNDateiEdit::CompleteExtension() {
    const QString dateiname = Dateiname();
    const auto fits = [&](const QString& extension) {
        return extension == ".*" || dateiname.endsWith(extension, Qt::CaseInsensitive);
    };
    // Upper and lower case don't matter: with {".pdf"}, "Liste.PDF" stays as it is and "Liste"
    // becomes "Liste.pdf". The entry ".*" accepts every name.
    if (Extensions.isEmpty() || std::any_of(Extensions.begin(), Extensions.end(), fits)) return;
    SetDateinameOrDocuments(dateiname + Extensions.front());
}
