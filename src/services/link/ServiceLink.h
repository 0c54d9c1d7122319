// The base of the links between the open competition and an event of an online service.
//
// A link stores the event's data in a table of one record in the competition's folder, and makes
// all requests to its service. The main window owns the link while the competition is open. The
// constructor of a derived class lists the fields. The members' values before Open() are the
// defaults:
//
//     TMyLink::TMyLink(const QString& wkVerz) : TServiceLink(MyService, wkVerz) {
//         Open({IdField("IdNr", MyIdNr), TableVersionField(), TextField("WKBez", 60, MyBez)});
//     }
//
// If the table can't be used or a request fails, a message is shown and EAbort is thrown.
#pragma once

#include "framework/controls/AddControls.h"
#include "framework/web/WebPortal.h"
#include "services/link/LinkField.h"

#include <optional>

struct TServiceInfo {
    TPortal Portal;
    const char* Name;      // as users know the service
    const char* TableName; // "EventorCfg"
    const char* LogPrefix; // of its files in the log folder
    int rqKind;            // a TRequestKind
    // The first V110 format of the link's table that has all fields, such as "V110AB". If the table
    // has an earlier V110 format, it is rebuilt. nullptr: it is never rebuilt.
    const char* FirstFullVersion = nullptr;
    bool IsEncrypted = false; // the table holds a secret
};

struct TServiceLogin {
    QString Host; // empty: the service can't be reached
    QString Username = {};
    QString Password = {}; // or a token or key
};

struct TServiceRequest {
    QString Path;                            // including the query
    QString Title;                           // of the wait box; German, for MLText
    QString UpFilename = {};                 // file to upload; makes the request a POST
    std::optional<TServiceLogin> Login = {}; // replaces the link's login
};

struct TServiceReply {
    int Code = 0; // result of DoRequest()
    QString ErrorText;
    QString FileName; // in the log folder; deleted after a failed GET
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
    void CreateOrReplaceCfgDB() const;
    void EncryptCfgDB() const; // if an older program left its secret unencrypted
    void ReadCfg();
    // Writes this object's settings to the link's table. If no setting has changed, leaves the
    // table alone, because another PC may have changed it. If there is no table, resets the
    // settings to their defaults.
    void WriteCfgOrRestoreDefaults();

    // --- Windows ---

    // The parent of messages and wait boxes. The main window if the last owner has closed.
    QWidget* Owner() const;
    void SetOwner(QWidget* window) { owner_ = window; }
    // Adds the group that shows the event. Call it in a window's constructor.
    virtual void AddEventGroupBox(TControlPlace place) const = 0;

    // --- Requests ---

    // Creates an empty file with a unique name in the log folder: "<prefix>_<time stamp><suffix>".
    QString CreateFileInLogVerz(const QString& suffix) const;
    // Sends a request, without a message about the result.
    TServiceReply Request(const TServiceRequest& request) const;
    // Returns the reply's file. If the request has failed, shows the reason and aborts.
    QString ReplyFileOrAbort(const TServiceReply& reply) const;
    QString Get(const QString& path, const QString& title) const {
        return ReplyFileOrAbort(Request({path, title}));
    }
    // Uploads the file and shows the result. `note` is German, and follows the message of success.
    // Aborts on failure. Timers use upload/BackgroundPost.h instead.
    void Post(const QString& path, const QString& title, const QString& fileName,
              const QString& note = {}) const;

    virtual TServiceLogin Login() const = 0;
    // Return a translated message if the key is unknown or the upload was refused. Otherwise return
    // std::nullopt.
    virtual std::optional<QString> UnknownKeyText(const TServiceReply& reply) const { return {}; }
    virtual std::optional<QString> RefusalText(const TServiceReply& reply) const { return {}; }

protected:
    TServiceLink(const TServiceInfo& service, const QString& wkVerz);

    TLinkField TableVersionField();
    // Reads the table, and upgrades it if an older program has written it.
    void Open(std::vector<TLinkField> fields);
    void RebuildCfgDB() const; // in the current layout, with the old values; all or nothing

private:
    TTableLayout TableLayout() const;
    void CreateTable(const QString& folder) const;
    void RunWithRecordOrAbort(bool edit, const std::function<void(TDataSet& table)>& work) const;
    QVariantList FieldValues() const;
    void UpgradeCfgDB();

    std::vector<TLinkField> fields_;
    QVariantList defaults_; // of the fields
    QVariantList stored_;   // values last read or written
    QPointer<QWidget> owner_;
};

QString ServiceUserAgent();

// Returns the link of the open competition. If there is none, shows a message and aborts.
TServiceLink& AktLinkOrAbort(TPortal portal);
