// Texts for the libraries that want UTF-8.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Where each UTF-16 unit and the end of the text lie in the answer is added to `places` when it is given.
std::string utf8Of(std::u16string_view text, std::vector<int>* places = nullptr);
