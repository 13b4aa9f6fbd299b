/*
 * Builds the texts that name the version, platform and build of the kit, all from constants fixed
 * at compile time.
 */
#include "wyl/wylcommon/values/version.h"

#include "wyl/iwylengine.h"

namespace rtcimp {
namespace {

constexpr char kVersion[] = "v" WYL_VERSION;
constexpr char kBuildNumber[] = "53";

#if defined(_WIN32)
constexpr char kPlatform[] = "win";
#elif defined(__ANDROID__)
// Android compilers define `__linux__` as well, so this test has to come before that one.
constexpr char kPlatform[] = "android";
#elif defined(__linux__)
constexpr char kPlatform[] = "linux";
#elif defined(__ENVIRONMENT_IPHONE_OS_VERSION_MIN_REQUIRED__)
constexpr char kPlatform[] = "ios";
#else
constexpr char kPlatform[] = "osx";
#endif

}  // namespace

std::string GetSdkVersion() { return kVersion; }

std::string GetSdkPlatform() { return kPlatform; }

// The moment at which this one file was compiled; a build that reuses its object file keeps the
// old time.
std::string GetBuildTime() { return __DATE__ " " __TIME__; }

std::string GetSdkVersionString() { return GetSdkPlatform() + "_" + kVersion + "." + kBuildNumber; }

}  // namespace rtcimp

namespace qelv::wyl {

std::string IWYLEngine::getVersion() {
  return rtcimp::GetSdkVersion() + "." + rtcimp::kBuildNumber + " os:" + rtcimp::GetSdkPlatform() +
         " build:" + rtcimp::GetBuildTime();
}

}  // namespace qelv::wyl
