#pragma once

#include <Quorvel/Metadata/RP224/ULTranslator.h>

namespace Quorvel::Metadata::RP224 {

class TranslatorSingleton {
public:
    /// Returns the one translator of the process. It is empty until the host loads the register.
    static ULTranslator& instance();
};

} // namespace Quorvel::Metadata::RP224
