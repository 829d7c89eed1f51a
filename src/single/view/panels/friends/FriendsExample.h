#pragma once

/// For pictures of what friends see of each other.
struct FriendsExample {
    /// The player has friends with scores in all levels, and gifts from them.
    static void signIn();
};
