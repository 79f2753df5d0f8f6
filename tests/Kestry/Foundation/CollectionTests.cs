using Kestry.Collections;

namespace Kestry.Tests;

public sealed class CollectionTests
{
    private sealed class Age : SerializableKeyValuePair<string, int>;

    private sealed class Ages : EditableSerializableDictionary<string, int, Age>
    {
        public List<Age> Stored => KeyValuePairList;
    }

    [Fact]
    public void Shuffle_bag_returns_each_element_once_per_round_and_never_twice_in_a_row()
    {
        var friends = new List<string> { "Tansy", "Coralie", "Bo" };
        using var bag = new ShuffleBag<string>(friends, seed: 1);
        string? last = null;
        for (int round = 0; round < 100; round++)
        {
            int size = friends.Count;
            if (round == 50) friends.Add("Pip");             // the bag includes the new element from the next round on
            var elements = Enumerable.Range(0, size).Select(_ => bag.GetNext()!).ToArray();
            Assert.Equal(size, elements.Distinct().Count());
            Assert.NotEqual(last, elements[0]);
            last = elements[^1];
            if (round == 50) Assert.DoesNotContain("Pip", elements);
        }
        Assert.Null(new ShuffleBag<string>([]).GetNext());
    }

    [Fact]
    public void Predicate_comparer_sorts_by_its_predicates_in_order()
    {
        var comparer = new PredicateComparer<string>(
            static name => name.StartsWith('r'),
            null,
            static name => name.Length > 4);
        Assert.Equal(["red berry", "red", "blue berry", "blue"], new[] { "blue", "red", "blue berry", "red berry" }.Order(comparer));
        Assert.Equal((-1, 1, 0), (comparer.Compare(null, "red"), comparer.Compare("red", null), comparer.Compare("red", "rot")));
    }

    [Fact]
    public void Editable_dictionary_uses_the_first_of_several_pairs_with_the_same_key()
    {
        var ages = new Ages();
        ages.Stored.AddRange([new() { Key = "Bo", Value = 4 }, new() { Key = "Pip", Value = 5 }, new() { Key = "Bo", Value = 6 }]);
        ages.OnAfterDeserialize();
        Assert.Equal((2, 4, false), (ages.Count, ages["Bo"], ages.Contains(new("Bo", 6))));
        ages.Remove(new KeyValuePair<string, int>("Bo", 6));
        ages.OnBeforeSerialize();
        Assert.Equal("Pip", ages.Stored.Single().Key);
    }

    private sealed class Family : Component
    {
        [Authored] public Ages Ages = new();
    }

    [Fact]
    public void Editable_dictionary_can_be_authored_and_copied()
    {
        using var folder = new TestContent();
        folder.Write("test/Family.template.json", """{"name": "Family", "components": [{"type": "Family", "Ages": {"KeyValuePairList": [{"_key": "Bo", "_value": 4}]}}]}""");
        using var play = new Play();
        var first = Objects.Copy(Resources.Load<SceneObject>("Family")!).Get<Family>()!;
        first.Ages["Pip"] = 5;
        var second = Objects.Copy(first);
        second.Ages.Remove("Bo");
        Assert.Equal((2, 1, 5), (first.Ages.Count, second.Ages.Count, second.Ages["Pip"]));
    }
}
