// Opens a window of the online monitor that sends to a simulated PC.
#pragma once

#include "online/network/OnlineMonitorForm.h"
#include "platform/files/IniFile.h"
#include "support/finish/LogWindow.h"
#include "support/finish/Receiver.h"

class MonitorWindowTest : public LogWindowTest {
protected:
    // In these tests, the sender reports a record as arrived as soon as it is written. Tests that
    // lose records set a longer HoldTime.
    MonitorWindowTest() { TRecordSender::HoldTime = std::chrono::milliseconds(0); }
    ~MonitorWindowTest() override { TRecordSender::HoldTime = std::chrono::minutes(2); }

    // Opens the window and waits until it has tested the receiver. Port 0 means no receiver.
    template <class Form>
    Form* OpenSendingTo(const char* reportId, int receiverPort) {
        IniFile ini(GetReportIniDateiName(reportId));
        ini.WriteString("Server", "Name", receiverPort ? TTestReceiver::Host : "");
        ini.WriteInteger("Server", "Port", receiverPort ? receiverPort : 10000);
        ini.Save();
        Form* const form = Open<Form>();
        const QLabel* const status = form->gb_Transfer->fld_ServerStatusExt;
        EXPECT_TRUE(!receiverPort || Eventually([&] { return !status->text().isEmpty(); }));
        Settle();
        return form;
    }
    static void Close(TZNForm* form) {
        AnswerNextBox("Ja");
        EXPECT_TRUE(form->Close());
        Settle();
    }

    // Returns the next lines without time of day and sender.
    QStringList NextLines(const TBaseReportForm* form, int count) {
        QStringList lines;
        Eventually([&] { return (lines += NewLines(form)).size() >= count; });
        static const QRegularExpression when(R"(^(\*\*\* |\+\+\+ )?([A-Z]+ )?\d+:\d\d(\s*[AP]M)? )",
                                             QRegularExpression::UseUnicodePropertiesOption);
        return lines.replaceInStrings(when, "\\1");
    }
    static bool Counts(const TOnlineMonitorForm* form, const QString& counts) {
        return Eventually([&] {
            return form->fld_Punches->Caption() + '/' + form->fld_Nottransferred->Caption() ==
                   counts;
        });
    }
    // Returns the next records that the receiver gets.
    std::vector<QByteArray> Received(int count) {
        Eventually([&] { return Receiver.Bytes.size() >= count * OnlineStempelSize; });
        std::vector<QByteArray> records;
        for (; !Receiver.Bytes.isEmpty(); Receiver.Bytes.remove(0, OnlineStempelSize)) {
            records.push_back(Receiver.Bytes.left(OnlineStempelSize));
        }
        return records;
    }

    // Returns a client's records as chip, code, type and time of day: "11 31:0 10:05:00".
    QStringList SentPunches(int count) {
        QStringList punches;
        for (QByteArray bytes : Received(count)) {
            DecryptOnlineStempel(bytes);
            const auto punch = TOnlineStempelRec::FromBytes(bytes);
            punches += QString("%1 %2:%3 ").arg(punch.ChipNr).arg(punch.CodeNr).arg(punch.opTyp) +
                       TWKZeit().Init(punch.CodeZeit).RptText();
        }
        return punches;
    }

    TTestReceiver Receiver;
};
