// What the object protocol and the database share.
#pragma once

#include "platform/host/database/db_object.h"

void countLooseObject(int change);
std::uint64_t hostChanges();  // grows whenever an object is added, erased or closed after a change
std::uint64_t registerDatabase(KyDbDatabase* database);  // -> its number
void unregisterDatabase(std::uint64_t number);
void kydbForgetXrefs(const KyDbDatabase& root);  // the drawings that its blocks have shown
