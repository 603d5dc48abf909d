#include "util/path_caches.h"

#include "platform/system/paths.h"
#include "util/path_text.h"
#include "util/ping.h"
#include "util/util_state.h"

bool isComputerReachable(const ZlString& name) {
  if (name.collateNoCase(utilState().ownComputerName()) == 0) return true;
  const EchoResult result = ZlPing().echo(name);
  return result == EchoResult::Reply || result == EchoResult::NoPermission;
}

bool NetComputerCache::isReachable(const ZlString& uncPath) {
  ZlString computer = uncPath.trimmedLeft(L"\\").beforeFirstOf(L"\\");
  computer.makeLower();
  return lookUp(computer, isComputerReachable);
}

void LongPathCache::getLongPath(ZlString& path) {
  bool wasAsked = false;
  path = lookUp(path, [&](const ZlString& asGiven) {
    wasAsked = true;
    const ZlString onDisk = longPath(asGiven.text());
    return !onDisk.isEmpty() && onDisk.fitsBuffer() ? onDisk : asGiven;
  });
  if (!wasAsked) path = normalizePath(path);
}
