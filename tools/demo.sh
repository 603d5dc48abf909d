#!/usr/bin/env bash
# demo.sh FOLDER: imports the sample site plan with the programs in that folder and shows what arrived.
set -euo pipefail
bin=$1
drawing=$bin/site-plan.dwg

"$bin/dgnio" import "$bin/site-plan.dgn" "$drawing"
echo "$bin/site-plan.dgn was imported. The drawing holds:"
awk '
  function tell() { if (layer != "") { count[class]++; layers[layer]++ } }
  /^[A-Za-z]/ { tell(); class = $1; layer = "" }
  /^  layer / { layer = $0; sub(/^[^"]*/, "", layer) }
  END {
    tell()
    for (class in count) printf "%5d %s\n", count[class], class | "sort -k2"
    close("sort -k2")
    print "by layer:"
    for (layer in layers) printf "%5d %s\n", layers[layer], layer | "sort -k2"
  }' "$drawing"
echo "The drawing is a text file: $drawing"
