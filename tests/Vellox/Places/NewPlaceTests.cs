using System.Text.RegularExpressions;
using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Tests;

/// <summary>The new place in "content/README.md", which others copy.</summary>
public sealed partial class NewPlaceTests
{
    private sealed class AtticStage : OutdoorStage
    {
        public override string Name => "Attic";             // its location would bring it
        public override ELocationID Location => ELocationID.None;
        protected override IReadOnlyList<string> LayoutKeys => ["Scenes/AtticRain"];
    }

    [GeneratedRegex("^`(attic/.+?)`.*?```\\w+\n(.+?)```", RegexOptions.Multiline | RegexOptions.Singleline)]
    private static partial Regex FilesOfTheGuide { get; }

    [Fact]
    public void It_has_the_music_and_the_quest_that_lie_in_its_folder()
    {
        var guide = File.ReadAllText(Path.Combine(Files.Root, "README.md"));
        using var content = new ContentFolder().WithGame();
        foreach (Match file in FilesOfTheGuide.Matches(guide)) content.Write(file.Groups[1].Value, file.Groups[2].Value);
        using var play = new Play();
        play.Start();
        Stages.Journey.Begin("GO_TO_ATTIC", startPosition: null);
        play.Arrive("Attic");
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()!.ActiveCharacter is not null);
        play.StepUntil(static () => AudioManager.Instance.PlayingMusicClipName == "Beach", seconds: 3);
        play.StepUntil(static () => CoreServices.Get<IActivitiesService>()!.GetActivities(nameof(TreasureHuntActivityManager)).Count == 1, seconds: 15);
    }
}
