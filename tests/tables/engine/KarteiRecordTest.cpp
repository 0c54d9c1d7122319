/*
 * Checks two ways of reaching field data other than through the table itself: the record object
 * that engine triggers receive, and streams over memo and blob fields. The trigger test hangs one
 * handler on three events and reads the order of calls from a shared log string. The stream test
 * steps through the open modes, with the table in and out of edit state.
 */
#include "tables/engine/KarteiRecord.h"

#include "EngineTables.h"
#include "tables/engine/KarteiBlobStream.h"

class KarteiRecord : public EngineTables {};

TEST_F(KarteiRecord, HandlersChangeWhatIsStored) {
    TKarteiTable& table =
        Create("Teiln", {{"Nr", ftInteger}, {"Name", ftString, 20}, {"Text", ftMemo}});
    table.Open();
    std::string log;
    TField* kept = nullptr;
    const auto handler = [&](auto&, auto&, auto&, TKarteiRecord& r) {
        log += r.OldValue("Name").toString().toStdString() + ">" +
               r.GetFieldValue("Name").toString().toStdString() + "; ";
        // The pointer is used after the trigger has ended. The field can then still be asked for
        // its value but gives null.
        kept = &r.FieldByName("Name");
        // The update's after-trigger leaves here, as the record can no longer be changed. Only the
        // two before-triggers append a mark: "eins" becomes "eins!" on insert and "eins!!" on
        // update.
        if (!r.IsEditing()) return;
        r.SetFieldValue("Text", r.GetFieldValue("Text").toString() + "!");
        EXPECT_TRUE(r.Modified());
        EXPECT_THROW(r.SetFieldValue("Jahr", 1), EDatabaseError);
        EXPECT_EQ(r.GetFieldNames(), QStringList({"Nr", "Name", "Text"}));
    };
    Engine.BeforeInsertTrigger = Engine.BeforeUpdateTrigger = Engine.AfterUpdateTrigger = handler;
    Add(table, {{1, "Meier", "eins"}});
    EXPECT_EQ(table.FieldByName("Text").AsString(), "eins!");
    table.Edit();
    table.FieldByName("Name").SetValue("Huber");
    table.Post();
    EXPECT_EQ(table.FieldByName("Text").AsString(), "eins!!");
    // An insert has no old value, hence nothing before the first ">". The update appears twice,
    // from its before- and after-trigger.
    EXPECT_EQ(log, ">Meier; Meier>Huber; Meier>Huber; ");
    EXPECT_TRUE(kept->IsNull());
}

TEST_F(KarteiRecord, BlobsCanBeStreams) {
    TKarteiTable& table = Create("Log", {{"Text", ftMemo}, {"Bild", ftBlob}});
    table.Open();
    Add(table, {{"Zürich", QByteArray(700, 'x')}});
    TField& text = table.FieldByName("Text");
    // The table is not being edited yet, so a writable stream is refused while a read-only one
    // works. The stream delivers the stored single-byte text, with ü as FC.
    EXPECT_THROW(TKarteiBlobStream(text, QIODevice::ReadWrite), EDatabaseError);
    EXPECT_EQ(TKarteiBlobStream(text, QIODevice::ReadOnly).readAll(), "Z\xFCrich");

    table.Edit();
    {
        TKarteiBlobStream stream(text, QIODevice::ReadWrite);
        // Appends first, then goes back and overwrites one byte; the rest of the text must stay.
        // The braces end the stream before the field is read.
        stream.seek(stream.size());
        stream.write(" Nord");
        stream.seek(0);
        stream.write("z");
    }
    EXPECT_EQ(text.AsString(), "zürich Nord");
    {
        TKarteiBlobStream stream(table.FieldByName("Bild"), QIODevice::ReadWrite);
        // Shrinking from 700 to 2 bytes drops the rest for good: growing to 3 adds a zero byte,
        // not the former x.
        stream.SetSize(2);
        stream.SetSize(3);
    }
    table.Post();
    EXPECT_EQ(table.FieldByName("Bild").Value(), QByteArray("xx\0", 3));

    table.Edit();
    // Opening for reading and writing changes nothing by itself. WriteOnly discards the old
    // content on opening, so closing it without a write leaves the field null.
    TKarteiBlobStream(text, QIODevice::ReadWrite).close();
    EXPECT_FALSE(table.Modified());
    TKarteiBlobStream(text, QIODevice::WriteOnly).close();
    EXPECT_TRUE(text.IsNull());
}
