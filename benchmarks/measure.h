#pragma once

#include <malloc.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <fstream>
#include <functional>
#include <limits>
#include <numeric>
#include <stdexcept>
#include <thread>
#include <vector>

inline double Seconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

/// The user time of the process. It leaves out the time of the system, which takes longer for each byte when
/// it provides much memory.
inline double OwnSeconds() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_utime.tv_sec + usage.ru_utime.tv_usec / 1e6;
}

/// Runs `work` in `count` threads at once, adds up their speeds, and returns the seconds that a piece of work
/// takes at this total speed. So one slow processor counts only for its own share.
template <class Work>
double SecondsInThreads(std::size_t count, Work const& work) {
  std::vector<double> speeds(count);
  std::vector<std::thread> threads;
  for (std::size_t i = 0; i < count; ++i) {
    threads.emplace_back([&, i] {
      double const start = Seconds();
      work(i);
      speeds[i] = 1 / (Seconds() - start);
    });
  }
  for (std::thread& thread : threads) thread.join();
  return 1 / std::accumulate(speeds.begin(), speeds.end(), 0.0);
}

/// The average time of a call.
template <class Call>
double Nanoseconds(int count, Call const& call) {
  double const start = Seconds();
  for (int i = 0; i < count; ++i) call(i);
  return (Seconds() - start) / count * 1e9;
}

/// The resident memory of the process, in bytes.
inline double Memory() {
  malloc_trim(0);
  std::size_t all = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> all >> resident;
  return static_cast<double>(resident) * sysconf(_SC_PAGESIZE);
}

/// The most resident memory that the process has had, in bytes.
inline double PeakMemory() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss * 1024.0;
}

template <std::size_t N>
using Costs = std::array<double, N>;

/// The lowest costs of all rounds so far.
template <std::size_t N>
struct Best : Costs<N> {
  Best() { this->fill(std::numeric_limits<double>::max()); }

  /// Measures once more, in a process of its own.
  void Measure(std::function<Costs<N>()> const& measurement) {
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("cannot make a pipe");
    pid_t const child = fork();
    if (child == 0) {
      Costs<N> const costs = measurement();
      _exit(write(ends[1], &costs, sizeof costs) == sizeof costs ? 0 : 1);
    }
    close(ends[1]);
    Costs<N> costs;
    bool const isComplete = read(ends[0], &costs, sizeof costs) == sizeof costs;
    close(ends[0]);
    waitpid(child, nullptr, 0);
    if (!isComplete) throw std::runtime_error("a measurement failed");
    for (std::size_t i = 0; i < N; ++i) (*this)[i] = std::min((*this)[i], costs[i]);
  }
};
