#!/usr/bin/env bash
# Installs the Debian packages that the build needs, and others that are named, where they are missing; says which ones
# when it can't.
set -euo pipefail

needed=(build-essential cmake ninja-build ccache libgtest-dev libpugixml-dev "$@")
missing=()
for package in "${needed[@]}"; do
  dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'install ok installed' || missing+=("$package")
done
[ ${#missing[@]} -eq 0 ] && exit 0

echo "Installing ${missing[*]}"
as_root=()
if [ "$(id -u)" -ne 0 ]; then
  command -v sudo >/dev/null || { echo "These packages are missing, and only root can install them: ${missing[*]}" >&2; exit 1; }
  as_root=(sudo)
fi
log=$(mktemp)
trap 'rm -f "$log"' EXIT
if ! { "${as_root[@]}" apt-get update -q && "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qy "${missing[@]}"; } >"$log" 2>&1; then
  tail -n 15 "$log" >&2
  echo "These packages could not be installed: ${missing[*]}" >&2
  exit 1
fi
