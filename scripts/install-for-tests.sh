#!/bin/sh
# Installs Debian packages that only tests use. Run it as root, with their names.
# Debian starts the services of a package at once, and then with every start of the system. These here run
# only within the tests. Services that were there before go on, and nobody starts them anew.
set -eu
export DEBIAN_FRONTEND=noninteractive

# Whoever has a policy of their own for services keeps it.
policy=/usr/sbin/policy-rc.d
[ -e "$policy" ] && policy=

services() { find /etc/systemd -type l -path '*.wants/*' 2>/dev/null || true; }

finish() {
  [ -z "$policy" ] || rm -f "$policy"
  services | while read -r service; do
    echo "$before" | grep -qxF "$service" || rm "$service"
  done
}

before=$(services)
trap finish EXIT
trap 'exit 1' HUP INT TERM
if [ -n "$policy" ]; then
  printf '#!/bin/sh\nexit 101\n' > "$policy"
  chmod 755 "$policy"
fi
apt-get install -y --no-install-recommends "$@"
