/*
 * Writes a bundle of 500 generated XML texts to a new temporary folder, then times how long it
 * takes to open it and to read one asset from the middle. Writing and deleting the bundle happen
 * outside the timed loop.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>

#include "engine/files/archive.h"

using engine::Archive;

// Opens a bundle of 500 assets and reads one. Should take at most 2 ms.
static void openAndRead(benchmark::State& state) {
    // mkdtemp overwrites the six X in this array, so remove_all gets the real path at the end.
    char folder[] = "/tmp/bundles_XXXXXX";
    const std::string file = std::string(mkdtemp(folder)) + "/bundle.kelx";
    std::vector<Archive::Entry> entries;
    for (int i = 0; i < 500; ++i) {
        std::string text;
        for (int k = 0; k < 500; ++k) text += "<text at=\"" + std::to_string(i * k) + "\"/>\n";
        entries.push_back({"asset" + std::to_string(i) + ".xml", std::move(text)});
    }
    Archive::write(file, entries);
    for (auto _ : state) {
        std::string fault;
        const auto bundle = Archive::open(file, fault);
        benchmark::DoNotOptimize(bundle->read("asset250.xml"));
    }
    std::filesystem::remove_all(folder);
}
BENCHMARK(openAndRead)->Unit(benchmark::kMillisecond);
