#pragma once

#include "time/Random.h"

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <vector>

/// Functions for lists that the standard library doesn't have.
struct ArrayUtil {
    /// Returns a shuffled copy, with the random numbers of `Random`.
    template <class T>
    static std::vector<T> shuffle(std::vector<T> list)
    {
        for (size_t i = 0; i < list.size(); ++i)
            std::swap(list[i], list[randomIndex(list.size())]);
        return list;
    }

    template <class T>
    static std::optional<T> getRandomElement(const std::vector<T>& list)
    {
        return list.empty() ? std::nullopt : std::optional<T>(list[randomIndex(list.size())]);
    }
    template <class T>
    static std::optional<T> takeRandomElement(std::vector<T>& list)
    {
        if (list.empty())
            return {};
        const auto place = list.begin() + static_cast<ptrdiff_t>(randomIndex(list.size()));
        std::optional<T> element = std::move(*place);
        list.erase(place);
        return element;
    }

    template <class T>
    static bool arrayContainsValue(const std::vector<T>& list, const T& value)
    {
        return std::ranges::find(list, value) != list.end();
    }
    /// Of several equal values, the first one is kept.
    template <class T>
    static std::vector<T> createUniqueCopy(const std::vector<T>& list)
    {
        std::vector<T> unique;
        for (const T& value : list)
            if (!arrayContainsValue(unique, value))
                unique.push_back(value);
        return unique;
    }
    template <class T>
    static std::vector<T> intersect(std::vector<T> a, const std::vector<T>& b)
    {
        std::erase_if(a, [&b](const T& value) { return !arrayContainsValue(b, value); });
        return a;
    }
    /// Returns the union of both lists, without duplicates.
    template <class T>
    static std::vector<T> unite(std::vector<T> a, const std::vector<T>& b)
    {
        a.insert(a.end(), b.begin(), b.end());
        return createUniqueCopy(a);
    }

    /// Removes the last element that equals the value. Returns false if there is none.
    template <class T>
    static bool removeValueFromArray(std::vector<T>& list, const T& value)
    {
        const auto place = std::find(list.rbegin(), list.rend(), value);
        if (place == list.rend())
            return false;
        list.erase(std::next(place).base());
        return true;
    }
    template <class T>
    static void removeMultiValuesFromArray(std::vector<T>& list, const std::vector<T>& values)
    {
        std::erase_if(list, [&values](const T& value) { return arrayContainsValue(values, value); });
    }

    template <class T>
    static std::map<T, int> countArrayValues(const std::vector<T>& list)
    {
        std::map<T, int> counts;
        for (const T& value : list)
            ++counts[value];
        return counts;
    }

    /// The element with the greatest value, the first of several. The value can be a member: `getMaxElement(tiles,
    /// &Tile::layer)`. Elements whose value is not a number are ignored. Returns null if no element is left.
    template <class T, class Value = std::identity>
    static const T* getMaxElement(const std::vector<T>& list, Value value = {})
    {
        return getFirstElement(list, value, std::ranges::greater());
    }
    template <class T, class Value = std::identity>
    static const T* getMinElement(const std::vector<T>& list, Value value = {})
    {
        return getFirstElement(list, value, std::ranges::less());
    }
    /// Returns NaN for an empty list.
    template <class T, class Value = std::identity>
    static double getAvgValue(const std::vector<T>& list, Value value = {})
    {
        double sum = 0;
        for (const T& element : list)
            if (const double number = std::invoke(value, element); number == number)
                sum += number;
        return sum / static_cast<double>(list.size());
    }

private:
    template <class T, class Value, class Order>
    static const T* getFirstElement(const std::vector<T>& list, Value value, Order isBefore)
    {
        const T* first = nullptr;
        for (const T& element : list) {
            const auto number = std::invoke(value, element);
            if (number == number && (!first || isBefore(number, std::invoke(value, *first))))
                first = &element;
        }
        return first;
    }
    static size_t randomIndex(size_t count)
    {
        return static_cast<size_t>(Random::current().next() * static_cast<double>(count));
    }
};
