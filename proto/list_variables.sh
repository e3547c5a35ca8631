#!/bin/sh
# Lists the variables that the message classes share with the programs using them, as the linker
# wants them: default instances, identifiers of extensions and the like. Virtual tables, type
# information (_ZT...) and class data have no need to be the program's own.
#
#   list_variables.sh NM OBJECT...
set -eu
nm=$1
shift
# Not in a pipe, which would hide that nm failed: a variable missing here exists twice.
symbols=$("$nm" --defined-only --extern-only --format=posix "$@")
echo '{'
echo "$symbols" | awk '$2 ~ /^[BDRVGu]$/ && $1 !~ /^_ZT|_class_data_E$/ { print $1 ";" }' | sort -u
echo '};'
