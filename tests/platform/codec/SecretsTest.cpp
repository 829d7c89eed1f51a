/*
 * Checks hashes against published values, Base64 in both directions, and the cipher, whose output
 * is Base64 text.
 */
#include "codec/Base64.h"
#include "codec/Hash.h"
#include "codec/XorCipher.h"

#include <gtest/gtest.h>

TEST(SecretsTest, hashes_have_the_values_of_the_standards)
{
    EXPECT_EQ(Hash::hex(Hash::md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(Hash::hex(Hash::hmacSha256("Jefe", "what do ya want for nothing?")),
              "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
    EXPECT_EQ(Hash::hex(Hash::hmacSha256("", "")), "b613679a0814d9ec772f95d778c35fc5ff1697c493715653c6c712144292c5ad");
}

TEST(SecretsTest, encodes_and_decodes_base64_of_any_length)
{
    // The length is given because the text starts with a zero byte. Lengths from 0 to 14 cover
    // each kind of padding.
    const std::string bytes("\0\xFF any bytes \x80", 14);
    for (size_t length = 0; length <= bytes.size(); ++length)
        EXPECT_EQ(Base64::decode(Base64::encode(bytes.substr(0, length))), bytes.substr(0, length));
    EXPECT_EQ(Base64::encode("ab"), "YWI=");
    EXPECT_FALSE(Base64::decode("YW!="));
    EXPECT_FALSE(Base64::decode("YWI"));
}

TEST(SecretsTest, the_cipher_repeats_a_short_key)
{
    const XorCipher cipher("key");
    // The seven characters need the key "key" more than twice: the last, `}`, meets "k" again and
    // gives 0x16, the final "Fg==".
    EXPECT_EQ(cipher.encrypt("{\"a\":1}"), "EEcYSV9IFg==");
    EXPECT_EQ(cipher.decrypt(cipher.encrypt("Grüße")), "Grüße");
    EXPECT_FALSE(cipher.decrypt("<html>"));
}
