// The program's table engine with its sessions.
//
//     TKarteiEngine engine; // in main, before the first window
//     kartei::TKarteiEngineSettings settings = engine.Settings();
//     settings.LockFileName = "tessari.znlc";
//     engine.SetSettings(settings);
//     engine.DefaultSession().Open(); // starts the engine too
//
// The session "Default" is used wherever no other session is named. Stopping the engine closes all
// sessions and tables. All sessions, databases and tables must be deleted before the engine.
#pragma once

#include "engine/session/EngineInstance.h"
#include "engine/support/errors/EngineError.h"
#include "tables/admin/ServerCalls.h"
#include "tables/engine/KarteiFunctions.h"

#include <QDateTime>
#include <QString>
#include <QStringList>

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

class TKarteiDatabase;
class TKarteiParams;
class TKarteiRecord;
class TKarteiSession;
enum TDataAction : quint8;
enum TSQLStatementType : quint8;
namespace kartei {
class TKarteiLocaleStringList;
}

using TKarteiStringList = kartei::TKarteiLocaleStringList;

// Thrown for errors inside the engine. The components in tables/ throw EDatabaseError.
using kartei::EKarteiEngineError;

class TKarteiEngine : public kartei::TKarteiEngineInstance, public TKarteiServerCalls {
public:
    static constexpr const char* EngineVersion = "4.51 Build 1";

    TKarteiEngine();
    ~TKarteiEngine();

    // --- Sessions. Their names are case-insensitive. Each thread may have its own session ---

    TKarteiSession& DefaultSession() const { return Sessions(0); }
    int SessionCount() const;
    TKarteiSession& Sessions(int index) const;
    TKarteiSession* FindSession(const QString& name) const;
    TKarteiSession& GetSessionByName(const QString& name) const; // throws if there is none
    QStringList GetSessionNames() const;
    // Opens the session. If there is none, creates one that the engine owns.
    TKarteiSession& OpenSession(const QString& name);

    // --- Locales, which define how a table sorts its texts. The engine must be running ---

    bool IsValidLocale(int localeID) const;
    bool IsValidLocaleConstant(const QString& name) const;
    int ConvertLocaleConstantToID(const QString& name) const; // 0 for an unknown one
    QString ConvertIDToLocaleConstant(int localeID) const;
    QStringList GetLocaleNames() const;

    // --- Values as text for SQL and filters. Invalid texts throw EConvertError ---

    static QString QuotedSQLStr(const QString& value);
    static QString DateToAnsiStr(QDate value);
    static QString TimeToAnsiStr(QTime value, bool militaryTime);
    static QString DateTimeToAnsiStr(const QDateTime& value, bool militaryTime);
    static QString BooleanToAnsiStr(bool value);
    static QString FloatToAnsiStr(double value);
    static QString CurrToAnsiStr(qint64 value); // in 1/10000
    static QDate AnsiStrToDate(const QString& value);
    static QTime AnsiStrToTime(const QString& value);
    static QDateTime AnsiStrToDateTime(const QString& value);
    static bool AnsiStrToBoolean(const QString& value);
    static double AnsiStrToFloat(const QString& value);
    static qint64 AnsiStrToCurr(const QString& value);

    // --- Word lists as in a full-text index: see engine/fulltext/WordLists.h ---

    void BuildWordList(const QString& tableName, const QString& fieldName,
                       const QString& wordBuffer, TKarteiStringList& wordList,
                       const QString& spaceChars, const QString& includeChars, bool occurrences,
                       bool partialWords);
    static void GetDefaultTextIndexParams(QStringList& stopWords, QString& spaceChars,
                                          QString& includeChars);

    // --- Events (KarteiEngineEvents.cpp) ---

    // Set the handlers before other threads use a session, since a handler runs on the thread that
    // causes the event. If the handler changes data through `session` and `database`, the changes
    // belong to the transaction of the event.
    template <class... TValues>
    using TEvent =
        std::function<void(TKarteiSession& session, TKarteiDatabase& database, TValues...)>;

    // An exception of a trigger reaches the caller as an EKarteiEngineError. A Before trigger can
    // modify the record, or throw to prevent the change.
    using TTriggerEvent = TEvent<const QString& /*tableName*/, TKarteiRecord&>;
    TTriggerEvent BeforeInsertTrigger, AfterInsertTrigger;
    TTriggerEvent BeforeUpdateTrigger, AfterUpdateTrigger;
    TTriggerEvent BeforeDeleteTrigger, AfterDeleteTrigger;
    TEvent<const QString& /*tableName*/, int /*recordNumber*/> RecordLockTrigger,
        RecordUnlockTrigger;
    TEvent<const QStringList& /*tables*/> StartTransactionTrigger; // no tables: the whole database
    TEvent<> CommitTrigger, RollbackTrigger;
    TEvent<TSQLStatementType, const QString& /*sql*/, double /*seconds*/, int /*rowsAffected*/>
        SQLTrigger;
    // The handler may correct the record and change the action from daFail to daRetry.
    using TErrorEvent =
        TEvent<const QString& /*tableName*/, TKarteiRecord&, const std::exception&, TDataAction&>;
    TErrorEvent OnInsertError, OnUpdateError, OnDeleteError;

    // OnCustomFunction gets the name in capitals. A result that doesn't fit the function's type
    // becomes Null.
    TKarteiFunctions Functions;
    std::function<QVariant(const QString& functionName, TKarteiParams& params)> OnCustomFunction;

    // These handlers replace functions of the engine. A table must always be used with the same
    // handlers.
    std::function<void(const QString& tableName, const QString& fieldName, QString& text)>
        OnTextIndexFilter;
    std::function<void(const QString& tableName, const QString& fieldName, const QString& word,
                       bool& include)>
        OnTextIndexTokenFilter;
    std::function<QByteArray(const QByteArray& buffer, int level)> OnCompress;
    std::function<QByteArray(const QByteArray& buffer)> OnDecompress;
    // Set these four encryption events before adding a password. OnCryptoInit returns the data that
    // the others get. OnEncryptBlock and OnDecryptBlock change a block of 8 bytes in place.
    // OnCryptoReset is called after each chain of blocks.
    std::function<QByteArray(const QByteArray& key)> OnCryptoInit;
    using TCryptoBlockEvent = std::function<void(void* data, void* block)>;
    TCryptoBlockEvent OnEncryptBlock, OnDecryptBlock;
    std::function<void(void* data)> OnCryptoReset;

    // --- As a server (EngineType among the settings) ---

    // Set these handlers before the engine starts. They run on the server's own threads, several at
    // once, and must not touch windows, or tables of other threads. Only the three log handlers are
    // called one at a time. See engine/session/EngineEvents.h.
    using TUserData = kartei::TKarteiEngineEvents::TUserData;
    std::function<void()> OnServerStart;
    std::function<void()> OnServerStop;
    std::function<void(const TLogRecord& record)> OnServerLogEvent;
    std::function<int()> OnServerLogCount;
    std::function<TLogRecord(int number)> OnServerLogRecord;
    std::function<void(bool isEncrypted, const QString& address, TUserData& userData)>
        OnServerConnect;
    std::function<void(bool isEncrypted, const QString& address, const TUserData& userData)>
        OnServerReconnect;
    std::function<void(const QString& userName, const TUserData& userData)> OnServerLogin;
    std::function<void(TUserData& userData)> OnServerLogout;
    std::function<void(const TUserData& userData, const QString& lastAddress)> OnServerDisconnect;
    // Runs a scheduled event. If the handler returns false, the event stays due.
    std::function<bool(const QString& eventName)> OnServerScheduledEvent;
    // `session` is a proxy of the calling client's session. The client gets back the RemoteParams
    // that the handler sets there.
    std::function<void(TKarteiSession& session, const QString& procedureName)> OnServerProcedure;

private:
    friend class TKarteiSession;
    void AddSession(TKarteiSession& session);
    void RemoveSession(TKarteiSession& session);
    int FindUnusedSessionNumber() const; // the lowest unused number, from 0
    void CloseSessions();
    void ForwardRecordEvents();
    void ForwardDatabaseEvents();
    void ForwardFunctionAndTextIndexEvents();
    void InstallCipherAndCompression();
    void ForwardServerEvents();
    kartei::TKarteiEngineManager& ActiveEngine() override;

    std::atomic<bool> stopping_ = false;
    // Protects both lists, the names and numbers in them, and the opening of the default session.
    mutable kartei::TKarteiCriticalSection sessionsSection_;
    std::vector<TKarteiSession*> sessions_; // the default session is the first
    std::vector<std::unique_ptr<TKarteiSession>> ownSessions_;
};

// Both throw EDatabaseError if there is no engine.
TKarteiEngine& GetDefaultEngine();
TKarteiSession& GetDefaultSession();
