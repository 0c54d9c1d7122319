#include "services/download/DownloadForms.h"

#include "data/schema/FieldNames.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/TeamChoices.h"
#include "framework/basics/TextBlocks.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "services/link/EventGroup.h"
#include "services/link/ReplyLines.h"

using MldImportKey::Section;

namespace {

// "%1" in the texts is replaced by the service's name.
struct TKindTexts {
    const char* Root;       // tag that even an empty list has
    const char* ClosingTag; // of a record
    const char* NoneText;
    const char* Purpose;
    bool PointsToHelp;
};
constexpr char NoEntries[] = "Es sind keine Meldungen auf %1 vorhanden fuer diesen Wettkampf.";
constexpr TKindTexts KindTexts[]{
    {"<ClassList", "</Class>", "Es sind keine Kategorien auf %1 definiert fuer diesen Wettkampf.",
     "Diese Funktion laedt die Kategorien aus %1 in den Wettkampf.", true},
    {"<EntryList", "</TeamEntry>", NoEntries, nullptr, false},
    {"<EntryList", "</TeamEntry>", NoEntries,
     "Diese Funktion importiert die gemeldeten Laeufer (Namen) in die vorhandenen Staffeln.",
     false},
    {"<OrganisationList", "</Organisation>", "Es konnten keine Vereine von %1 geladen werden.",
     "Diese Funktion laedt die Vereine aus %1 in das Archiv.", true},
    {"<CompetitorList", "</Competitor>", "Es konnten keine Teilnehmer von %1 geladen werden.",
     "Diese Funktion laedt die Teilnehmer aus %1 in das Archiv.", true},
};

bool FileContains(const QString& fileName, const QString& wanted) {
    QString text;
    for (TTextBlocks file(fileName); !file.AtEnd();) {
        text = text.right(wanted.size()) + file.Read();
        if (text.contains(wanted)) return true;
    }
    return false;
}

} // namespace

QString ArchivTitel(const TArchivDaten& archiv) {
    return archiv.Bez + "  [" + ToSystemPath(archiv.aktWKVerz) + ']';
}

// --- All downloads ---

TDownloadForm::TDownloadForm(QWidget* owner, const TDownloadInfo& info, const QString& iniDateiName,
                             TDownloadKind kind)
    : TOLImportBaseForm(owner, info.DialogName, iniDateiName), Link(info.Link()), kind_(kind) {
    setWindowTitle(DownloadTitle(kind));
    HelpContext = info.DialogHelp;
    gb_Dateiformat->hide();
    gb_Datei->hide();
    btn_OK->setText("Herunterladen");
    Link.SetOwner(this);
    if (kind == dkArchivClubs || kind == dkArchivTeiln) {
        Link.AddServerGroupBox(OptionItems);
    } else {
        Link.AddEventGroupBox(OptionItems);
    }
    const TKindTexts& texts = KindTexts[kind];
    if (texts.Purpose) {
        OptionItems->addWidget(
            new TZNLabel(MLText(texts.Purpose).replace("%1", Link.Service.Name)));
    }
    if (texts.PointsToHelp) {
        OptionItems->addWidget(new TZNLabel("Beachten Sie dazu die Hinweise in der Hilfe!"));
    }
}

void TDownloadForm::ValidateData() {
    const TKindTexts& texts = KindTexts[kind_];
    Link.WriteCfgOrRestoreDefaults();
    dateiname_ = Link.DownloadToFile(kind_);
    RunFileReadOrAbort(this, dateiname_, [&] {
        if (FileContains(dateiname_, texts.ClosingTag)) return;
        if (!FileContains(dateiname_, texts.Root)) ShowWrongReplyAbort(this);
        ShowFehlerAbort(this, MLText(texts.NoneText).arg(Link.Service.Name));
    });
}

void TDownloadForm::SaveData() {
    ImportHandler.XMLFilename = dateiname_;
    ImportHandler.ImportOptions = Link.SourceLinesForProtocol(kind_);
    WriteImportOptions();
    ImportHandler.WriteToIni();
}

// --- Classes ---

TDownloadKatForm::TDownloadKatForm(QWidget* owner, const TDownloadInfo& info,
                                   const QString& iniDateiName)
    : TDownloadForm(owner, info, iniDateiName, dkKat) {}

void TDownloadKatForm::WriteImportOptions() {
    ImportHandler.ImportAction = iaAddUpdate;
    ImportHandler.ImportIdentField = Kat::KatNr;
}

// --- Entries ---

TDownloadMldForm::TDownloadMldForm(QWidget* owner, const TDownloadInfo& info,
                                   const QString& iniDateiName)
    : TDownloadForm(owner, info, iniDateiName, dkMld) {
    auto* const columns = new QHBoxLayout;
    auto* const middle = new QVBoxLayout;
    OptionItems->addLayout(columns);
    AddTeamActionChoice(action_, columns);
    columns->addLayout(middle);
    AddTeamIdentChoice(ident_, middle);
    ident_.Group->SetCaption(Link.TeilnIdentCaption());
    AddKatActionChoiceDisabled(kategorien_, middle);
    AddClubActionChoice(clubs_, columns);
    action_.RestrictDeletionIn(clubs_);
    for (TZNGroupbox* group : {action_.Group, clubs_.Group}) group->Items->addStretch();

    gb_Datum = AddGroup(OptionItems, "gb_Datum", "Welche Meldungen?");
    gb_Datum->SetUserCanFold(false);
    QHBoxLayout* const row = AddSpacedRow(gb_Datum);
    dates_.AddTo(row, "m_Von", "m_bis");
    row->addStretch();
}

void TDownloadMldForm::ReadImportOptions() {
    const IniFile ini(ImportHandler.IniFilename);
    PreselectTeamAction(action_, ImportHandler);
    ident_.SelectOrDefault(QString(Teiln::EntryIdNr));
    TDateRange range;
    range.Read(ini, Section);
    dates_.Show(range);
}

void TDownloadMldForm::WriteImportOptions() {
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions << ChosenFormatText() << action_.OptionText() << ident_.OptionText()
                                << clubs_.OptionText() << kategorien_.OptionText()
                                << gb_Datum->Caption() + "  " + dates_.RangeText();
    IniFile ini(ImportHandler.IniFilename);
    ini.WriteBool(Section, MldImportKey::ClubNew, clubs_.Value().toInt() == ccNeu);
    dates_.Value().Write(ini, Section);
    ini.Save();
}

// --- Runners' names ---

TDownloadStreckenForm::TDownloadStreckenForm(QWidget* owner, const TDownloadInfo& info,
                                             const QString& iniDateiName)
    : TDownloadForm(owner, info, iniDateiName, dkStrecken) {
    auto* const columns = new QHBoxLayout;
    OptionItems->addLayout(columns);
    AddTeamActionChoiceDisabled(action_, columns);
    AddTeamIdentChoice(ident_, columns);
}

void TDownloadStreckenForm::ReadImportOptions() {
    if (!ident_.SelectOrDefault(ImportHandler.ImportIdentField))
        ident_.SelectOrDefault(QString(Teiln::EntryIdNr));
}

void TDownloadStreckenForm::WriteImportOptions() {
    ImportHandler.ImportAction = iaUpdate;
    ImportHandler.ImportIdentField = ident_.Value().toString();
    ImportHandler.ImportOptions << ChosenFormatText() << action_.OptionText()
                                << ident_.OptionText();
}

// --- The archive ---

void TDownloadArchivForm::InitData() {
    constexpr int LeastWidth = 520;
    TArchivImportDialog::InitData();
    fld_ArchivBez->setMinimumWidth(LeastWidth);
    fld_ArchivBez->setText(ArchivTitel(ArchivDaten));
    fld_ArchivBez->setCursorPosition(0);
}

// Returns the buttons for imports into the archive. The second button deletes the old records.
static std::vector<TImportChoice::TButton> ArchivActions(const char* addUpdateName,
                                                         const char* neuName) {
    return {{addUpdateName, "Hinzufuegen und aendern", iaAddUpdate},
            TImportChoice::DeletingButton(neuName, iaNeu)};
}

TDownloadArchivClubsForm::TDownloadArchivClubsForm(QWidget* owner, const TDownloadInfo& info,
                                                   const QString& iniDateiName)
    : TDownloadArchivForm(owner, info, iniDateiName, dkArchivClubs) {
    action_.AddTo(OptionItems, "gb_Club", "Vereine",
                  ArchivActions("rb_ClubAddUpdate", "rb_ClubNeu"));
}

void TDownloadArchivClubsForm::WriteImportOptions() {
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = Club::ClubNr;
    ImportHandler.ImportOptions += action_.OptionText();
    IniFile ini(ImportHandler.IniFilename);
    ini.WriteInteger(Section, ArchivImportKey::MaxClubNr, DefaultMaxImportClubNr);
    ini.WriteBool(Section, ArchivImportKey::DoMaxClubNr, false);
    ini.Save();
}

TDownloadArchivTeilnForm::TDownloadArchivTeilnForm(QWidget* owner, const TDownloadInfo& info,
                                                   const QString& iniDateiName)
    : TDownloadArchivForm(owner, info, iniDateiName, dkArchivTeiln) {
    auto* const columns = new QHBoxLayout;
    OptionItems->addLayout(columns);
    action_.AddTo(columns, "gb_Teiln", "Teilnehmers",
                  ArchivActions("rb_TeilnAddUpdate", "rb_TeilnNeu"));
    AddClubActionChoice(clubs_, columns);
    AddKatActionChoice(kategorien_, columns);
    action_.RestrictDeletionIn(clubs_);
    action_.RestrictDeletionIn(kategorien_);
}

void TDownloadArchivTeilnForm::WriteImportOptions() {
    ImportHandler.ImportAction = action_.Value().toInt();
    ImportHandler.ImportIdentField = ArTeiln::DBIdNr;
    ImportHandler.ImportOptions << action_.OptionText() << clubs_.OptionText()
                                << kategorien_.OptionText();
    IniFile ini(ImportHandler.IniFilename);
    ini.WriteBool(Section, MldImportKey::ClubNew, clubs_.Deletes());
    ini.WriteBool(Section, MldImportKey::ClassNew, kategorien_.Deletes());
    ini.Save();
}
