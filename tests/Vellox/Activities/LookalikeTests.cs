using System.Text.RegularExpressions;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>A child who has heard of a snail taps any snail, whatever its colour.</summary>
public sealed partial class LookalikeTests
{
    private const float View = 7;                            // metres from what is looked for to the edge of the picture

    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void What_somebody_has_lost_stands_nowhere_else_in_the_place(string place)
    {
        using var play = new Play();
        var hunts = Resources.Load<TreasureHuntData>($"Quests/Hunts/{place}")!;
        foreach (var lost in hunts.TreasureHuntItemDatas!)
        {
            var picture = lost.ItemIconTexture!.Load<Texture>();
            play.StepUntil(() => picture.IsDone);
            Assert.Empty(Find(picture.Result!.Name, place));
        }
    }

    [Fact]
    public void What_is_to_be_gathered_does_not_stand_beside_it()
    {
        using var play = new Play();
        foreach (var asker in Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!)
            foreach (var wanted in asker.Themes)
                Assert.DoesNotContain(Find(wanted, "NimbrelHeights"), thing => asker.ItemSpawnPositions.Any(lies => Vector3.Distance(lies, thing.Position) < View));
    }

    /// <summary>The mare's lines stand for both voices.</summary>
    [Fact]
    public void Whatever_is_wanted_is_named_and_thanked_for_in_both_voices()
    {
        using var play = new Play();
        var lost = Resources.LoadAll<TreasureHuntData>("Quests/Hunts").SelectMany(static place => place.TreasureHuntItemDatas!).Select(static thing => thing.ItemIntroVoiceOver);
        var gathered = Resources.Load<GatherAssetData>("Quests/Gathering")!.ThemeDatas.SelectMany(static theme =>
            theme.IsTimed ? [theme.ItemIntroVoiceOver, theme.ItemOutroVoiceOver, theme.Tier2OutroVoiceover, theme.Tier3OutroVoiceover] : new[] { theme.ItemIntroVoiceOver, theme.ItemOutroVoiceOver });
        Assert.All(lost.Concat(gathered), static line => Assert.NotNull(Resources.Load<AddressableVoiceover>("Voices/" + line!.Name.Replace("_MARE", "_STAL"))));
    }

    private static Transform[] Find(string wanted, string place) =>
        [.. Resources.Load<SceneObject>($"Scenery/{place}/Things")!.Transform.Children.Where(thing => IsAlike(thing.Name, wanted))];

    /// <summary>Both are some kind of the same.</summary>
    private static bool IsAlike(string name, string wanted) =>
        name.Contains(wanted, StringComparison.OrdinalIgnoreCase) || Words().Matches(name).Any(word => word.Value == Words().Matches(wanted)[^1].Value);

    [GeneratedRegex("[A-Z][a-z]+")]
    private static partial Regex Words();
}
