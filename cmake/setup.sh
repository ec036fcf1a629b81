# What ./run, ./test and bench/run share; they source it. Works in the checkout, builds in $BUILD (default: build).
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."
build=$(realpath -m "${BUILD:-build${SANITIZE:+-sanitize}}")
# Qt and the font libraries keep much until the process ends, so leaks are not reported.
export ASAN_OPTIONS=detect_leaks=0 UBSAN_OPTIONS=print_stacktrace=1

packages=(g++ cmake ninja-build ccache mold libgtest-dev libgmock-dev
    qt6-base-dev qt6-svg-dev qt6-pdf-dev libqt6sql6-sqlite
    libsqlite3-dev libpq-dev libcurl4-openssl-dev libssl-dev zlib1g-dev mdbtools xdg-utils fonts-open-sans fonts-noto-core)

AsRoot() {
    if ((EUID == 0)); then bash -c "$1"
    elif sudo -n true 2>/dev/null || [[ " $(id -nG) " == *" sudo "* ]]; then sudo bash -c "$1"
    else su - -c "$1"
    fi
}

# Installs the packages that are missing.
Need() {
    local installed package missing=()
    installed=$(dpkg-query -W -f '${Package} ${db:Status-Status}\n' "$@" 2>/dev/null || true)
    for package; do grep -qx "$package installed" <<<"$installed" || missing+=("$package"); done
    ((${#missing[@]})) || return 0
    echo "Installing ${missing[*]}"
    local install='apt-get install -y -q --no-install-recommends -o DPkg::Lock::Timeout=600'
    local steps="set -e; export DEBIAN_FRONTEND=noninteractive; apt-get update -q"
    # The tests start a server of their own; none should stay behind on the machine.
    [[ " ${missing[*]} " == *" postgresql "* ]] && steps+="; if ! [ -e /etc/postgresql-common/createcluster.conf ]; then
        $install postgresql-common; echo 'create_main_cluster = false' >> /etc/postgresql-common/createcluster.conf; fi"
    AsRoot "$steps; $install ${missing[*]}"
}

Configure() {
    [ -f "$build/build.ninja" ] || cmake -G Ninja -S . -B "$build" ${SANITIZE:+-DSANITIZE=ON}
}

Build() {
    cmake --build "$build" --target "$@"
}

# A folder that goes when the script ends, however that ends; so do the commands started in it.
Scratch() {
    scratch=$(mktemp -d /tmp/trivenska.XXXXXX)
    trap Finish EXIT
}

# Start NAME USER COMMAND...: in the background, its output in $scratch/NAME. Ends with this script, even if that is killed.
started=()
Start() {
    local name=$1 as=()
    ((EUID == 0)) && as=(--reuid "$2" --regid "$2" --init-groups)
    setpriv "${as[@]}" --pdeathsig INT env --default-signal "${@:3}" >"$scratch/$name" 2>&1 &
    started+=($!)
}

Finish() {
    kill -INT "${started[@]}" 2>/dev/null || true
    wait
    rm -rf "$scratch"
}

# The program opens the sample book from now on: a database made once a day, apart from the user's own.
OpenSampleBook() {
    Build SampleBook
    local maker=$build/tests/fixtures/SampleBook folder=$build/sample edition
    export XDG_CONFIG_HOME=$folder/config XDG_DATA_HOME=$folder/data
    edition="$(date +%F) $(stat -c %Y "$maker")"
    [ "$(cat "$folder/edition" 2>/dev/null)" != "$edition" ] || return 0
    rm -rf "$folder"
    mkdir -p "$folder/config/Korvell"
    # No news of the version on top of the book.
    sed -nE 's/^CMAKE_PROJECT_VERSION:STATIC=([0-9]+\.[0-9]+).*/[General]\nLastVersionUsed=\1/p' "$build/CMakeCache.txt" \
        >"$folder/config/Korvell/Trivenska.conf"
    "$maker" "$folder/data/Korvell/Trivenska/Trivenska.db"
    echo "$edition" >"$folder/edition"
}

# StartDisplay WIDTHxHEIGHT: a screen that nobody sees.
StartDisplay() {
    local number
    Start display "$(id -un)" Xvfb -displayfd 1 -screen 0 "$1x24" -nolisten tcp
    until number=$(grep -xm 1 '[0-9]*' "$scratch/display"); do
        kill -0 $! 2>/dev/null || { cat "$scratch/display"; exit 1; }
        sleep 0.05
    done
    export DISPLAY=:$number LC_ALL=C.UTF-8 XDG_RUNTIME_DIR=$scratch
}

# KeepScreen FILE: a picture of the screen once it shows something and has come to rest. For the program last started.
KeepScreen() {
    local i before shown=
    for ((i = 0; i < 120; ++i)); do
        sleep 0.5
        kill -0 $! 2>/dev/null || { cat "$scratch/program"; echo "The program ended without showing a window."; exit 1; }
        import -window root "$scratch/window.png"
        before=$shown shown=$(identify -format '%k %#' "$scratch/window.png")
        [[ $shown != 1\ * && $shown == "$before" ]] || continue
        mv "$scratch/window.png" "$1"
        return
    done
    cat "$scratch/program"
    echo "The program showed no window within a minute."
    exit 1
}

# A private PostgreSQL, reached by a socket in $scratch only. It refuses to run as root.
StartServer() {
    local bin
    bin=$(printf '%s\n' /usr/lib/postgresql/*/bin | sort -V | tail -n 1)
    ((EUID == 0)) && chown postgres "$scratch"
    export PGHOST=$scratch PGPORT=5432 PGUSER=postgres PGDATABASE=postgres
    unset PGPASSWORD
    # Its data need not outlive it, so it never waits for the disk.
    Start server postgres sh -c 'cd "$2" && "$1/initdb" -D data -U postgres -A trust -E UTF8 --locale C.UTF-8 --no-sync &&
        exec "$1/postgres" -D data -k "$2" -c listen_addresses= -c max_connections=200 -c fsync=off -c full_page_writes=off' sh "$bin" "$scratch"
    until "$bin/pg_isready" -q; do
        kill -0 $! 2>/dev/null || { cat "$scratch/server"; exit 1; }
        sleep 0.05
    done
}
