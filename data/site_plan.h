// A small site plan as a version 7 design: a house with walls, doors and rooms on a plot with trees and a drive.
#pragma once

#include "data/v7_design.h"

V7Design makeSitePlan();
