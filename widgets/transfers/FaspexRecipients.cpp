/*
 * Turns typed recipient text into a clean list of names and maps display names to user names. Text
 * is split into names first, so the name lookup compares whole trimmed names, and merging picked
 * entries tests each one through that same lookup.
 */
#include "widgets/transfers/FaspexRecipients.h"

#include "common/foundations/Text.h"

#include <algorithm>
#include <set>

std::vector<std::string> SplitRecipients(const std::string& text)
{
    std::set<std::string> names;
    for (const std::string& piece : SplitStringOnAny(text, ",;"))
        names.insert(TrimWhiteSpace(piece));
    // Stray separators leave an empty piece: "b; a,,b" gives "a" and "b".
    names.erase("");
    return {names.begin(), names.end()};
}

std::string AddRecipients(const std::string& text, const std::vector<FaspexAddressBookEntry>& picked,
                          const std::vector<FaspexAddressBookEntry>& book)
{
    std::string all = text;
    for (const FaspexAddressBookEntry& entry : picked) {
        // A display name like "Lee, Ann" splits in two, and one shared with an earlier entry finds
        // that one, so both fall back to the user name.
        const bool leadsBack = ResolveRecipients(entry.displayName, book) == std::vector{entry.userName};
        all += "," + (leadsBack ? entry.displayName : entry.userName);
    }
    std::string joined;
    for (const std::string& name : SplitRecipients(all))
        joined += (joined.empty() ? "" : ",") + name;
    return joined;
}

std::vector<std::string> ResolveRecipients(const std::string& text,
                                           const std::vector<FaspexAddressBookEntry>& book)
{
    std::vector<std::string> names = SplitRecipients(text);
    for (std::string& name : names)
        if (const auto found = std::ranges::find(book, name, &FaspexAddressBookEntry::displayName);
            found != book.end())
            name = found->userName;
    return names;
}
