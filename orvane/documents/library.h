#pragma once

#include "orvane/core/allocator.h"
#include "orvane/core/export.h"
#include "orvane/core/string.h"

namespace orvane_api {

/// The library's version and the time of its build.
class ORVANE_EXPORT BuildInfo {
 public:
  BuildInfo() = default;
  BuildInfo(int major, int minor, int revision, int build, int year, int month, int day, int hour, int minute,
            int second);
  /// Reads a date like "05/Mar/2021 06:07:08" or "5/3/21". Missing parts are 0, a missing year is 2000.
  BuildInfo(int major, int minor, int revision, int build, char const* date);

  int GetMajorRevision() const { return major_; }
  int GetMinorRevision() const { return minor_; }
  int GetRevision() const { return revision_; }
  int GetBuildNumber() const { return build_; }
  int GetYear() const { return year_; }
  int GetMonth() const { return month_; }
  int GetDay() const { return day_; }
  int GetHour() const { return hour_; }
  int GetMinute() const { return minute_; }
  int GetSecond() const { return second_; }

  /// The version as documents name it: "1.0.0.001".
  void GetVersionText(String& text) const;

 private:
  int major_ = 0, minor_ = 0, revision_ = 0, build_ = 0;
  int year_ = 0, month_ = 0, day_ = 0, hour_ = 0, minute_ = 0, second_ = 0;
};

/// The results of `Initialise` and `Terminate`.
enum LibraryStatus : int {
  kLibraryReady = 0,
  kHandlersRefused = 80,  ///< only one of the two handlers was given, or there are handlers already
  kLocksFailed = 81,
  kParserFailed = 82,
  kRegistrationFailed = 83,
  kLibraryOrSchemaFailed = 84,  ///< a dynamic library, schema or adapter failed; everything else is ready
};

/// Starts the library. Call it before any other function, and while no other call runs. `libraries` names XML
/// Schema files and dynamic libraries to load, and `options` are texts like "multithreading=true". If a
/// dynamic library fails, open it with `dlopen` to learn why from `dlerror`. The handlers, if given, allocate
/// and free all memory from then on. Throws `Exception` for wrong options of idle objects, as
/// `ConfigurationRef` does, and whatever an adapter throws.
ORVANE_EXPORT int Initialise(int libraryCount, char** libraries, int optionCount, char** options,
                             AllocatorBase* allocator, DeAllocatorBase* deallocator);
ORVANE_EXPORT int Initialise(int libraryCount, char** libraries, AllocatorBase* allocator,
                             DeAllocatorBase* deallocator);
/// Stops the library. The memory handlers stay registered: start the library again without any.
ORVANE_EXPORT int Terminate();

/// Whether the library was started with "multithreading=true": then threads may load and save at the same
/// time.
ORVANE_EXPORT int Multithreading();

ORVANE_EXPORT BuildInfo GetBuildInfo();

}  // namespace orvane_api

/// Both do nothing, and exist only for programs that call them to choose how texts are held in memory: equal
/// texts are always shared, and held as UTF-8.
extern "C" ORVANE_EXPORT void StringDataInit(int pooling, int eightBit);
extern "C" ORVANE_EXPORT void StringDataFini();
