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
    public void A_bag_gives_each_once_a_round_never_the_same_twice_and_hears_of_newcomers()
    {
        var friends = new List<string> { "Tansy", "Coralie", "Bo" };
        using var bag = new ShuffleBag<string>(friends, seed: 1);
        string? last = null;
        for (int round = 0; round < 100; round++)
        {
            int size = friends.Count;
            if (round == 50) friends.Add("Pip");             // from the next round on
            var given = Enumerable.Range(0, size).Select(_ => bag.GetNext()!).ToArray();
            Assert.Equal(size, given.Distinct().Count());
            Assert.NotEqual(last, given[0]);
            last = given[^1];
            if (round == 50) Assert.DoesNotContain("Pip", given);
        }
        Assert.Null(new ShuffleBag<string>([]).GetNext());
    }

    [Fact]
    public void Questions_put_things_in_order()
    {
        var order = new PredicateComparer<string>(static name => name.StartsWith('r'), null, static name => name.Length > 4);
        Assert.Equal(["red berry", "red", "blue berry", "blue"], new[] { "blue", "red", "blue berry", "red berry" }.Order(order));
        Assert.Equal((-1, 1, 0), (order.Compare(null, "red"), order.Compare("red", null), order.Compare("red", "rot")));
    }

    [Fact]
    public void Of_pairs_with_one_key_the_first_counts()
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
    public void Pairs_in_content_are_a_table_for_whoever_reads_or_copies_it()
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
