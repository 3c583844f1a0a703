#pragma once

namespace Quorvel::Utils::Test {

/// While a DeterministicScope lives, new identifiers are numbered from 0, the current date stands still and the
/// platform is "win32", so that the same calls write the same bytes. It works through the environment of the process.
/// The end of any scope ends the mode.
class DeterministicScope {
public:
    DeterministicScope();
    DeterministicScope(DeterministicScope const&) = delete;
    DeterministicScope& operator=(DeterministicScope const&) = delete;
    ~DeterministicScope();
};

} // namespace Quorvel::Utils::Test
