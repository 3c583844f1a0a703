# Everything a newcomer needs: `make test`, `make example`, `make bench`, `make fuzz`.
# Each target first installs what the machine lacks and then builds only what changed.

JOBS ?= $(shell scripts/jobs)
FUZZ_SECONDS ?= 300

.PHONY: test sanitize example bench fuzz format check-format setup clean

test: setup
	cmake --preset release
	cmake --build --preset release -j $(JOBS)
	ctest --preset release -j $(JOBS)

sanitize: setup
	cmake --preset sanitizers
	cmake --build --preset sanitizers -j $(JOBS)
	ctest --preset sanitizers -j $(JOBS)

example:
	@scripts/setup --without-tools
	cmake --preset release
	cmake --build --preset release -j $(JOBS) --target wrap inspect unwrap
	@scripts/example build/release/examples

bench: setup
	cmake --preset release
	cmake --build --preset release -j $(JOBS) --target benchmarks examples/all
	build/release/benchmarks/benchmarks $(BENCH_ARGS)

fuzz: setup
	cmake --preset sanitizers
	cmake --build --preset sanitizers -j $(JOBS) --target fuzzer
	JOBS=$(JOBS) scripts/fuzz $(FUZZ_SECONDS) $(FUZZ_TARGETS)

format: setup
	git ls-files '*.h' '*.cpp' | xargs clang-format -i

check-format: setup
	git ls-files '*.h' '*.cpp' | xargs clang-format --dry-run --Werror

setup:
	@scripts/setup

clean:
	rm -rf build
