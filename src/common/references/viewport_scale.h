// The scale at which a viewport of a layout shows model space.
#pragma once

class KyDbViewport;

double getViewportScale(const KyDbViewport* viewport);  // paper units per model unit; 1 for null
