/*
 * Adds a list of files and an edit for the name to the folder dialog. The result is the folder
 * from Verz() followed by the text of the edit, so the edit must hold a plain name when the dialog
 * closes. SelectFile() sets the filter, opens the starting folder and runs the dialog, and
 * VerzChanged() keeps the list on the current folder. ValidateData() splits a typed path into
 * folder and name. If the user has typed a folder, it is opened and the dialog stays open.
 */
#include "framework/dialogs/ZNFileDlg.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/dialogs/ZNFileList.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

namespace {

constexpr int TreeWidth = 220;
const QString AnyExtension = ".*";

// Returns the extension with its dot.
QString ExtensionOf(const QString& fileName) {
    // Only the last dot counts: "a.tar.gz" gives ".gz". A name without a dot gives an empty text.
    const qsizetype dot = fileName.lastIndexOf('.');
    return dot < 0 ? QString() : fileName.mid(dot);
}

} // namespace

// A year isn't the number of a copy: "Herbst_2025.pdf".
bool IsNumberedCopy(const QString& fileName) {
    // Matches exactly four digits between an underscore and the last dot, unless they begin with
    // 19 or 20: "Liste_0012.pdf" is a copy, "Liste_1999.pdf" isn't.
    static const QRegularExpression copy(R"(_(?!19|20)\d{4}\.[^.]*$)");
    return copy.match(fileName).hasMatch();
}

QString WithoutTimeStamp(const QString& fileName) {
    // Removes eight digits, an underscore, six or nine digits and another underscore from the
    // beginning: "12345678_123456_Liste.csv" becomes "Liste.csv".
    static const QRegularExpression stamp(R"(^\d{8}_\d{6}(\d{3})?_)");
    return QString(fileName).remove(stamp);
}

TZNFileForm::TZNFileForm(QWidget* owner, bool allowNeuVerz) : TZNVerzForm(owner, "ZNFileForm") {
    setWindowTitle("Datei auswaehlen");
    resize(760, 520);

    FilePanel = Named("FilePanel", new TZNMenuPanel(Qt::Vertical));
    fld_DateiSelect = Named("fld_DateiSelect", new TZNFileList);
    fld_DateiSelect->OnSelectFile = [this](const QString& name) {
        fld_Dateiname->setText(ShowAll ? name : WithoutTimeStamp(name));
    };
    fld_DateiSelect->OnExecuteFile = [this](const QString&) { btn_OKClick(); };
    fld_DateiSelect->OnOpenVerz = [this](const QString& verz) { SetVerz(verz); };
    fld_Dateiname = Named("fld_Dateiname", new TZNTextEdit);
    FilePanel->Items->addWidget(fld_DateiSelect, 1);
    FilePanel->Items->addWidget(fld_Dateiname);

    VerzSplitter = Named("VerzSplitter", new TZNSplitter(Qt::Horizontal));
    // The splitter takes the place of WorkPanel, which then becomes its left part. replaceWidget()
    // returns the old layout item, which the caller must delete; the panel itself lives on.
    delete Items->replaceWidget(WorkPanel, VerzSplitter);
    VerzSplitter->addWidget(WorkPanel);
    VerzSplitter->addWidget(FilePanel);
    // The file list gets the additional width when the dialog grows.
    VerzSplitter->setStretchFactor(1, 1);

    btn_NeuVerz->setVisible(allowNeuVerz);
    miNeuVerz->setVisible(allowNeuVerz);
}

// --- Life ---

void TZNFileForm::InitForm() {
    TZNVerzForm::InitForm();
    HelpContext = 10310;
}

void TZNFileForm::InitData() {
    int tree = 0;
    try {
        tree = IniFile(GetFormIniName()).ReadInteger("Form", "Splitter", 0);
    } catch (const EFileError&) {
        // The splitter keeps its designed position.
    }
    if (tree <= 0) tree = TreeWidth;
    // Keeps room for the file list if the stored width is too large for the dialog. At a width of
    // 760, the limit is 570, so a stored 600 is replaced by 380 minus the handle.
    if (tree >= std::lround(0.75 * width())) tree = width() / 2 - VerzSplitter->handleWidth();
    VerzSplitter->setSizes({tree, width() - tree});
}

void TZNFileForm::DoClose() {
    IniFile ini(GetFormIniName());
    ini.WriteInteger("Form", "Splitter", WorkPanel->width());
    ini.Save();
}

void TZNFileForm::AfterShow() {
    TZNVerzForm::AfterShow();
    fld_Dateiname->setFocus();
}

// --- The file ---

bool TZNFileForm::SelectFile(QString& fileName, const QStringList& extensions, bool showAll) {
    aktExt = extensions;
    ShowAll = showAll;
    QStringList masks;
    for (const QString& extension : extensions) {
        // The mask "*.*" would demand a dot in the name, so ".*" becomes "*". Other extensions
        // only get the star: ".pdf" becomes "*.pdf".
        masks += extension == AnyExtension ? "*" : '*' + extension;
    }
    fld_DateiSelect->SetFilter(
        masks, [showAll](const QString& name) { return showAll || !IsNumberedCopy(name); });
    fld_DateiSelect->Read();
    fld_Dateiname->setPlaceholderText(masks.join(", ")); // shows which files the list contains

    const QString path =
        FileVerzExists(fileName) ? PathAsOnDisk(fileName) : ToForwardSlashes(fileName);
    const bool isFolder = IsFolder(path);
    // Points behind the last slash. Without a slash it is 0, so the whole text is the name and the
    // folder is empty.
    const qsizetype slash = path.lastIndexOf('/') + 1;
    fld_Dateiname->setText(isFolder ? QString() : path.mid(slash));
    Open(isFolder ? path : path.left(slash));
    // The file can be selected only after Open() has set the folder.
    fld_DateiSelect->SelectFile(fld_Dateiname->text());

    // After Cancel, the caller's fileName is unchanged.
    if (ShowModal() != mrOk) return false;
    fileName = Verz() + fld_Dateiname->text();
    return true;
}

void TZNFileForm::VerzChanged() {
    fld_DateiSelect->SetVerz(Verz());
}

void TZNFileForm::ValidateData() {
    TZNVerzForm::ValidateData();
    CheckEingabe(fld_Dateiname);
    CheckFehler();
    fld_Dateiname->setText(DequoteStr(fld_Dateiname->text(), '"').trimmed());
    // From here on, the edit contains a name without a folder, which can be appended to Verz().
    ApplyTypedPathOrAbort();

    const QString name = fld_Dateiname->text();
    const bool isAllowed =
        aktExt.contains(AnyExtension) || aktExt.contains(ExtensionOf(name), Qt::CaseInsensitive);
    // With a single extension, it is clear what to append: for ".pdf", "Liste" becomes
    // "Liste.pdf", and "Liste.txt" becomes "Liste.txt.pdf". With several, the name is marked below
    // instead.
    const bool completes = !isAllowed && aktExt.size() == 1;
    if (completes) fld_Dateiname->setText(name + aktExt.front());
    const QString path = Verz() + fld_Dateiname->text();
    if (IsFolder(path)) OpenFolderAndAbort(path);
    // Comes after the check for a folder, whose name needs no allowed extension.
    if (!isAllowed && !completes) {
        SetFehler(
            fld_Dateiname,
            MLText("Dieser Dateityp ist hier nicht erlaubt. Erlaubt: %1").arg(aktExt.join(", ")));
    }
}

// Called if the user has typed a folder instead of a file.
void TZNFileForm::OpenFolderAndAbort(const QString& verz) {
    SetVerz(QDir::cleanPath(verz));
    fld_Dateiname->clear();
    fld_Dateiname->setFocus();
    // The exception leaves ValidateData(), so the click on OK doesn't close the dialog.
    Abort();
}

// If the user has typed a whole path, shows its folder and keeps only the name.
void TZNFileForm::ApplyTypedPathOrAbort() {
    const QString typed = ToForwardSlashes(fld_Dateiname->text());
    const qsizetype slash = typed.lastIndexOf('/') + 1;
    if (slash == 0) return;
    // A relative path starts at the shown folder: in "C:/Daten", "../Liste.csv" gives
    // "C:/Daten/../Liste.csv", and cleanPath() below turns its folder into "C:/". An absolute path
    // stays as it is.
    const QString path = QDir(Verz()).absoluteFilePath(typed);
    if (IsFolder(path)) OpenFolderAndAbort(PathAsOnDisk(path));
    const QString verz = path.left(path.lastIndexOf('/') + 1);
    if (!IsFolder(verz)) {
        SetFehler(fld_Dateiname, MissingFolderText(verz));
        // Throws, because the edit has just been marked. A missing folder therefore never reaches
        // SetVerz().
        CheckFehler();
    }
    SetVerz(QDir::cleanPath(PathAsOnDisk(verz)));
    fld_Dateiname->setText(typed.mid(slash));
}
