# Shared by ./run and ./test: installs the packages that are missing, then configures and builds a preset.
# A second call must cost next to nothing.

root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# install_packages all|run: what only tests need stands behind "# Tests" in the list.
install_packages() {
    local wanted missing
    wanted=$(if [ "$1" = all ]; then cat "$root/packages.txt"; else sed '/^# Tests/,$d' "$root/packages.txt"; fi |
        sed 's/#.*//' | tr -s '[:space:]' ' ')
    # shellcheck disable=SC2086
    missing=$(dpkg-query -W -f='${db:Status-Status} ${Package}\n' $wanted 2>/dev/null | sed -n 's/^installed //p' |
        sort -u | comm -13 - <(tr ' ' '\n' <<<"$wanted" | sed '/^$/d' | sort -u) | tr '\n' ' ')
    [ -z "$missing" ] && return 0
    local as_root=()
    if [ "$(id -u)" != 0 ]; then
        command -v sudo >/dev/null || {
            printf 'Some packages are missing. Install them as root, then try again:\n\n    apt-get install %s\n\n' "$missing" >&2
            return 1
        }
        as_root=(sudo)
    fi
    echo "Installing $(wc -w <<<"$missing") packages, which takes a minute or two: $missing"
    # A source that cannot be reached does no harm as long as the packages come from another one.
    "${as_root[@]}" apt-get update -qq || echo "Some package sources cannot be reached; trying all the same." >&2
    # shellcheck disable=SC2086
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing \
        >/dev/null || { echo "These packages cannot be installed: $missing" >&2; return 1; }
    rm -f "$root"/build/*/build.ninja # what was not there before is looked for again
}

# build all|run PRESET [TARGET…]
build() {
    local packages=$1 preset=$2
    shift 2
    install_packages "$packages" || return 1
    [ -f "$root/build/$preset/build.ninja" ] ||
        (cd "$root" && cmake --preset "$preset" >/dev/null) || return 1
    local targets=()
    [ $# -gt 0 ] && targets=(--target "$@")
    if [ ! -f "$root/build/$preset/.ninja_log" ]; then
        echo "Building for the first time, which takes a few minutes."
        if [ -t 1 ]; then
            (cd "$root" && cmake --build --preset "$preset" "${targets[@]}")
            return
        fi
    fi
    (set -o pipefail; cd "$root" && cmake --build --preset "$preset" "${targets[@]}" -- --quiet |
        sed '/^ninja: no work to do/d; /^-- /d')
}
