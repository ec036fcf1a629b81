#!/bin/sh
# sum-header.sh COMPILER... -o HEADER ...: compiles a precompiled header and writes a checksum beside it.
# ccache compares the checksum in place of the header, whose 150 MB it would otherwise read for every file.
for word; do
    [ "$before" = -o ] && header=$word
    before=$word
done
rm -f "$header.sum"
"$@" || exit
case $header in
*.gch | *.pch) sha1sum <"$header" >"$header.sum" ;;
esac
