// The commands of dgnio. Each is a few calls of the module's exported functions.
#pragma once

#include "arguments.h"

void importDesign(const Arguments& arguments);
void exportDrawing(const Arguments& arguments);
void printInfo(const Arguments& arguments);
void scanDesign(const Arguments& arguments);
