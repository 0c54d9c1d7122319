/*
 * Tests the table that keeps objects under integer handles and the list that can own its pointers.
 * Both hold TThing objects, which count themselves in `living`, so a test sees when a container
 * deletes them. The containers stand in inner blocks where the count is checked after their
 * destruction.
 */
#include "engine/support/HandleObjects.h"

#include "engine/support/ObjectList.h"

#include <gmock/gmock.h>

using namespace kartei;

namespace {

// The tests share this counter, so each must leave it at 0 for the next one.
int living = 0;

struct TThing : TKarteiHandleObject {
    explicit TThing(int number = 0) : Number(number) { ++living; }
    ~TThing() override { --living; }
    int Number;
};

} // namespace

TEST(HandleObjects, NewObjectsGetTheLowestFreeHandle) {
    {
        TKarteiHandleObjects<TThing> table(64);
        for (int i = 1; i <= 64; ++i) {
            EXPECT_EQ(table.AddObject(std::make_unique<TThing>()).Handle(), i);
        }
        try {
            // The table is full. The refused object must be deleted too, or `living` would not be
            // 0 at the end.
            table.AddObject(std::make_unique<TThing>());
            FAIL();
        } catch (const std::exception& e) {
            EXPECT_STREQ(e.what(), "Handle objects container capacity (64) exceeded");
        }
        EXPECT_EQ(table.RemoveObject(7)->Handle(), 0);
        EXPECT_EQ(table.RemoveObject(7), nullptr);
        EXPECT_EQ(table.FindObject(0), nullptr);
        EXPECT_EQ(table.FindObject(65), nullptr);
        int handle = 6;
        // Handle 7 is free now, so the walk goes from 6 to 8, and the next object added fills the
        // gap.
        EXPECT_EQ(table.NextObject(handle)->Handle(), 8);
        EXPECT_EQ(table.AddObject(std::make_unique<TThing>()).Handle(), 7);
    }
    EXPECT_EQ(living, 0);
}

TEST(HandleObjects, AnObjectCanBeLockedOnlyOnce) {
    TKarteiHandleObjects<TThing> table(16);
    const int handle = table.AddObject(std::make_unique<TThing>()).Handle();
    EXPECT_TRUE(table.LockObject(handle, 1));
    EXPECT_FALSE(table.LockObject(handle, 1));
    table.UnlockObject(handle);
    EXPECT_TRUE(table.LockObject(handle, 1));
    // No object has this handle, so there is nothing to lock.
    EXPECT_FALSE(table.LockObject(handle + 1, 1));
}

TEST(ObjectList, OwnsWhatItHolds) {
    const auto numbers = [](const TKarteiObjectList<TThing>& list) {
        std::vector<int> result;
        for (const TThing* thing : list) result.push_back(thing->Number);
        return result;
    };
    {
        TKarteiObjectList<TThing> list(true);
        for (const int number : {3, 1, 2, 5}) list.Add(new TThing(number));
        list.Exchange(0, 2);
        EXPECT_THAT(numbers(list), testing::ElementsAre(1, 2, 3, 5));
        // The result is positive when `b` has the greater number, which sorts in descending order.
        list.Sort([](const TThing* a, const TThing* b) { return b->Number - a->Number; });
        EXPECT_THAT(numbers(list), testing::ElementsAre(5, 3, 2, 1));
        TThing* const second = list[1];
        EXPECT_TRUE(list.Remove(second));
        // `second` is already deleted here, so only its address may be compared.
        EXPECT_FALSE(list.Remove(second));
        EXPECT_EQ(living, 3);
        // Extract hands the object over without deleting it, so the test must do so. That leaves
        // two, and SetCount(1) deletes one of them.
        delete list.Extract(0);
        list.SetCount(1);
        EXPECT_EQ(living, 1);
    }
    EXPECT_EQ(living, 0);
}
