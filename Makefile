# make run PDF=file.pdf IMAGE=page.png   convert a document with the example program
# make test                              build and run every test
# make check                             the quick tests only
# make install PREFIX=/usr/local         library, header and pkg-config file
# make format                            lay out what was changed since main
# WERROR=ON treats warnings as errors, until a call says OFF.
PRESET ?= release
PDF ?= examples/sample.pdf
IMAGE ?= out/sample.png
PREFIX ?= /usr/local
BUILD = $(if $(filter release,$(PRESET)),build,build-$(PRESET))

.PHONY: all setup setup-tests configure run check test install format check-format clean

all: configure
	cmake --build $(BUILD)

setup: $(BUILD)/.setup
$(BUILD)/.setup: packages.txt
	tools/setup
	@mkdir -p $(BUILD) && touch $@

setup-tests: $(BUILD)/.setup-tests
$(BUILD)/.setup-tests: tests/packages.txt $(BUILD)/.setup
	tools/setup tests/packages.txt
	@touch $@

configure: $(BUILD)/build.ninja
$(BUILD)/build.ninja: $(BUILD)/.setup
	cmake --preset $(PRESET) $(if $(WERROR),-DVORLUX_WERROR=$(WERROR))

ifdef WERROR
$(BUILD)/build.ninja: $(BUILD)/.werror-$(WERROR)
$(BUILD)/.werror-$(WERROR): $(BUILD)/.setup
	@rm -f $(BUILD)/.werror-* && touch $@
endif

run: configure
	cmake --build $(BUILD) --target convert
	@mkdir -p "$$(dirname "$(IMAGE)")"
	$(BUILD)/convert "$(PDF)" "$(IMAGE)"

check: setup-tests all
	ctest --test-dir $(BUILD) --output-on-failure -L quick -j 4

test: setup-tests all
	ctest --test-dir $(BUILD) --output-on-failure -j 4

install: configure
	cmake --build $(BUILD) --target vorlux
	cmake --install $(BUILD) --prefix "$(PREFIX)"
	@if [ "$$(id -u)" = 0 ] && [ -z "$(DESTDIR)" ]; then ldconfig; fi

format: setup-tests
	@git clang-format --force --quiet --extensions h,c,cpp $$(git merge-base HEAD main) || true

check-format: setup-tests
	git ls-files '*.h' '*.c' '*.cpp' | xargs -P 4 -n 100 clang-format --dry-run --Werror

clean:
	rm -rf build build-*
