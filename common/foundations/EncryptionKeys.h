#pragma once

#include <string>

/// The texts from which media of an encrypted session are deciphered.
struct EncryptionKeys {
    std::string initialisationVector;
    std::string cipherKey;

    bool operator==(const EncryptionKeys&) const = default;
};
