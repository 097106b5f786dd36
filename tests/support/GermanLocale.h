#pragma once

#include "tests/support/TestHome.h"

#include <clocale>

/// The process in a locale that writes "0,5", as long as it lives. It is made for the test, since few systems
/// have it; `IsThere` is false where none can be made.
class GermanLocale
{
public:
    explicit GermanLocale(const TestHome& home)
    {
        const std::string make = "localedef -i de_DE -f UTF-8 " + home / "de_DE.UTF-8" + " 2>/dev/null";
        if (std::system(make.c_str()) != 0)
            return;
        setenv("LOCPATH", (home / "").c_str(), 1);
        isThere = std::setlocale(LC_ALL, "de_DE.UTF-8") && std::localeconv()->decimal_point[0] == ',';
    }
    ~GermanLocale()
    {
        std::setlocale(LC_ALL, "C");
        unsetenv("LOCPATH");
    }
    bool IsThere() const { return isThere; }

private:
    bool isThere = false;
};
