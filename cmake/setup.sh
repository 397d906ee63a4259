# Functions for ./run and ./test: they install missing packages, and configure and build a preset. If everything is up
# to date, they must take almost no time.

root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# install_packages all|run: the packages that only tests need follow "# Tests" in the list.
install_packages() {
    local wanted missing said
    command -v dpkg-query >/dev/null ||
        { echo "Packages are installed only on Debian and its relatives. On other systems, install what packages.txt lists." >&2; return 1; }
    wanted=$(if [ "$1" = all ]; then cat "$root/packages.txt"; else sed '/^# Tests/,$d' "$root/packages.txt"; fi |
        sed 's/#.*//' | tr -s '[:space:]' ' ')
    # shellcheck disable=SC2086
    missing=$(dpkg-query -W -f='${db:Status-Status} ${Package}\n' $wanted 2>/dev/null | sed -n 's/^installed //p' |
        sort -u | comm -13 - <(tr ' ' '\n' <<<"$wanted" | sed '/^$/d' | sort -u) | tr '\n' ' ')
    [ -z "$missing" ] && return 0
    local as_root=()
    if [ "$(id -u)" != 0 ]; then
        # Users who may not use sudo get the message after entering one password, not two.
        { command -v sudo && sudo -v; } >/dev/null || {
            printf 'Some packages are missing. Install them as root, then try again:\n\n    apt-get install %s\n\n' "$missing" >&2
            return 1
        }
        as_root=(sudo)
    fi
    echo "Installing $(wc -w <<<"$missing") packages, which takes a minute or two: $missing"
    # If one package source cannot be reached, the packages can still come from another one.
    "${as_root[@]}" apt-get update -qq >/dev/null 2>&1
    # shellcheck disable=SC2086
    said=$("${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing \
        2>&1 >/dev/null) || {
        printf '%s\n' "$said" | tail -n 3 >&2
        printf 'These packages could not be installed. Check the network connection.\n\n    %s\n\n' "$missing" >&2
        return 1
    }
    rm -f "$root"/build/*/build.ninja # CMake must look for the new packages
}

# alone PRESET COMMAND…: runs the command when no other ./run or ./test is building in the same folder. Processes that
# the command leaves running do not keep the lock. If the user interrupts a build, the lock is released as soon as the
# compilers have stopped.
alone() (
    mkdir -p "$root/build"
    exec 9>"$root/build/$1.lock"
    flock -n 9
    [ $? = 1 ] && echo "Another ./run or ./test is building here. Waiting until it has finished." && flock 9
    shift
    "$@" 9>&-
)

# configure all|run PRESET
configure() { alone "$2" configure_now "$@"; }
configure_now() {
    install_packages "$1" || return 1
    # A build folder contains the path of its sources. If it was moved or copied together with them, it must be made
    # again.
    local made_for
    made_for=$(sed -n 's/^CMAKE_HOME_DIRECTORY:[A-Z]*=//p' "$root/build/$2/CMakeCache.txt" 2>/dev/null)
    [ -z "$made_for" ] || [ "$made_for" -ef "$root" ] || rm -rf "${root:?}/build/$2"
    [ -f "$root/build/$2/build.ninja" ] || (cd "$root" && cmake --preset "$2" >/dev/null)
}

# build all|run PRESET [TARGET…]
build() { alone "$2" build_now "$@"; }
build_now() {
    configure_now "$1" "$2" || return 1
    local preset=$2
    shift 2
    local targets=()
    [ $# -gt 0 ] && targets=(--target "$@")
    (set -o pipefail; cd "$root" && cmake --build --preset "$preset" "${targets[@]}" | tell_progress)
}

# Shows the user that the build goes on: with a counter on a terminal, otherwise with a sentence. Errors and warnings
# are printed unchanged.
tell_progress() {
    local line done_steps all_steps has_told=
    while IFS= read -r line; do
        if [[ $line =~ ^\[([0-9]+)/([0-9]+)\] ]]; then
            done_steps=${BASH_REMATCH[1]} all_steps=${BASH_REMATCH[2]}
            [ "$all_steps" -gt 30 ] || continue
            [ -n "$has_told" ] || echo "Building. This can take several minutes."
            has_told=yes
            [ -t 1 ] && printf '\r%s of %s ' "$done_steps" "$all_steps"
        elif [[ $line != "ninja: no work to do."* && $line != "-- "* ]]; then
            printf '%s\n' "$line"
        fi
    done
    [ -n "$has_told" ] && [ -t 1 ] && echo
    return 0
}
