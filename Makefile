# make demo   takes a sample site plan through both versions and shows what arrived
# make test   builds with the sanitizers and runs all tests
# make each   compiles every source by itself, as whoever edits one does
# make bench  measures speed and memory of the release build
# CMAKE_OPTIONS go to cmake, such as -DCMAKE_CXX_COMPILER=clang++-19.
.PHONY: all demo test each bench bench_road packages release clean

all: release

packages:
	@tools/install-packages.sh

release: packages
	@cmake -G Ninja -B build/release -DCMAKE_BUILD_TYPE=Release -DBUILD_TESTING=OFF $(CMAKE_OPTIONS) >/dev/null
	@cmake --build build/release

demo: release
	@tools/demo.sh build/release/bin

test: packages
	@cmake -G Ninja -B build/test -DCMAKE_BUILD_TYPE=Debug -DDGN_SANITIZE=ON $(CMAKE_OPTIONS) >/dev/null
	@cmake --build build/test
	@ctest --test-dir build/test --output-on-failure -j$$(nproc)

each: packages
	@cmake -G Ninja -B build/each -DCMAKE_BUILD_TYPE=Debug -DDGN_UNITS=OFF $(CMAKE_OPTIONS) >/dev/null
	@cmake --build build/each

bench_road: release
	@cmake --build build/release --target bench_road

bench: bench_road
	@build/release/bin/bench_road

clean:
	rm -rf build
