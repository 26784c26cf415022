# prepare PRESET [TARGET...]: installs missing Debian packages, then builds. Sourced by run, test, package and .ci/run.
packages=(clang lld cmake ninja-build ccache qt6-base-dev qt6-base-private-dev qt6-svg-dev zlib1g-dev libsqlite3-dev
    libssl-dev libqrencode-dev libgl1-mesa-dev fonts-noto-core fonts-noto-cjk qt6-translations-l10n)

prepare() {
    local preset=$1 missing=() package
    shift
    for package in "${packages[@]}" "${more_packages[@]}"; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    if [ ${#missing[@]} -gt 0 ]; then
        echo "Installing ${missing[*]}"
        local root=()
        [ "$(id -u)" = 0 ] || root=(sudo)
        "${root[@]}" apt-get update -qq
        "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
    fi
    [ -f "build/$preset/build.ninja" ] || { echo "Preparing build/$preset"; cmake --preset "$preset" >/dev/null; }
    # Without these settings, ccache runs the preprocessor for every file, and can't cache files with precompiled headers.
    export CCACHE_DEPEND=1 CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_ctime
    echo "Building"
    ninja -C "build/$preset" --quiet "$@"
}
