# Shared by ./run and ./test: installs the packages that are missing, then configures and builds a preset.
# A second call must cost next to nothing, so packages are asked for only when the list has changed.

root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

install_packages() {
    local wanted missing
    wanted=$(sed 's/#.*//' "$root/packages.txt" | tr -s '[:space:]' ' ')
    # shellcheck disable=SC2086
    missing=$(dpkg-query -W -f='${db:Status-Status} ${Package}\n' $wanted 2>/dev/null | sed -n 's/^installed //p' |
        sort -u | comm -13 - <(tr ' ' '\n' <<<"$wanted" | sed '/^$/d' | sort -u))
    [ -z "$missing" ] && return 0
    echo "Installing:" $missing
    local as_root=()
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || { echo "Install these packages as root first: $missing" >&2; return 1; }
        as_root=(sudo)
    fi
    "${as_root[@]}" apt-get update -qq &&
        # shellcheck disable=SC2086
        "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing \
            >/dev/null
}

# build PRESET [TARGET…]
build() {
    local preset=$1
    shift
    install_packages || return 1
    [ -f "$root/build/$preset/build.ninja" ] ||
        (cd "$root" && cmake --preset "$preset" >/dev/null) || return 1
    local targets=()
    [ $# -gt 0 ] && targets=(--target "$@")
    (set -o pipefail; cd "$root" && cmake --build --preset "$preset" "${targets[@]}" -- --quiet |
        sed '/^ninja: no work to do/d')
}
