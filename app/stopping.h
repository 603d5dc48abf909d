// Ctrl-C, a closed terminal and a polite kill end a run in order: conversions stop and no file can be written any more,
// so that each part of the program takes back what it has begun. Another one, seconds later, ends it at once.
// A closed pipe or a limit for the size of files ends nothing: it fails a write, and that is told where it matters.
#pragma once

void stopInOrder();  // from now on
bool isStopping();
bool isReaderGone();  // of what is printed, as behind "| head"
// Of a run that was stopped, those beside the target: the next one would keep them, out of date or not.
void deleteNewFiles();
void endBySignal();  // if there was one: the caller's shell sees which
