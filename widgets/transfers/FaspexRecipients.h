// The recipients of a Faspex package, between the text that the user sees and the names that the server
// takes.
#pragma once

#include "common/transfer/FaspexAddressBookEntry.h"

#include <string>
#include <vector>

/// Cut at "," and ";", trimmed, sorted, each once.
std::vector<std::string> SplitRecipients(const std::string& text);

/// The text with the picked entries of `book` merged in. An entry stands there by its display name, unless
/// that would not lead back to it: then by its user name.
std::string AddRecipients(const std::string& text, const std::vector<FaspexAddressBookEntry>& picked,
                          const std::vector<FaspexAddressBookEntry>& book);

/// Display names of the book become user names; all else stays as typed.
std::vector<std::string> ResolveRecipients(const std::string& text,
                                           const std::vector<FaspexAddressBookEntry>& book);
