# Database servers for the tests: start_services BUILD_FOLDER, stop_services
#
# Each build folder has a PostgreSQL and a MariaDB of its own. They are reached through sockets only, so that several
# work trees can be tested at the same time. Their data stays for the next run. C++ tests get ODBC connection texts from
# ORVEX_TEST_POSTGRES and ORVEX_TEST_MARIADB; files of cases use PostgreSQL as the data source orvex_test.

start_services() {
    start_postgres "$1" && start_mariadb "$postgres_folder/mariadb"
}

stop_services() {
    [ -n "${postgres_folder:-}" ] || return 0
    as_postgres "$postgres_tools/pg_ctl" -D "$postgres_folder/data" -m fast -s stop >/dev/null 2>&1
    [ -n "${mariadb_process:-}" ] && kill "$mariadb_process" 2>/dev/null && wait "$mariadb_process" 2>/dev/null
    return 0
}

start_postgres() {
    local tools name
    tools=$(ls -d /usr/lib/postgresql/*/bin 2>/dev/null | tail -1)
    [ -n "$tools" ] || { echo "PostgreSQL is not installed" >&2; return 1; }
    # The build folder is no place for sockets: their paths must be short, and the user postgres must reach them.
    name=$(cksum <<<"$1" | cut -d' ' -f1)
    postgres_folder=${TMPDIR:-/tmp}/orvex-test-$(id -u)-$name
    postgres_tools=$tools

    mkdir -p -m 700 "$postgres_folder"
    [ "$(id -u)" = 0 ] && chown postgres "$postgres_folder"
    if [ ! -f "$postgres_folder/data/ready" ]; then
        rm -rf "$postgres_folder/data"
        as_postgres "$tools/initdb" --no-sync --auth=trust --username=postgres --encoding=UTF8 --locale=C.UTF-8 \
            "$postgres_folder/data" >"$postgres_folder/initdb.log" 2>&1 || { cat "$postgres_folder/initdb.log" >&2; return 1; }
        # All users can log in without a password, except this one.
        sed -i '1i local all careful scram-sha-256' "$postgres_folder/data/pg_hba.conf"
        touch "$postgres_folder/data/ready"
    fi
    as_postgres "$tools/pg_ctl" -D "$postgres_folder/data" status >/dev/null ||
        as_postgres "$tools/pg_ctl" -D "$postgres_folder/data" -l "$postgres_folder/server.log" -w -s start \
            -o "-F -c listen_addresses= -c unix_socket_directories=$postgres_folder -c full_page_writes=off" ||
        { tail "$postgres_folder/server.log" >&2; return 1; }
    export ORVEX_TEST_POSTGRES="DRIVER={PostgreSQL Unicode};SERVERNAME=$postgres_folder;DATABASE=postgres;UID=postgres"
    export ODBCINI=$postgres_folder/odbc.ini
    printf '[orvex_test]\nDriver=PostgreSQL Unicode\nServername=%s\nDatabase=postgres\nUsername=postgres\n' \
        "$postgres_folder" >"$ODBCINI"
}

start_mariadb() {
    local folder=$1 options
    # Servers empty their folder for temporary files when they start, so each one needs its own.
    options=(--no-defaults "--user=$(id -un)" "--datadir=$folder/data" "--tmpdir=$folder" --innodb-log-file-size=8M
        --innodb-flush-method=nosync)
    if [ ! -f "$folder/ready" ]; then
        rm -rf "$folder" && mkdir "$folder"
        mariadb-install-db "${options[@]}" --skip-name-resolve --skip-test-db --auth-root-authentication-method=normal \
            >"$folder/install.log" 2>&1 || { cat "$folder/install.log" >&2; return 1; }
        echo "create database if not exists orvex character set utf8mb4;" >"$folder/first.sql"
        touch "$folder/ready"
    fi
    if ! kill -0 "$(cat "$folder/process" 2>/dev/null)" 2>/dev/null; then
        rm -f "$folder/socket"
        /usr/sbin/mariadbd "${options[@]}" --skip-networking "--socket=$folder/socket" "--pid-file=$folder/process" \
            "--init-file=$folder/first.sql" --character-set-server=utf8mb4 \
            >"$folder/server.log" 2>&1 </dev/null &
        mariadb_process=$!
        until [ -S "$folder/socket" ]; do
            kill -0 "$mariadb_process" 2>/dev/null || { tail "$folder/server.log" >&2; return 1; }
            sleep 0.05
        done
    fi
    export ORVEX_TEST_MARIADB="DRIVER={MariaDB Unicode};SOCKET=$folder/socket;DATABASE=orvex;UID=root"
}

# PostgreSQL refuses to run as root.
as_postgres() {
    if [ "$(id -u)" = 0 ]; then (cd / && runuser -u postgres -- "$@"); else "$@"; fi
}
