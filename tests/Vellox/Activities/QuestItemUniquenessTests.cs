using System.Text.RegularExpressions;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>Tests whether players can confuse quest items with scenery.</summary>
/// <remarks>A child who is asked to find a snail taps any snail, whatever its colour.</remarks>
public sealed partial class QuestItemUniquenessTests
{
    private const float ViewRadius = 7;                      // metres from an item to the edge of the screen

    /// <summary>Names of scenery objects, and what is a part of them although their names don't contain it.</summary>
    private static readonly Dictionary<string, string> s_parts = new() { ["CafeCoral1"] = "Teapot", ["CafeTeal1"] = "Teapot" };

    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Scenery_contains_nothing_that_looks_like_a_lost_item(string location)
    {
        using var play = new Play();
        var hunts = Resources.Load<TreasureHuntData>($"Quests/Hunts/{location}")!;
        foreach (var lost in hunts.TreasureHuntItemDatas!)
        {
            var icon = lost.ItemIconTexture!.Load<Texture>();
            play.StepUntil(() => icon.IsDone);
            Assert.Empty(Find(icon.Result!.Name, location));
        }
    }

    [Fact]
    public void Scenery_does_not_look_like_the_gather_items_near_it()
    {
        using var play = new Play();
        foreach (var questGiver in Resources.Load<GatherData>("Quests/Gathering/NimbrelHeights")!.GatherSpawnDatas!)
        {
            foreach (var wanted in questGiver.Themes)
                Assert.DoesNotContain(Find(wanted, "NimbrelHeights"), IsNearItem);

            bool IsNearItem(Transform sceneryObject) => questGiver.ItemSpawnPositions.Any(position =>
                Vector3.Distance(position, sceneryObject.Position) < ViewRadius);
        }
    }

    /// <summary>
    /// Quest files name only the voiceovers in the mare's voice. The game finds those in the stallion's voice by
    /// replacing "_MARE" in the name.
    /// </summary>
    [Fact]
    public void Quest_voiceovers_exist_for_male_and_female_quest_givers()
    {
        using var play = new Play();
        var lostItems = Resources.LoadAll<TreasureHuntData>("Quests/Hunts")
            .SelectMany(static stage => stage.TreasureHuntItemDatas!);
        var lost = lostItems.Select(static item => item.ItemIntroVoiceOver);
        var themes = Resources.Load<GatherAssetData>("Quests/Gathering")!.ThemeDatas;
        var gathered = themes.SelectMany(static theme => theme.IsTimed
            ? [theme.ItemIntroVoiceOver, theme.ItemOutroVoiceOver, theme.Tier2OutroVoiceover, theme.Tier3OutroVoiceover]
            : new[] { theme.ItemIntroVoiceOver, theme.ItemOutroVoiceOver });
        Assert.All(lost.Concat(gathered), static line =>
        {
            var maleLine = line!.Name.Replace("_MARE", "_STAL");
            Assert.NotNull(Resources.Load<AddressableVoiceover>("Voices/" + maleLine));
        });
    }

    private static Transform[] Find(string wanted, string location)
    {
        var scenery = Resources.Load<SceneObject>($"Scenery/{location}/Things")!.Transform.Children;
        return [.. scenery.Where(sceneryObject => IsWanted(sceneryObject.Name))];

        bool IsWanted(string name) => IsAlike(name, wanted) || s_parts.GetValueOrDefault(name) == wanted;
    }

    /// <summary>True if the name contains all of the wanted name or at least its last word, such as "Snail".</summary>
    private static bool IsAlike(string name, string wanted) =>
        name.Contains(wanted, StringComparison.OrdinalIgnoreCase)
        || Words().Matches(name).Any(word => word.Value == Words().Matches(wanted)[^1].Value);

    [GeneratedRegex("[A-Z][a-z]+")]
    private static partial Regex Words();
}
