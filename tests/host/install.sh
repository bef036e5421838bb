#!/usr/bin/env bash
# install.sh BUILD: whether other programs find the library where it is installed, and still do when all of it has moved.
set -euo pipefail
build=$(realpath "$1")
source=$(realpath "$(dirname "$0")/../..")
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"
cp -r "$source/samples" .

try_sample() {
  rm -f page.png noted.pdf
  "$1" samples/welcome.pdf > text
  grep -q '^Welcome' text
  test -s page.png
  qpdf --qdf --object-streams=disable noted.pdf plain.pdf
  grep -qa 'Seen by my first program' plain.pdf
  "$1" missing.pdf 2> errors && return 1
  grep -qx 'first: no such file or folder' errors
}

cmake --install "$build" --prefix "$folder/prefix" >/dev/null
cmake -S samples/host -B out -DCMAKE_PREFIX_PATH="$folder/prefix" >/dev/null
cmake --build out
try_sample out/first

mv prefix moved
export LD_LIBRARY_PATH=$folder/moved/lib PKG_CONFIG_PATH=$folder/moved/lib/pkgconfig
try_sample out/first
read -ra flags < <(pkg-config --cflags --libs velantro)
c++ -std=c++20 samples/host/first.cpp -o first "${flags[@]}"
try_sample ./first

# The program brings the way to the library along. Other colours and letters mean that packs are missing, and printing needs
# a module.
unset LD_LIBRARY_PATH
moved/bin/velantro render samples/welcome.pdf --page 1 -o moved.png
"$build/velantro" render samples/welcome.pdf --page 1 -o built.png
cmp moved.png built.png
moved/bin/velantro print samples/welcome.pdf -o printed.pdf

# No header lacks another one, or needs those of other libraries.
(cd moved/include && find velantro -name '*.h' -printf '#include <%p>\n') > all.cpp
c++ -std=c++20 -Wall -Wextra -Werror -fsyntax-only "${flags[@]}" all.cpp
