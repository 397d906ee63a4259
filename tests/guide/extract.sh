# For scripts that read the guide, which source this file. Writes each definition to a file in the current folder, which
# has the name that the guide mentions last before the definition.
extract_definitions() {
    awk '/^```/ { isOpen = !isOpen; next }
         isOpen { print > name }
         !isOpen && match($0, /`[a-z_]+\.orvex`/) { name = substr($0, RSTART + 1, RLENGTH - 2) }' "$root"/docs/guide/*.md
}
