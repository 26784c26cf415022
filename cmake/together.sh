#!/usr/bin/env bash
# together.sh COMPILER ... -o OBJECT -c SOURCE: compiles a SOURCE that includes all files of a folder. If that fails, as
# when two files define the same name, compiles the files one by one.
[[ ${!#} == */Unity/* ]] || exec "$@"
# With relative paths, ccache also finds the files in another checkout.
joined=${!#}
root=$(cd "$(dirname "$0")/.." && pwd)
sed "s|\"$root/|\"$(realpath --relative-to="$(dirname "$joined")" "$root")/|" "$joined" >"$joined.near.cxx"
set -- "${@:1:$#-1}" "$joined.near.cxx"
exec 3>&1
if failure=$("$@" 2>&1 >&3); then
    echo -n "$failure" >&2
    exit
fi

arguments=("${@:1:$#-1}")
for i in "${!arguments[@]}"; do
    case ${arguments[i]} in
        -o) object=${arguments[i + 1]} output=$((i + 1)) ;;
        -MF) depends=${arguments[i + 1]} list=$((i + 1)) ;;
    esac
done
parts=()
while read -r source; do
    part=$object.${#parts[@]}.o
    arguments[output]=$part arguments[list]=$part.d
    "${arguments[@]}" "$source" || exit
    parts+=("$part")
done < <(sed -n 's/^#include "\(.*\)"$/\1/p' "$joined")
ld -r -o "$object" "${parts[@]}"
cat "${parts[@]/%/.d}" >"$depends"
rm "${parts[@]}" "${parts[@]/%/.d}"
echo "Compiled one by one, since names meet:" "$(grep -m 3 error: <<<"$failure")"
