// A window of the online monitor, and the PC that it sends to.
#pragma once

#include "online/network/OnlineMonitorForm.h"
#include "platform/files/IniFile.h"
#include "support/finish/LogWindow.h"
#include "support/finish/Receiver.h"

class MonitorWindowTest : public LogWindowTest {
protected:
    // What is written counts as arrived at once, unless a test wants to lose it.
    MonitorWindowTest() { TRecordSender::HoldTime = std::chrono::milliseconds(0); }
    ~MonitorWindowTest() override { TRecordSender::HoldTime = std::chrono::minutes(2); }

    // The receiver has been tested afterwards; port 0 is none.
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

    // Without the time of day and the sender at their beginning.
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
    // The records that the receiver gets next.
    std::vector<QByteArray> Received(int count) {
        Eventually([&] { return Receiver.Bytes.size() >= count * OnlineStempelSize; });
        std::vector<QByteArray> records;
        for (; !Receiver.Bytes.isEmpty(); Receiver.Bytes.remove(0, OnlineStempelSize)) {
            records.push_back(Receiver.Bytes.left(OnlineStempelSize));
        }
        return records;
    }

    // Of a client: "11 31:0 10:05:00" is chip, code, type and time of day.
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
