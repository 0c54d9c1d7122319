// The program's table engine with its sessions.
//
//     TKarteiEngine engine; // in main, before the first window
//     kartei::TKarteiEngineSettings settings = engine.Settings();
//     settings.LockFileName = "tessari.znlc";
//     engine.SetSettings(settings);
//     engine.DefaultSession().Open(); // starts the engine too
//
// With it comes the session "Default", which everything uses that names no other. Stopping the
// engine closes all sessions with their tables; they open again at their next use. All sessions,
// databases and tables end before the engine itself does.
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

// What fails inside the engine. What its components refuse is a plain EDatabaseError.
using kartei::EKarteiEngineError;

class TKarteiEngine : public kartei::TKarteiEngineInstance, public TKarteiServerCalls {
public:
    static constexpr const char* EngineVersion = "4.51 Build 1";

    TKarteiEngine();
    ~TKarteiEngine();

    // --- Sessions. Letter case doesn't count in their names. Any thread may have its own ---

    TKarteiSession& DefaultSession() const { return Sessions(0); }
    int SessionCount() const;
    TKarteiSession& Sessions(int index) const;
    TKarteiSession* FindSession(const QString& name) const;      // nullptr when there is none
    TKarteiSession& GetSessionByName(const QString& name) const; // raises then
    QStringList GetSessionNames() const;
    // Opens it; a new one belongs to the engine.
    TKarteiSession& OpenSession(const QString& name);

    // --- Locales: the orders that the texts of a table can have. Only while the engine runs ---

    bool IsValidLocale(int localeID) const;
    bool IsValidLocaleConstant(const QString& name) const;
    int ConvertLocaleConstantToID(const QString& name) const; // 0 for an unknown one
    QString ConvertIDToLocaleConstant(int localeID) const;
    QStringList GetLocaleNames() const;

    // --- Values as SQL and filters have them. What can't be read raises EConvertError ---

    static QString QuotedSQLStr(const QString& value);
    static QString DateToAnsiStr(QDate value);
    static QString TimeToAnsiStr(QTime value, bool militaryTime);
    static QString DateTimeToAnsiStr(const QDateTime& value, bool militaryTime);
    static QString BooleanToAnsiStr(bool value);
    static QString FloatToAnsiStr(double value);
    static QString CurrToAnsiStr(qint64 value); // ten-thousandths
    static QDate AnsiStrToDate(const QString& value);
    static QTime AnsiStrToTime(const QString& value);
    static QDateTime AnsiStrToDateTime(const QString& value);
    static bool AnsiStrToBoolean(const QString& value);
    static double AnsiStrToFloat(const QString& value);
    static qint64 AnsiStrToCurr(const QString& value);

    // --- Words as a full-text index has them: see engine/fulltext/WordLists.h ---

    void BuildWordList(const QString& tableName, const QString& fieldName,
                       const QString& wordBuffer, TKarteiStringList& wordList,
                       const QString& spaceChars, const QString& includeChars, bool occurrences,
                       bool partialWords);
    static void GetDefaultTextIndexParams(QStringList& stopWords, QString& spaceChars,
                                          QString& includeChars);

    // --- Events (KarteiEngineEvents.cpp) ---

    // They run on the thread that uses the session, so set them while no other one does. Session
    // and database are proxies: what a handler does through them is part of the same transaction.
    template <class... TValues>
    using TEvent =
        std::function<void(TKarteiSession& session, TKarteiDatabase& database, TValues...)>;

    // What a trigger raises reaches the caller as an EKarteiEngineError. A Before trigger refuses
    // so, or changes the record; when an After trigger runs, the record is stored.
    using TTriggerEvent = TEvent<const QString& /*tableName*/, TKarteiRecord&>;
    TTriggerEvent BeforeInsertTrigger, AfterInsertTrigger;
    TTriggerEvent BeforeUpdateTrigger, AfterUpdateTrigger;
    TTriggerEvent BeforeDeleteTrigger, AfterDeleteTrigger;
    TEvent<const QString& /*tableName*/, int /*recordNumber*/> RecordLockTrigger,
        RecordUnlockTrigger;
    TEvent<const QStringList& /*tables*/> StartTransactionTrigger; // none: the whole database
    TEvent<> CommitTrigger, RollbackTrigger;
    TEvent<TSQLStatementType, const QString& /*sql*/, double /*seconds*/, int /*rowsAffected*/>
        SQLTrigger;
    // The handler may mend the record and have it tried again. The action is daFail at first.
    using TErrorEvent =
        TEvent<const QString& /*tableName*/, TKarteiRecord&, const std::exception&, TDataAction&>;
    TErrorEvent OnInsertError, OnUpdateError, OnDeleteError;

    // The name comes in capitals. A value that doesn't fit the function's type is Null.
    TKarteiFunctions Functions;
    std::function<QVariant(const QString& functionName, TKarteiParams& params)> OnCustomFunction;

    // These take the place of the engine's own ways, so a table must always meet the same ones.
    std::function<void(const QString& tableName, const QString& fieldName, QString& text)>
        OnTextIndexFilter;
    std::function<void(const QString& tableName, const QString& fieldName, const QString& word,
                       bool& include)>
        OnTextIndexTokenFilter;
    std::function<QByteArray(const QByteArray& buffer, int level)> OnCompress;
    std::function<QByteArray(const QByteArray& buffer)> OnDecompress;
    // The first one makes the data that the others get; set them before a password is added. Blocks
    // have 8 bytes and are changed in place. The reset ends each chain of them.
    std::function<QByteArray(const QByteArray& key)> OnCryptoInit;
    using TCryptoBlockEvent = std::function<void(void* data, void* block)>;
    TCryptoBlockEvent OnEncryptBlock, OnDecryptBlock;
    std::function<void(void* data)> OnCryptoReset;

    // --- As a server (EngineType among the settings) ---

    // Set them before the engine starts. They run on the server's own threads and several at once,
    // so they must not touch windows, or tables of other threads; only the three of the log come
    // one at a time. For the rest see engine/session/EngineEvents.h.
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
    std::function<bool(const QString& eventName)> OnServerScheduledEvent; // true: completed
    // The session is a proxy of the calling client's. Its RemoteParams go back as the handler
    // leaves them.
    std::function<void(TKarteiSession& session, const QString& procedureName)> OnServerProcedure;

private:
    friend class TKarteiSession;
    void AddSession(TKarteiSession& session);
    void RemoveSession(TKarteiSession& session);
    int FreeSessionNumber() const; // the lowest one, from 0
    void CloseSessions();
    void ForwardRecordEvents();
    void ForwardDatabaseEvents();
    void ForwardExpressionEvents();
    void ForwardFileEvents();
    void ForwardServerEvents();
    kartei::TKarteiEngineManager& ActiveEngine() override;

    std::atomic<bool> stopping_ = false;
    // Of the two lists, the names and numbers in them, and of opening the default session.
    mutable kartei::TKarteiCriticalSection sessionsSection_;
    std::vector<TKarteiSession*> sessions_; // the default session is the first
    std::vector<std::unique_ptr<TKarteiSession>> ownSessions_;
};

// Raise EDatabaseError while there is no engine.
TKarteiEngine& GetDefaultEngine();
TKarteiSession& GetDefaultSession();
