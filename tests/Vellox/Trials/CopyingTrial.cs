namespace Kestry.Vellox.Tests.Trials;

/// <summary>
/// Copies each template of the content after its instance has been active for a while, and compares the copy with the
/// original.
/// </summary>
[Trait("Length", "Trial")]
public sealed class CopyingTrial
{
    private const int Parts = 8;

    /// <summary>
    /// Templates that can't exist twice: only one cutscene can use the streaming probes, and only a limited number of
    /// exits can have markers.
    /// </summary>
    private static readonly string[] s_excluded = ["Ftux/Film", "Scenery/SaltmereBay/Ways"];

    public static TheoryData<int> All => [.. Enumerable.Range(0, Parts)];

    [Theory, MemberData(nameof(All))]
    public void Copies_behave_like_the_original(int part)
    {
        var differences = new List<string>();
        Play? play = null;
        var templates = Files.All.Where(static file => file.Kind == ".template.json").Select(static file => file.Path);
        var paths = templates.Except(s_excluded).Order(StringComparer.Ordinal);
        foreach (var path in paths.Where((_, i) => i % Parts == part))
        {
            if (Game.ActiveStage is not { IsLoaded: true } || Game.IsCovered || Kestry.Flow.FlowManager.Instance.IsBusy)
            {
                play?.Dispose();
                play = new Play().ExpectErrors();            // some templates log errors outside of their own stage
                play.StartIn("Beach");
            }
            var comparison = new CopyComparison(play!, Resources.Load<SceneObject>(path)!);
            differences.AddRange(comparison.Compare().Select(difference => $"{path}{difference}"));
        }
        play?.Dispose();
        Assert.True(differences.Count == 0, string.Join('\n', differences));
    }
}
