// What an office's drawing is made of.
#pragma once

#include "tests/support/chance/office_plan.h"

// Every function here that takes a Spot stands in kThings under the name of its switch, and
// Spot::furnish calls it from there. A new one needs a row in that table to be drawn.
void addLine(Spot& spot);
void addCircle(Spot& spot);
void addArc(Spot& spot);
void addEllipse(Spot& spot);
void addPolyline(Spot& spot);
void addVertexPolyline(Spot& spot);
void addSpline(Spot& spot);
void addConstructionLine(Spot& spot);
void addPoint(Spot& spot);
void addMultiline(Spot& spot);

void addSolid(Spot& spot);
void addFill(Spot& spot);
void addPattern(Spot& spot);
void addGradient(Spot& spot);
void addMask(Spot& spot);
void addImage(Spot& spot);
void addLabelOnFill(Spot& spot);

void addText(Spot& spot);
void addParagraph(Spot& spot);

void addLinearDimension(Spot& spot);
void addAngularDimension(Spot& spot);
void addRadialDimension(Spot& spot);
void addOrdinateDimension(Spot& spot);
void addLeader(Spot& spot);
void addTextLeader(Spot& spot);
void addBlockLeader(Spot& spot);
void addTolerance(Spot& spot);
// Fills plan.dimensionStyles, so it has to run before anything that picks a style.
void addDimensionStyles(OfficePlan& plan, Chance chance);

void addBlock(Spot& spot);
// Draws a circle instead when inside a block or while the plan has no blocks yet.
void addBlockAgain(Spot& spot);
void addArray(Spot& spot);
void addReference(Spot& spot);

void addSheet(OfficePlan& plan, Chance chance);
