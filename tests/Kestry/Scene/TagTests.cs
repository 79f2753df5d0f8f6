using Kestry.Tagging;
using Kestry.Theatre;

namespace Kestry.Tests.Stages;

public class TagTests
{
    [Fact]
    public void String_is_converted_to_a_declared_tag()
    {
        using var play = new Play();
        Tag read = "SceneryProbe", empty = "", none = "None";
        Assert.Same(TheatreTags.SceneryProbe, read);
        Assert.Equal([Tag.None, Tag.None], [empty, none]);
        Assert.Equal("Value: Nobody", Assert.Throws<InvalidCastException>(() => (Tag)"Nobody").Message);
    }

    [Fact]
    public void Locator_finds_the_nearest_tagged_objects_in_loaded_scenes()
    {
        using var play = new Play();
        var locator = new TaggedGameObjectLocator();
        var far = CreateTagged("Far", 5);
        var near = CreateTagged("Near", 2);
        var twin = CreateTagged("Twin", 2);
        var elsewhere = Scene.Create("Elsewhere");
        Scene.Active = elsewhere;
        var stranger = CreateTagged("Stranger", 1);

        Assert.Same(stranger, locator.GetNearest(BayTags.Pier, Vector3.Zero));
        Assert.Same(near, locator.GetNearest(BayTags.Pier, Vector3.Zero, near.Scene));
        Assert.Equal([near, twin, stranger], locator.GetAllInRange(BayTags.Pier, Vector3.Zero, 2));
        locator.AddExclusion(near);
        Assert.Same(twin, locator.GetNearest(BayTags.Pier, Vector3.Zero, near.Scene));
        Scene.Unload(elsewhere);
        Objects.DestroyNow(twin);
        Assert.Same(far, locator.GetNearest(BayTags.Pier, Vector3.Zero));
        Assert.Null(locator.GetNearestInRange(BayTags.Pier, Vector3.Zero, 4.9f));
        Assert.Null(new TaggedComponentLocator().GetNearest<GameObjectTags>(BayTags.Pier, Vector3.Zero));
    }

    [Fact]
    public void Locators_skip_objects_that_the_callback_has_destroyed()
    {
        using var play = new Play();
        var (first, second, third) = (CreateTagged("First", 1), CreateTagged("Second", 2), CreateTagged("Third", 3));
        BayTags.Dunes.Add(first.Get<GameObjectTags>()!);
        BayTags.Dunes.Add(second.Get<GameObjectTags>()!);
        var visited = new List<string>();
        new TaggedGameObjectLocator().ForEach(BayTags.Pier, found =>
        {
            visited.Add(found.Name);
            Objects.DestroyNow(third);
        });
        new TaggedComponentLocator().ForEach<GameObjectTags>(BayTags.Dunes, found =>
        {
            visited.Add(found.Name);
            Objects.DestroyNow(second);
        });
        Assert.Equal(["First", "Second", "First"], visited);
    }

    [Fact]
    public void Destroyed_objects_are_removed_from_a_tag()
    {
        using var play = new Play();
        var destroyed = Objects.New("Gone");
        BayTags.Pier.Add(destroyed);
        Objects.DestroyNow(destroyed);
        BayTags.Pier.Add(Objects.New("New"));
        Assert.Single(BayTags.Pier);
    }

    /// <summary>The app may be newer than its saved files.</summary>
    [Fact]
    public void Saved_tag_that_is_no_longer_declared_is_ignored()
    {
        using var play = new Play();
        var tags = Objects.New("Bucket").Add<GameObjectTags>();
        tags.FromStrings(["Pier", "", "Forgotten", "Dunes", "Pier"]);
        Assert.Equal(["Pier", "Dunes"], tags.ToStrings());
    }

    [Fact]
    public void Object_can_be_found_by_its_tags_only_while_it_is_registered()
    {
        using var play = new Play();
        var tags = CreateTagged("Bucket", 0).Get<GameObjectTags>()!;
        tags.UnRegister();
        tags.FromStrings(["Pier", "Dunes"]);
        Assert.Equal((0, 0), (BayTags.Pier.Count, BayTags.Dunes.Count));
        tags.Register();
        Assert.Equal((1, 1), (BayTags.Pier.Count, BayTags.Dunes.Count));
        tags.Retire();
        tags.FromStrings(["Dunes"]);
        tags.Register();
        Assert.Equal((0, 0), (BayTags.Pier.Count, BayTags.Dunes.Count));
    }

    private static SceneObject CreateTagged(string name, float x)
    {
        var o = Objects.New(name);
        o.Transform.Position = new(x, 0, 0);
        o.Add<GameObjectTags>().Add(BayTags.Pier);
        return o;
    }
}
