namespace Kestry.Vellox.Tests.Trials;

/// <summary>Whatever the content has a template for is copied after it has lived in a place for a while.</summary>
[Trait("Length", "Trial")]
public sealed class CopyingTrial
{
    private const int Parts = 8;

    /// <summary>Only one film has the town around it, and only so many ways are pointed to.</summary>
    private static readonly string[] rivals = ["Ftux/Film", "Scenery/SaltmereBay/Ways"];

    public static TheoryData<int> All => [.. Enumerable.Range(0, Parts)];

    [Theory, MemberData(nameof(All))]
    public void A_copy_does_as_the_first_one(int part)
    {
        var found = new List<string>();
        Play? play = null;
        foreach (var path in Files.All.Where(static file => file.Kind == ".template.json").Select(static file => file.Path).Except(rivals).Order(StringComparer.Ordinal).Where((_, i) => i % Parts == part))
        {
            if (Game.Place is not { IsLoaded: true } || Game.IsCovered || Kestry.Flow.FlowManager.Instance.IsBusy)
            {
                play?.Dispose();
                play = new Play().ExpectErrors();            // what has no place here may say so
                play.StartIn("Beach");
            }
            found.AddRange(new CopyComparison(play!, Resources.Load<SceneObject>(path)!).Compare().Select(difference => $"{path}{difference}"));
        }
        play?.Dispose();
        Assert.True(found.Count == 0, string.Join('\n', found));
    }
}
