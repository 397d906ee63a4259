// The user types quickly, makes mistakes, and corrects them until the field shows what was intended. If the field looks
// as if there had been no mistake, it must hold the same value.
//
// For a long run: ORVEX_STEPS=100 ORVEX_SEED=7 test_edit --gtest_filter=Slips*
#include "platform/windows/controls.h"
#include "tests/edit/form.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>

namespace {

std::string seen() { return toUtf8(windowText(focusWindow())); }
int caret() { return editCaret(focusWindow()); }
void type(const std::string& text) { orvexType(fromUtf8(text).c_str()); }
bool isSign(char c) { return std::isalnum(static_cast<unsigned char>(c)) != 0; }

// The characters of a text that the user types, and their positions. Separators are left out, because the mask adds
// them. But those of an amount are kept, because they change its meaning.
struct Signs {
    explicit Signs(const std::string& text, bool isAmount) {
        for (std::size_t i = 0; i < text.size(); ++i)
            if (isAmount || isSign(text[i])) signs += text[i], places.push_back(static_cast<int>(i));
        places.push_back(places.empty() ? 0 : places.back() + 1);
    }
    std::string signs;
    std::vector<int> places;
};

class Person {
public:
    Person(std::mt19937& random, bool isAmount) : random_(random), isAmount_(isAmount) {}

    std::string slip(std::string text) {
        for (int slips = 1 + below(2); slips > 0; --slips) {
            const int at = below(static_cast<int>(text.size()));
            const char digit = static_cast<char>('0' + below(10));
            if (!isSign(text[at])) continue;
            if (const int kind = below(4); kind == 0 && text.size() > 1)
                text.erase(at, 1);
            else if (kind == 1)
                text.insert(at, 1, text[at]);
            else if (kind == 2 && at + 1 < static_cast<int>(text.size()))
                std::swap(text[at], text[at + 1]);
            else
                text.insert(at, 1, digit);
        }
        return text;
    }

    // Replaces everything from the first wrong character to the last one, in one of four ways.
    void correct(const std::string& wantedSeen) {
        const Signs now(seen(), isAmount_), wanted(wantedSeen, isAmount_);
        const auto [is, shall] = std::ranges::mismatch(now.signs, wanted.signs);
        const auto same = is - now.signs.begin();
        std::ptrdiff_t behind = 0;
        while (behind < std::min(now.signs.end() - is, wanted.signs.end() - shall) &&
               now.signs.end()[-1 - behind] == wanted.signs.end()[-1 - behind])
            ++behind;
        const std::ptrdiff_t wrong = std::ssize(now.signs) - same - behind;
        const int way = below(4);
        goTo(way == 1 && wrong > 0 ? now.places[same + wrong - 1] + 1 : now.places[same]);
        if (way == 0)
            for (std::ptrdiff_t i = 0; i < wrong; ++i) press({"Delete"});
        if (way == 1)
            while (std::ssize(Signs(seen().substr(0, caret()), isAmount_).signs) > same) press({"Backspace"});
        if (way == 2) {
            for (std::ptrdiff_t i = 0; i < wrong; ++i) press({"Shift+Right"});
            if (wrong > 0) press({"Delete"});
        }
        if (way == 3) press({"Shift+End", "Delete"}), behind = 0;
        type(wanted.signs.substr(same, wanted.signs.size() - same - behind));
    }

private:
    int below(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
    static void goTo(int place) {
        press({"Home"});
        for (int before = -1; caret() < place && caret() != before;) {
            before = caret();
            press({"Right"});
        }
    }

    std::mt19937& random_;
    const bool isAmount_;
};

}  // namespace

TEST(Slips, inTypingDoNotAffectTheValueOnceCorrected) {
    const struct {
        OpenForm::Field field;
        const char *before, *typed;
    } cases[] = {
        {{"date", "editmask.mask=\"mm/dd/yyyy\""}, "null", "05181996"},
        {{"date", "editmask.mask=\"dd.mm.yy\""}, "2020-10-20", "31.12.24"},
        {{"date", "edit.format=\"dd/mm/yyyy\""}, "null", "31/12/2024"},
        {{"time", "editmask.mask=\"hh:mm\""}, "10:20:00", "0930"},
        {{"decimal(2)", "editmask.mask=\"#,##0.00\""}, "0.25", "1234567.50"},
        {{"decimal(2)", "edit.format=\"#,##0.00\""}, "null", "1234.56"},
        {{"decimal(4)", "editmask.mask=\"0.0%\""}, "null", "19.5"},
        {{"char(14)", "editmask.mask=\"(###) ###-####\""}, "\"21\"", "2125551234"},
        {{"char(22)", "editmask.mask=\"AA## #### #### #### #### ##\""}, "\"\"", "DE89370400440532013000"},
        {{"char(13)", "editmask.mask=\"#############\""}, "\"\"", "40638133"},
        {{"char(20)"}, "\"\"", "4006381333931"},
    };
    withoutDisplay([&] {
        std::mt19937 random(givenNumber("ORVEX_SEED", 1));
        const unsigned rounds = givenNumber("ORVEX_STEPS", 25);
        int slips = 0, typedAnew = 0;
        for (const auto& [field, before, typed] : cases) {
            const auto begin = [&](const OpenForm&, const std::string& text) { press({"Ctrl+A"}), type(text); };
            const OpenForm clean(field, before);
            begin(clean, typed);
            const std::string wantedSeen = clean.seen(), wanted = clean.entered();
            ASSERT_NE(wanted, refused) << typed;
            for (unsigned round = 0; round < rounds; ++round) {
                const OpenForm form(field, std::string(before) + ", null");
                Person person(random, field.type.starts_with("decimal"));
                const std::string slipped = person.slip(typed);
                begin(form, slipped);
                // Every second time, the user notices the mistake only after leaving the field. This is left out if the
                // year has two digits: the field has already stored the mistaken year, and the corrected digits would
                // get the century of that year.
                if (round % 2 && !field.look.ends_with(".yy\"")) press({"Tab", "Shift+Tab"}), countBoxes();
                for (int i = 0; i < 3 && seen() != wantedSeen; ++i) person.correct(wantedSeen);
                ++slips;
                if (seen() != wantedSeen) ++typedAnew, begin(form, typed);
                EXPECT_EQ(form.seen(), wantedSeen) << slipped;
                EXPECT_EQ(form.entered(), wanted) << slipped << " in " << field.type << " " << field.look;
            }
        }
        // Corrections fail only if a mistake has moved the separators, such as "/" in a date. Then the user types the
        // whole text again, which must be rare.
        EXPECT_LT(typedAnew, slips / 10);
    });
}
