// The base of the links between the open competition and an event of an online service.
//
// A link keeps what it knows of the event in a table of one record in the competition's folder, and
// makes every request to its service. The main window owns it as long as the competition is open.
// Its constructor names its fields; what the members have then is what they have without a table:
//
//     TMyLink::TMyLink(const QString& wkVerz) : TServiceLink(MyService, wkVerz) {
//         Open({IdField("IdNr", MyIdNr), VersionField(), TextField("WKBez", 60, MyBez)});
//     }
//
// What goes wrong with the table or a request is told in one message and ends in EAbort.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/web/WebPortal.h"
#include "services/link/LinkField.h"

#include <optional>

struct TServiceInfo {
    TPortal Portal;
    const char* Name;      // as people know the service
    const char* TableName; // "EventorCfg"
    const char* LogPrefix; // of its files in the log folder
    int rqKind;            // a TRequestKind
    // Tables of the versions "V110…" other than this one lack fields. Null: there are none such.
    const char* FirstFullVersion = nullptr;
    bool IsEncrypted = false; // the table holds a secret
};

struct TServiceLogin {
    QString Host; // empty: the service can't be reached
    QString Username = {};
    QString Password = {}; // or token, or key
};

struct TServiceRequest {
    QString Path;                            // with its query
    QString Title;                           // of the wait box; native
    QString UpFilename = {};                 // makes it a POST
    std::optional<TServiceLogin> Login = {}; // another one than the link's
};

struct TServiceReply {
    int Code = 0; // as from DoRequest
    QString ErrorText;
    QString FileName; // in the log folder; a GET that has failed leaves none
    bool IsPost = false;
};

class TServiceLink : public IWebPortal {
public:
    static constexpr char aktDBVersion[] = "V120AA";

    ~TServiceLink() override;
    TServiceLink(const TServiceLink&) = delete;

    const TServiceInfo Service;
    const QString aktWKVerz;
    QString DBVersion = aktDBVersion;

    // --- The table ---

    bool HasCfgTable() const override;
    void CreateCfgDB() const;  // replaces what is there
    void EncryptCfgDB() const; // one with a secret that an older program has left plain
    void ReadCfg();
    // Only when a member has changed: else it would undo what another PC has stored meanwhile.
    // Without a table the members get their defaults.
    void WriteCfg();

    // --- Windows ---

    // Whose the messages and wait boxes are. The main window when that one has closed.
    QWidget* Owner() const;
    void SetOwner(QWidget* window) { owner_ = window; }
    // The group that shows the event; for a window's constructor.
    virtual void AddEventGroup(TControlPlace to) const = 0;

    // --- Requests ---

    // "<prefix>_<time stamp><suffix>" in the log folder: an empty file that nobody else has.
    QString CreateLogFile(const QString& suffix) const;
    // Tells nothing of the outcome.
    TServiceReply Request(const TServiceRequest& request) const;
    // Returns the reply's file, or tells why there is none and aborts.
    QString ReplyFileOrAbort(const TServiceReply& reply) const;
    QString Get(const QString& path, const QString& title) const {
        return ReplyFileOrAbort(Request({path, title}));
    }
    // Tells the outcome, a success with the native note, and aborts after a failure. Timers post
    // through upload/BackgroundPost.h.
    void Post(const QString& path, const QString& title, const QString& fileName,
              const QString& note = {}) const;

    virtual TServiceLogin Login() const = 0;
    // Of a failed request, both translated: that the service doesn't know the key, and why it has
    // refused an upload. None for any other failure.
    virtual std::optional<QString> UnknownKeyText(const TServiceReply& reply) const { return {}; }
    virtual std::optional<QString> RefusalText(const TServiceReply& reply) const { return {}; }

protected:
    TServiceLink(const TServiceInfo& service, const QString& wkVerz);

    TLinkField VersionField();
    // Reads the table, and brings an older one to the present version.
    void Open(std::vector<TLinkField> fields);
    void RebuildCfgDB() const; // in the present layout, with its values; all or nothing

private:
    TTableLayout TableLayout() const;
    void CreateTable(const QString& folder) const;
    void RunWithRecord(bool edit, const std::function<void(TDataSet& table)>& work) const;
    QVariantList FieldValues() const;
    void UpgradeCfgDB();

    std::vector<TLinkField> fields_;
    QVariantList defaults_; // of the fields
    QVariantList stored_;   // as they were read or written last
    QPointer<QWidget> owner_;
};

QString ServiceUserAgent();

// That of the open competition. Without one that is told, and it aborts.
TServiceLink& AktLink(TPortal portal);
