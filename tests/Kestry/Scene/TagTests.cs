using Kestry.Tagging;
using Kestry.Theatre;

namespace Kestry.Tests.Stages;

public class TagTests
{
    [Fact]
    public void A_text_is_the_tag_that_somebody_declared()
    {
        using var play = new Play();
        Tag read = "SceneryProbe", none = "", also = "None";
        Assert.Same(TheatreTags.SceneryProbe, read);
        Assert.Equal([Tag.None, Tag.None], [none, also]);
        Assert.Equal("Value: Nobody", Assert.Throws<InvalidCastException>(() => (Tag)"Nobody").Message);
    }

    [Fact]
    public void Objects_are_found_by_tag_and_place_in_the_scenes_that_are_there()
    {
        using var play = new Play();
        var locator = new TaggedGameObjectLocator();
        var far = Tagged("Far", 5);
        var near = Tagged("Near", 2);
        var twin = Tagged("Twin", 2);
        var elsewhere = Scene.Create("Elsewhere");
        Scene.Active = elsewhere;
        var stranger = Tagged("Stranger", 1);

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
    public void Whoever_has_ended_is_forgotten()
    {
        using var play = new Play();
        var gone = Objects.New("Gone");
        BayTags.Pier.Add(gone);
        Objects.DestroyNow(gone);
        BayTags.Pier.Add(Objects.New("New"));
        Assert.Single(BayTags.Pier);
    }

    /// <summary>Files are older than the program.</summary>
    [Fact]
    public void A_stored_tag_that_nobody_declares_any_more_is_left_out()
    {
        using var play = new Play();
        var tags = Objects.New("Bucket").Add<GameObjectTags>();
        tags.FromStrings(["Pier", "", "Forgotten", "Dunes", "Pier"]);
        Assert.Equal(["Pier", "Dunes"], tags.ToStrings());
    }

    [Fact]
    public void Who_is_not_to_be_found_stays_so_whatever_tags_come_later()
    {
        using var play = new Play();
        var tags = Tagged("Bucket", 0).Get<GameObjectTags>()!;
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

    private static SceneObject Tagged(string name, float x)
    {
        var made = Objects.New(name);
        made.Transform.Position = new(x, 0, 0);
        made.Add<GameObjectTags>().Add(BayTags.Pier);
        return made;
    }
}
