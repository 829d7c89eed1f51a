#pragma once

/// Example data for the panels about friends.
struct FriendsExample {
    /// Signs in a player who has friends with scores in the first 30 levels, and gifts from them.
    static void signIn();
};
