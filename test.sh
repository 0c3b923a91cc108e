#!/bin/bash
# test.sh [NAME]: installs what is missing, builds the tests and runs them, or those whose name matches NAME.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

tools/install-packages tests
tools/build test
exec ctest --preset test --parallel "$(nproc)" --tests-regex "${1:-.}"
