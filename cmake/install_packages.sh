#!/usr/bin/env bash
# Installs what is missing of the Debian packages that the build needs and of its arguments, as root or through sudo.
set -euo pipefail
missing=()
for package in g++ cmake ninja-build ccache mold qt6-base-dev qt6-svg-dev qt6-serialport-dev libgtest-dev libgmock-dev \
  fonts-dejavu-core fonts-liberation2 "$@"; do
  dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'install ok installed' || missing+=("$package")
done
[ ${#missing[@]} -eq 0 ] && exit 0
echo "Installing: ${missing[*]}"
as_root=()
[ "$(id -u)" -eq 0 ] || as_root=(sudo)
"${as_root[@]}" apt-get update -qq
"${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
