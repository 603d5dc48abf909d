// Extended data on the host entities that an import makes.
#pragma once

#include "platform/host/database/db_object.h"

class MsV7Database;

// Extended data can only stand under an application that the drawing knows. UnusableName: the drawing refuses it.
[[nodiscard]] Status registerApplication(const KyString& name, MsV7Database& file);
