// A private key as everybody shares it: from a file, or from the user's store.
#pragma once

#include <memory>
#include <string>
#include <string_view>

struct evp_pkey_st;

namespace QV::OS {

/// The secret itself may stay where it is, on a card for instance: whoever signs uses the key, not its bytes.
using PrivateKey = std::shared_ptr<evp_pkey_st>;

/// Null when the bytes are no key.
PrivateKey LoadPrivateKeyDER(std::string_view der);
/// Empty when the secret can't be had.
std::string GetPrivateKeyDER(const PrivateKey& key);

} // namespace QV::OS
