# Sourced by what reads the guide: each definition goes to the file that was named last before it, in the current folder.
extract_definitions() {
    awk '/^```/ { isOpen = !isOpen; next }
         isOpen { print > name }
         !isOpen && match($0, /`[a-z_]+\.orvex`/) { name = substr($0, RSTART + 1, RLENGTH - 2) }' "$root"/docs/guide/*.md
}
