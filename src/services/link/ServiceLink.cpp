#include "services/link/ServiceLink.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/competition/TableConversion.h"
#include "data/schema/TableUpgrade.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"
#include "framework/web/ZNHttpNeu.h"
#include "platform/files/Files.h"
#include "platform/system/Secrets.h"

#include <QDir>
#include <QThread>

namespace {

constexpr char WKDBVersion[] = "WKDBVersion";
constexpr int VersionLength = 10;

std::array<TServiceLink*, PortalCount> aktLinks;

} // namespace

TServiceLink& AktLinkOrAbort(TPortal portal) {
    if (aktLinks[portal]) return *aktLinks[portal];
    ShowFehlerAbort(nullptr, "Diese Funktion kann nicht aufgerufen werden, weil die dafuer "
                             "benoetigten Daten nicht vorhanden oder fehlerhaft sind.");
}

TServiceLink::TServiceLink(const TServiceInfo& service, const QString& wkVerz)
    : Service(service), aktWKVerz(wkVerz) {}

TServiceLink::~TServiceLink() {
    if (aktLinks[Service.Portal] == this) aktLinks[Service.Portal] = nullptr;
}

QWidget* TServiceLink::Owner() const {
    return owner_ && owner_->isVisible() ? owner_.data() : MainForm();
}

// --- The table ---

TLinkField TServiceLink::TableVersionField() {
    TLinkField field = TextField(WKDBVersion, VersionLength, DBVersion);
    field.Layout.Default = QString(aktDBVersion);
    return field;
}

void TServiceLink::Open(std::vector<TLinkField> fields) {
    fields_ = std::move(fields);
    defaults_ = FieldValues();
    ReadCfg();
    if (DBVersion != aktDBVersion) {
        UpgradeCfgDB();
        ReadCfg();
    }
    aktLinks[Service.Portal] = this;
}

void TServiceLink::UpgradeCfgDB() {
    const auto tidy = qScopeGuard([this] { Guarded([this] { DeleteBackupFiles(aktWKVerz); }); });
    if (Service.FirstFullVersion && DBVersion.startsWith("V110") &&
        DBVersion != Service.FirstFullVersion) {
        RebuildCfgDB();
    }
    RunWithRecordOrAbort(true, [](TDataSet& table) {
        table.FieldByName(WKDBVersion).SetValue(QString(aktDBVersion));
    });
}

void TServiceLink::RebuildCfgDB() const {
    RunTableConversionOrAbort([this] {
        const TUpgradeLock lock(aktWKVerz);
        TTableUpgrade upgrade(aktWKVerz);
        upgrade.RebuildIfPresent(
            Service.TableName, [this](const QString& verz, const QString&) { CreateTable(verz); },
            [this](TDataSet& table) { InitRecord(table, TableLayout()); });
        upgrade.Commit();
    });
}

TTableLayout TServiceLink::TableLayout() const {
    TTableLayout layout;
    for (const TLinkField& field : fields_) layout.Fields.push_back(field.Layout);
    return layout;
}

void TServiceLink::CreateTable(const QString& folder) const {
    CreateOrReplaceLayoutTable(folder, Service.TableName, TableLayout(),
                               Service.IsEncrypted ? ReadShippedKey("SettingsTables") : QString());
}

bool TServiceLink::HasCfgTable() const {
    return QFileInfo::exists(PathAsOnDisk(WithSlash(aktWKVerz) + Service.TableName + ".DAT"));
}

void TServiceLink::CreateOrReplaceCfgDB() const {
    RunTableConversionOrAbort([this] { CreateTable(aktWKVerz); });
    RunWithRecordOrAbort(true, [](TDataSet&) {});
}

void TServiceLink::EncryptCfgDB() const {
    if (!Service.IsEncrypted || !HasCfgTable()) return;
    bool isEncrypted = false;
    RunWithRecordOrAbort(false, [&](TDataSet& table) {
        isEncrypted = static_cast<TKarteiTable&>(table).Encrypted();
    });
    if (!isEncrypted) RebuildCfgDB();
}

// Runs `work` on the table's only record. `edit` creates a missing record and saves changes.
void TServiceLink::RunWithRecordOrAbort(bool edit,
                                        const std::function<void(TDataSet&)>& work) const {
    TKarteiTable table(aktWKVerz, Service.TableName);
    try {
        OpenTable(table);
        if (edit && table.IsEmpty()) {
            table.Append();
            InitRecord(table, TableLayout());
        } else if (edit) {
            table.Edit();
        }
        work(table);
        if (edit) table.Post();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(Owner(), error, Service.TableName);
        Abort();
    }
}

QVariantList TServiceLink::FieldValues() const {
    QVariantList values;
    for (const TLinkField& field : fields_) values += field.Get ? field.Get() : QVariant();
    return values;
}

void TServiceLink::ReadCfg() {
    QVariantList values = defaults_;
    if (HasCfgTable()) {
        RunWithRecordOrAbort(false, [&](TDataSet& table) {
            for (size_t i = 0; i < fields_.size() && !table.IsEmpty(); ++i) {
                const TField* const stored = table.FindField(fields_[i].Layout.Name);
                if (stored) values[i] = stored->Value();
            }
        });
    }
    for (size_t i = 0; i < fields_.size(); ++i) {
        if (fields_[i].Set) fields_[i].Set(values[i]);
    }
    stored_ = FieldValues();
}

void TServiceLink::WriteCfgOrRestoreDefaults() {
    if (!HasCfgTable()) return ReadCfg();
    if (FieldValues() == stored_) return;
    RunWithRecordOrAbort(true, [this](TDataSet& table) {
        for (const TLinkField& field : fields_) {
            TField* const stored = table.FindField(field.Layout.Name);
            if (stored && field.Get) stored->SetValue(field.Get());
        }
    });
    stored_ = FieldValues();
}

// --- Requests ---

QString ServiceUserAgent() {
    return "Tessarivandel " + GetAppVersionText();
}

QString TServiceLink::CreateFileInLogVerz(const QString& suffix) const {
    const QString folder = AktWK()->GetAktLogVerz();
    for (;; QThread::msleep(1)) {
        QFile file(folder + Service.LogPrefix + '_' + GetDateTimeStamp() + suffix);
        // Returns the name even if the file can't be created: writing to it reports the error.
        if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly) || !file.exists()) {
            return file.fileName();
        }
    }
}

TServiceReply TServiceLink::Request(const TServiceRequest& request) const {
    const TServiceLogin login = request.Login ? *request.Login : Login();
    TServiceReply reply;
    reply.IsPost = !request.UpFilename.isEmpty();
    if (login.Host.isEmpty()) {
        reply.Code = hrFailed;
        return reply;
    }
    reply.FileName = CreateFileInLogVerz(reply.IsPost ? "_Down.html" : "_Down.xml");
    reply.Code =
        DoRequest(Owner(), ServiceUserAgent(), Service.Name, request.Title, !reply.IsPost, true,
                  Service.rqKind, login.Host, request.Path, login.Username, login.Password, true,
                  nullptr, reply.ErrorText, request.UpFilename, reply.FileName);
    const bool isAnswered = reply.Code == hrOK || (reply.IsPost && reply.Code < hrNotSent);
    if (!isAnswered) QFile::remove(reply.FileName);
    return reply;
}

QString TServiceLink::ReplyFileOrAbort(const TServiceReply& reply) const {
    if (reply.Code == hrOK) return reply.FileName;
    if (const auto text = UnknownKeyText(reply)) ShowFehlerAbort(Owner(), *text);
    if (const auto text = reply.IsPost ? RefusalText(reply) : std::nullopt) {
        ShowFehlerCaptionAbort(Owner(), "Fehler beim Hochladen", *text);
    }
    ShowHttpResult(Owner(), reply.Code, reply.ErrorText,
                   MLText("Verbindung zu %1 konnte nicht hergestellt werden.").arg(Service.Name));
    Abort();
}

void TServiceLink::Post(const QString& path, const QString& title, const QString& fileName,
                        const QString& note) const {
    ReplyFileOrAbort(Request({path, title, fileName}));
    const QString done = MLText("HTTP Hochladen wurde komplett ausgefuehrt.");
    ShowMeldung(Owner(), Service.Name, (done + '\n' + MLText(note)).trimmed());
}
