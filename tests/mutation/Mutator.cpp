/*
 * Random damage is applied to texts and bytecode in several small steps, each working on the
 * result of the one before. Sample texts are first split into tokens, which form the vocabulary
 * for later replacements. Texts are mostly damaged token by token and sometimes byte by byte;
 * bytecode gets byte damage or overwritten numbers. The steps choose a position in the text, so
 * the loops end early once it is empty.
 */
#include "tests/mutation/Mutator.h"

#include <cctype>
#include <set>

namespace pyxo::tests {

/// Splits a text into words, strings, punctuation and blanks. Joined, the tokens give the text again.
static std::vector<std::string> splitTokens(const std::string &text) {
  auto isWordSign = [](char sign) {
    // The cast matters: isalnum() is undefined for negative char values.
    return std::isalnum(static_cast<unsigned char>(sign)) || sign == '_' || sign == '.';
  };
  std::vector<std::string> tokens;
  for (size_t start = 0; start < text.size();) {
    // At least one character is taken per pass, so the loop always ends.
    size_t end = start + 1;
    if (text[start] == '"') {
      // A string without a closing quote runs to the end of the text: find() returns npos, and the
      // minimum limits it to the last character.
      end = std::min(text.find('"', end), text.size() - 1) + 1;
    } else if (isWordSign(text[start]) || std::string("%^@!#").find(text[start]) != std::string::npos) {
      // A leading sign stays with its word: "%a:2" gives "%a", ":" and "2". A minus does not, so
      // "-1" gives two tokens.
      while (end < text.size() && isWordSign(text[end]))
        ++end;
    } else if (text[start] == ' ') {
      while (end < text.size() && text[end] == ' ')
        ++end;
    }
    tokens.push_back(text.substr(start, end - start));
    start = end;
  }
  return tokens;
}

Mutator::Mutator(const std::vector<std::string> &texts) {
  // The set removes duplicates and sorts, so the vocabulary does not depend on the order of the
  // texts. damageTokens() draws from it, so the texts must contain at least one token.
  std::set<std::string> tokens;
  for (const std::string &text : texts)
    for (std::string &token : splitTokens(text))
      tokens.insert(std::move(token));
  vocabulary.assign(tokens.begin(), tokens.end());
}

std::string Mutator::damage(std::string text, Dice &dice) const {
  for (size_t count = 1 + dice.roll(3); count != 0 && !text.empty(); --count)
    dice.roll(4) == 0 ? damageBytes(text, dice) : damageTokens(text, dice);
  return text;
}

std::string Mutator::damageBytecode(std::string bytes, Dice &dice) const {
  for (size_t count = 1 + dice.roll(4); count != 0 && !bytes.empty(); --count) {
    if (dice.roll(4) != 0) {
      damageBytes(bytes, dice);
      continue;
    }
    // Numbers as bytecode encodes them, with small and very large values.
    static const std::vector<std::string> numbers = {
        std::string("\0", 1), "\1", "\3", "\xFF", std::string("\0\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF", 9),
        "\xF8\xFF\xFF\xFF"};
    const std::string &number = dice.choose(numbers);
    // Overwrites bytes, but replace() stops at the end, so the data can grow. With 10 bytes,
    // position 8 and a number of 9 bytes, two are replaced and 17 remain.
    bytes.replace(dice.roll(bytes.size()), number.size(), number);
  }
  return bytes;
}

void Mutator::damageBytes(std::string &text, Dice &dice) const {
  size_t position = dice.roll(text.size());
  // Between 1 and 40 bytes, without passing the end. With 10 bytes and position 7, the length is 1
  // to 3.
  size_t length = 1 + dice.roll(std::min<size_t>(text.size() - position, 40));
  switch (dice.roll(6)) {
  case 0:
    text[position] = static_cast<char>(text[position] ^ (1 << dice.roll(8)));
    break;
  case 1:
    text[position] = static_cast<char>(dice.roll(256));
    break;
  case 2:
    text.insert(position, 1, static_cast<char>(dice.roll(256)));
    break;
  case 3:
    // Position 0 leaves nothing, which ends the loop of the caller.
    text.resize(position);
    break;
  case 4:
    text.erase(position, length);
    break;
  case 5:
    text.insert(dice.roll(text.size()), text.substr(position, length));
    break;
  }
}

void Mutator::damageTokens(std::string &text, Dice &dice) const {
  static const std::vector<std::string> numbers = {"0",
                                                   "-1",
                                                   "1",
                                                   "2147483647",
                                                   "2147483648",
                                                   "4294967295",
                                                   "4294967296",
                                                   "9999999999",
                                                   "1000000000",
                                                   "9223372036854775808",
                                                   "18446744073709551615",
                                                   "18446744073709551616",
                                                   "1e999",
                                                   "0xFFFFFFFF",
                                                   "0x",
                                                   "-9223372036854775808",
                                                   "340282366920938463463374607431768211456"};
  std::vector<std::string> tokens = splitTokens(text);
  size_t position = dice.roll(tokens.size());
  // The reference stays valid because no case below adds or removes elements of the vector.
  // Deleting a token means making it empty.
  std::string &token = tokens[position];
  switch (dice.roll(8)) {
  case 0:
    std::swap(token, tokens[dice.roll(tokens.size())]);
    break;
  case 1:
    token.clear();
    break;
  case 2:
    token += " " + token;
    break;
  case 3:
    token = dice.choose(vocabulary);
    break;
  case 4:
    // Joins without a blank, so two tokens can become one word.
    token += dice.choose(vocabulary);
    break;
  case 5: {
    // Changes a number.
    for (size_t step = 0; step < tokens.size(); ++step) {
      // Starts at the chosen token and wraps around: with five tokens and position 3 the order is
      // 3, 4, 0, 1, 2. A text without digits stays as it is.
      std::string &candidate = tokens[(position + step) % tokens.size()];
      size_t digit = candidate.find_first_of("0123456789");
      if (digit != std::string::npos) {
        // Replaces the first run of digits, so "i32" can become "i-1". If the digits reach the end
        // of the token, the count is huge and replace() cuts it off there.
        candidate.replace(digit, candidate.find_first_not_of("0123456789", digit) - digit,
                          dice.choose(numbers));
        break;
      }
    }
    break;
  }
  case 6: {
    // Copies a part of the text to another position.
    size_t end = position + 1 + dice.roll(std::min<size_t>(tokens.size() - position, 12));
    std::string piece;
    for (size_t index = position; index < end; ++index)
      piece += tokens[index];
    // The piece is complete before it is appended, so the target may lie inside the copied part.
    tokens[dice.roll(tokens.size())] += piece;
    break;
  }
  case 7: {
    // Repeats a token: usually three times, but rarely up to 20,000 times, to make the text long.
    constexpr size_t longestText = 1 << 20;
    // The division keeps the repeats of a long token near one mebibyte: 1,000 bytes are repeated
    // at most 1,047 times, while a single byte reaches the full 20,000.
    size_t count = dice.roll(20) == 0 ? std::min<size_t>(20'000, longestText / (token.size() + 1)) : 3;
    // The loop clears and refills the token, so it needs a copy.
    std::string once = token;
    for (token.clear(); count != 0; --count)
      token += once;
    break;
  }
  }
  text.clear();
  for (const std::string &piece : tokens)
    text += piece;
}

}  // namespace pyxo::tests
