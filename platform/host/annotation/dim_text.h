// Measured values as dimensions write them.
#pragma once

#include "platform/host/annotation/db_dim_settings.h"

struct DimNumberFormat {
  int units = 2;      // as dimlunit
  int places = 2;     // decimals, or the power of 2 under a fraction
  int zeros = 0;      // as dimzin
  int fractions = 0;  // as dimfrac
  wchar_t separator = L'.';
};
KyString formatLength(double value, const DimNumberFormat& format);
KyString formatAngle(double radians, int units, int places, int zeros, wchar_t separator);  // as dimaunit, dimazin

// The value with its tolerances or limits.
KyString formatPrimary(double value, bool isAngular, const KyDbDimSettings& settings);
KyString formatAlternate(double value, const KyDbDimSettings& settings);
