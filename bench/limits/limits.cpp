/*
 * Collects the limits of a benchmark program and checks them after all its benchmarks have run.
 * Limits made as static objects add copies of themselves to a shared list before main() starts.
 * Checker prints results as usual and keeps the runs, and checkLimits() then compares them with
 * the list. The check has to wait for the end because a limit may depend on the time of another
 * benchmark. The program exits with 0 if all is well, 1 after a failure and 2 for unknown
 * arguments.
 */
#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>
#include <map>
#include <vector>

#include "bench/limits/limit.h"

// A static inside a function is created on first use, so the list exists even when another source
// file's limits are constructed first.
static std::vector<Limit>& limits() {
    static std::vector<Limit> all;
    return all;
}

Limit::Limit(std::string benchmark, double seconds) : benchmark(std::move(benchmark)), most(seconds) {
    limits().push_back(*this);
}
Limit::Limit(std::string benchmark, double times, std::string other, double more)
    : benchmark(std::move(benchmark)), other(std::move(other)), most(more), times(times) {
    limits().push_back(*this);
}
Limit::Limit(std::string benchmark, std::string counter, double most)
    : benchmark(std::move(benchmark)), counter(std::move(counter)), most(most) {
    limits().push_back(*this);
}

namespace {

// The slash keeps "ScrollAList" from matching "ScrollAList2", while "ScrollAList/10000" still
// matches.
bool hasName(const benchmark::BenchmarkReporter::Run& run, const std::string& name) {
    return run.benchmark_name() == name || run.benchmark_name().starts_with(name + "/");
}

class Checker : public benchmark::ConsoleReporter {
  public:
    void ReportRuns(const std::vector<Run>& runs) override {
        ConsoleReporter::ReportRuns(runs);
        for (const Run& run : runs) {
            // A benchmark that ends with an error fails the program even without a limit.
            // Aggregates such as the mean are not kept, only measured runs.
            m_failed = m_failed || run.error_occurred;
            if (!run.error_occurred && run.run_type == Run::RT_Iteration) m_runs.push_back(run);
        }
    }
    bool checkLimits() {
        for (const Run& run : m_runs)
            for (const Limit& limit : limits())
                if (hasName(run, limit.benchmark)) check(run, limit);
        return !m_failed;
    }

  private:
    // The accumulated times cover all iterations, hence the division. Benchmarks with manual
    // timing report their own time as real time.
    static double seconds(const Run& run) {
        const bool isManual = run.benchmark_name().ends_with("manual_time");
        return (isManual ? run.real_accumulated_time : run.cpu_accumulated_time) / static_cast<double>(run.iterations);
    }
    void check(const Run& run, const Limit& limit) {
        // For a relative limit of 3 times a benchmark that takes 2 us, this gives 6 us plus
        // `more`. An empty `other` matches no run and adds nothing.
        double most = limit.most;
        for (const Run& other : m_runs)
            if (hasName(other, limit.other)) most += limit.times * seconds(other);
        const bool isCounter = !limit.counter.empty();
        const auto counter = run.counters.find(limit.counter);
        // A counter that the run doesn't have counts as 0.
        const double value = !isCounter ? seconds(run) : counter == run.counters.end() ? 0 : counter->second.value;
        if (value <= most) return;
        m_failed = true;
        // Times are printed in microseconds, counters as they are.
        const double unit = isCounter ? 1 : 1e6;
        std::printf("FAILED: %s: %s %.4g%s, the limit is %.4g\n", run.benchmark_name().c_str(), limit.counter.c_str(),
                    value * unit, isCounter ? "" : " us", most * unit);
    }
    std::vector<Run> m_runs;
    bool m_failed = false;
};

}  // namespace

int main(int count, char** arguments) {
    // Measure everything except the drawing itself, which is the graphics card's work. Set GALLIUM_NOOP=false to
    // include it, by software.
    setenv("GALLIUM_NOOP", "true", 0);
    // Removes the library's own flags from the arguments, so whatever remains is unknown.
    benchmark::Initialize(&count, arguments);
    if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 2;
    Checker checker;
    benchmark::RunSpecifiedBenchmarks(&checker);
    return checker.checkLimits() ? 0 : 1;
}
