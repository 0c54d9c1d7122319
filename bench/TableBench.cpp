// Typical work of windows and the ranking with a table of 10,000 teams in a shared folder.
#include "FileCalls.h"
#include "tables/dataset/RecordReader.h"
#include "tables/engine/KarteiTable.h"

#include <benchmark/benchmark.h>

#include <QTemporaryDir>

namespace {

const int RecordCount = 10000;

class Teams {
public:
    Teams() : Table(folder_.path(), "Teiln") {
        kartei::TKarteiEngineSettings settings; // the program's cache sizes
        settings.MaxDataBufferCount = 32768;
        settings.MaxDataBufferSize = settings.MaxIndexBufferSize = 16 << 20;
        engine_.SetSettings(settings);
        Table.FieldDefs().Add("IdNr", ftInteger, 0, true);
        Table.FieldDefs().Add("Name", ftString, 50);
        Table.FieldDefs().Add("KatNr", ftInteger);
        Table.FieldDefs().Add("Bezahlt", ftBoolean);
        Table.FieldDefs().Add("Zeit", ftInteger);
        Table.FieldDefs().Add("Bemerkung", ftMemo);
        Table.IndexDefs().Add("", "IdNr", ixPrimary | ixUnique);
        Table.IndexDefs().Add("Name", "Name", ixCaseInsensitive);
        Table.IndexDefs().Add("KatNr", "KatNr");
        Table.CreateTable({.LocaleID = 1031});
        Table.SetExclusive(true);
        Table.Open();
        for (int i = 1; i <= RecordCount; ++i) {
            Table.Append();
            const QVariantList values = {i, "OLG Läufer " + QString::number(i * 7919 % 10007),
                                         i % 50, i % 3 == 0, 360000 + i};
            for (int j = 0; j < values.size(); ++j) Table.Fields(j).SetValue(values[j]);
            Table.Post();
        }
        Table.Close();
        Table.SetExclusive(false);
    }

private:
    TKarteiEngine engine_;
    QTemporaryDir folder_;

public:
    TKarteiTable Table;
};

TKarteiTable& Table() {
    static Teams teams;
    return teams.Table;
}

void OpenTable(benchmark::State& state) {
    TKarteiTable& table = Table();
    for (auto _ : state) {
        table.Open();
        table.Close();
    }
}

void ReadFiveFields(benchmark::State& state) {
    TKarteiTable& table = Table();
    table.SetIndexName(state.range(0) ? "Name" : "");
    table.Open();
    for (auto _ : state) {
        for (table.First(); !table.Eof(); table.Next()) {
            for (int i = 0; i < 5; ++i) benchmark::DoNotOptimize(table.Fields(i).Value());
        }
    }
    table.Close();
    table.SetIndexName({});
}

void ReadWithReader(benchmark::State& state) {
    TKarteiTable& table = Table();
    table.Open();
    for (auto _ : state) {
        TRecordReader reader(table, {"IdNr", "Name", "KatNr", "Bezahlt", "Zeit"});
        while (reader.Next()) {
            for (int i = 0; i < 5; ++i) benchmark::DoNotOptimize(reader.Value(i));
        }
    }
    table.Close();
}

void FilterByText(benchmark::State& state) {
    TKarteiTable& table = Table();
    table.Open();
    for (auto _ : state) {
        table.SetFilter("KatNr=7");
        table.SetFiltered(true);
        table.SetFiltered(false);
    }
    table.Close();
    table.SetFilter({});
}

void FilterByEvent(benchmark::State& state) {
    TKarteiTable& table = Table();
    table.Open();
    const TField& zeit = table.FieldByName("Zeit");
    table.SetOnFilterRecord([&](TDataSet&, bool& accept) { accept = zeit.AsInteger() > 365000; });
    for (auto _ : state) {
        table.SetFiltered(true);
        table.SetFiltered(false);
    }
    table.Close();
    table.SetOnFilterRecord({});
}

void Locate(benchmark::State& state) {
    TKarteiTable& table = Table();
    table.Open();
    for (int i = 0; auto _ : state) table.Locate("IdNr", ++i % RecordCount + 1);
    table.Close();
}

void EditAndPost(benchmark::State& state) {
    TKarteiTable& table = Table();
    table.Open();
    TField& zeit = table.FieldByName("Zeit");
    for (int i = 0; auto _ : state) {
        if (table.Eof()) table.First();
        table.Edit();
        zeit.SetValue(++i);
        table.Post();
        table.Next();
    }
    table.Close();
}

// --- File calls, with the program's flushing ---

class TOtherPC {
public:
    TOtherPC() : table_(Table().DatabaseName(), "Teiln") {
        table_.SetSessionName(GetDefaultEngine().OpenSession("Other").SessionName());
        table_.Open();
    }

    void Post() {
        const std::int64_t before = FileCallCount();
        table_.Refresh();
        table_.Edit();
        table_.FieldByName("Zeit").SetValue(++posts_);
        table_.Post();
        Calls += FileCallCount() - before;
    }

    std::int64_t Calls = 0;

private:
    TKarteiTable table_;
    int posts_ = 0;
};

// If the argument is above 0, another PC posts before each piece of work, so that the cache is
// stale.
template <class TWork>
void CountCalls(benchmark::State& state, const QString& index, TWork work) {
    TKarteiTable& table = Table();
    TOtherPC other;
    table.SetIndexName(index);
    table.Open();
    GetDefaultSession().SetForceBufferFlush(true);
    const std::int64_t before = FileCallCount();
    for (int step = 0; auto _ : state) {
        if (state.range(0) > 0) other.Post();
        table.Refresh();
        work(table, other, ++step);
    }
    state.counters["FileCalls"] =
        benchmark::Counter(static_cast<double>(FileCallCount() - before - other.Calls),
                           benchmark::Counter::kAvgIterations);
    GetDefaultSession().SetForceBufferFlush(false);
    table.Close();
    table.SetIndexName({});
}

// Reads all records while the other PC posts changes. The benchmark's argument says how many
// records are read between two changes.
void CallsOfWalk(benchmark::State& state) {
    CountCalls(state, "Name", [&](TKarteiTable& table, TOtherPC& other, int) {
        TRecordReader reader(table, {"Name"});
        for (int read = 1; reader.Next(); ++read) {
            if (read % state.range(0) == 0) other.Post();
        }
    });
}

void CallsOfSearch(benchmark::State& state) {
    CountCalls(state, {}, [](TKarteiTable& table, TOtherPC&, int step) {
        table.Locate("IdNr", step * 7727 % RecordCount + 1);
    });
}

void CallsOfPost(benchmark::State& state) {
    CountCalls(state, {}, [](TKarteiTable& table, TOtherPC&, int step) {
        table.Edit();
        table.FieldByName("Zeit").SetValue(-step);
        table.Post();
    });
}

void CallsOfInsert(benchmark::State& state) {
    CountCalls(state, {}, [](TKarteiTable& table, TOtherPC&, int) {
        const int nr = table.RecordCount() + 1;
        table.Append();
        table.FieldByName("IdNr").SetValue(nr);
        table.FieldByName("Name").SetValue("OLG Läufer " + QString::number(nr * 7919 % 10007));
        table.Post();
    });
}

BENCHMARK(OpenTable)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadFiveFields)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadWithReader)->Unit(benchmark::kMillisecond);
BENCHMARK(FilterByText)->Unit(benchmark::kMillisecond);
BENCHMARK(FilterByEvent)->Unit(benchmark::kMillisecond);
BENCHMARK(Locate)->Unit(benchmark::kMicrosecond);
BENCHMARK(EditAndPost)->Unit(benchmark::kMicrosecond);
BENCHMARK(CallsOfWalk)
    ->Arg(RecordCount)
    ->Arg(100)
    ->Arg(10)
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(CallsOfSearch)->Arg(0)->Arg(1)->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK(CallsOfPost)->Arg(0)->Arg(1)->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK(CallsOfInsert)->Arg(0)->Arg(1)->Iterations(100)->Unit(benchmark::kMillisecond);

} // namespace
