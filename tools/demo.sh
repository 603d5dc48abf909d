#!/usr/bin/env bash
# demo.sh FOLDER: takes the sample site plan through both versions with the programs in that folder, and shows what
# arrived.
set -euo pipefail
cd "$1"

show() {
  awk '
    function tell() { if (layer != "") { count[class]++; layers[layer]++ } }
    /^[A-Za-z]/ { tell(); class = $1; layer = "" }
    /^  layer / { layer = $0; sub(/^[^"]*/, "", layer) }
    END {
      tell()
      for (class in count) printf "%5d %s\n", count[class], class | "sort -k2"
      close("sort -k2")
      print "  by layer:"
      for (layer in layers) printf "%5d %s\n", layers[layer], layer | "sort -k2"
    }' "$1"
}

./dgnio import site-plan.dgn site-plan.dwg
echo "The version 7 design site-plan.dgn became the drawing site-plan.dwg:"
show site-plan.dwg

./dgnio export site-plan.dwg site-plan-v8.dgn --v8
./dgnio import site-plan-v8.dgn site-plan-v8.dwg
echo "That became the version 8 design site-plan-v8.dgn, and this the drawing site-plan-v8.dwg:"
show site-plan-v8.dwg

echo "All four are in $1; the drawings are text files. README.md tells how to convert plans of your own."
