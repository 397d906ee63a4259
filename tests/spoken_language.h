// While a SpeaksGerman exists, the C library writes numbers and dates in German, as in a program that speaks the
// language of its users.
#pragma once

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>
#include <string>

class SpeaksGerman {
public:
    SpeaksGerman() {
        const std::string folder = testing::TempDir() + "orvex_languages";
        // Create the locale, because the machine may not have it.
        static const int made = std::system(
            ("mkdir -p " + folder + " && localedef --no-archive -i de_DE -f UTF-8 " + folder + "/de_DE.UTF-8").c_str());
        EXPECT_EQ(made, 0);
        setenv("LOCPATH", folder.c_str(), 1);
        EXPECT_NE(std::setlocale(LC_ALL, "de_DE.UTF-8"), nullptr);
        EXPECT_STREQ(std::localeconv()->decimal_point, ",");
    }
    ~SpeaksGerman() {
        std::setlocale(LC_ALL, "C");
        unsetenv("LOCPATH");
    }
    SpeaksGerman(const SpeaksGerman&) = delete;
    SpeaksGerman& operator=(const SpeaksGerman&) = delete;
};
