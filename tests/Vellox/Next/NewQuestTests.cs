using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Minigames.Cupcakes;
using Kestry.Vellox.Minigames.Posters;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>
/// Adds quests, a trail, a poster and a cupcake as described in "src/Vellox/README.md", and plays them.
/// </summary>
[Trait("Process", "3")]
public sealed class NewQuestTests : IDisposable
{
    // The game picks the content of each visit at random, so it can take many visits until the new content appears.
    private const int MaxVisits = 40;

    private readonly TestContent _content = new TestContent().IncludeGameContent();
    private readonly Play _play = new();
    private readonly List<string> _voiceovers = [];

    public NewQuestTests() => VoiceoverManager.VoiceoverStarted += voiceover =>
    {
        if (voiceover.IsPlaying) _voiceovers.Add(voiceover.Resource.ResourceName);
    };

    public void Dispose()
    {
        using (_content) _play.Dispose();                   // throws an exception if errors were logged
    }

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;

    private void StartIn(string location, string character)
    {
        _play.StartIn(location);
        if (Character is null) _play.Tap(character);
        _play.StepUntil(() => Character?.ID == character);
    }

    /// <summary>Leaves the location and returns, until the game has picked the new content at random.</summary>
    private void ReturnUntil(Func<bool> hasAppeared, string location, Func<bool> isReady)
    {
        for (int visit = 1; visit <= MaxVisits; visit++)
        {
            _play.StepUntil(isReady, seconds: 20);
            if (hasAppeared()) return;
            _play.EnterDirectly("Garden");
            _play.EnterDirectly(location);
        }
        Assert.Fail($"the new content did not appear on {MaxVisits} visits");
    }

    private void MoveTo(Vector3 position)
    {
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
        _play.Step(3);
    }

    private void MoveTo(ActivityMissionNPCSpotHandler questGiver)
    {
        var npc = questGiver.NPCSpot!.NpcReference!;
        MoveTo(npc.Position + npc.Forward * 1.3f);
    }

    private void StartQuest(ActivityMissionNPCSpotHandler questGiver)
    {
        MoveTo(questGiver);
        _play.StepUntil(static () => Activities.IsMissionActive && !CharacterUtilities.IsControlsLocked, seconds: 8);
        Assert.Contains(_voiceovers, static voiceover => voiceover.StartsWith("VO_LOST_DRAGON_", StringComparison.Ordinal));
        _play.Step(2);
    }

    private void AddQuests()
    {
        var voiceFolder = Directory.CreateDirectory($"{_content.Path}/spoken/Audio/VO/en").FullName;
        File.Copy($"{_content.Path}/quests/Audio/VO/en/VO_LOST_GLIDER_MARE.ogg", $"{voiceFolder}/VO_LOST_DRAGON_MARE.ogg");
        _content.Follow("Add a quest item", ("Kite", "Dragon"));
    }

    [Fact]
    public void Lost_item_added_as_in_the_guide_can_be_returned()
    {
        AddQuests();
        StartIn("Beach", "Tansy");
        TreasureHuntNpcSpotHandler? questGiver = null;
        ReturnUntil(FindDragonHunt, "Beach", static () => FindQuestGivers().Length == 2);
        StartQuest(questGiver!);
        var item = questGiver!.AssociatedItem!;
        MoveTo(item.Transform.Position + new Vector3(0.5f, 0, 0));
        _play.StepUntil(() => item.Transform.IsChildOf(Character!.SceneObject!.Transform), seconds: 2);
        MoveTo(questGiver);
        _play.StepUntil(static () => !Activities.IsMissionActive, seconds: 8);
        Assert.Contains(_voiceovers, static voiceover => voiceover.StartsWith("VO_LOST_THANKS_", StringComparison.Ordinal));

        bool FindDragonHunt()
        {
            questGiver = Array.Find(FindQuestGivers(), static candidate =>
                candidate.AssociatedItem!.Name.StartsWith("Dragon", StringComparison.Ordinal));
            return questGiver is not null;
        }

        static TreasureHuntNpcSpotHandler[] FindQuestGivers() => Array.FindAll(
            Objects.FindActive<TreasureHuntNpcSpotHandler>(),
            static questGiver => questGiver.AssociatedItem is not null);
    }

    [Fact]
    public void Gather_quest_added_as_in_the_guide_can_be_completed()
    {
        AddQuests();
        StartIn("Beach", "Tansy");
        _play.StepUntil(static () => Objects.FindActive<GatherNpcSpotHandler>().Any(), seconds: 20);
        var questGiver = Objects.FindActive<GatherNpcSpotHandler>().Single();
        StartQuest(questGiver);
        for (int i = 0; i < 2; i++)
        {
            var items = Objects.FindActive<GatherItemController>();
            var item = items.First(static candidate => candidate.Transform.FindBelow("Touch")!.Object.ActiveSelf);
            MoveTo(item.Transform.Position);
            _play.StepFor(1);
        }
        _play.StepUntil(() => questGiver.IsActivityStarted, seconds: 3);
        MoveTo(questGiver);
        _play.StepUntil(static () => !Activities.IsMissionActive, seconds: 9);
        Assert.Contains(_voiceovers, static voiceover => voiceover.StartsWith("VO_LOST_THANKS_", StringComparison.Ordinal));
    }

    [Fact]
    public void Vase_added_as_in_the_guide_can_be_repaired()
    {
        _content.Follow("Add a vase or an animal to the trails", ("Kettle", "Samovar"));
        StartIn("SaltmereBay", "Tansy");
        ReturnUntil(
            static () => Skill().CurrentStartPoint!.Name.StartsWith("Samovar", StringComparison.Ordinal),
            "SaltmereBay",
            static () => Skill().CurrentStartPoint is not null);
        MoveTo(Skill().CurrentStartPoint!.Spot!.Transform.Position + new Vector3(0, 0, -1.2f));
        _play.StepUntil(static () => Skill().FollowPath!.IsActive, seconds: 9);
        _play.LeadCharacter(
            static () => Skill().FollowPath!.FirstShowingCheckpoint is { Object.ActiveInHierarchy: true } next
                ? next.Transform.Position
                : null,
            until: static () => !Skill().IsActive);
        Assert.Contains(_voiceovers, static voiceover => voiceover.StartsWith("VO_VASE_THANKS_", StringComparison.Ordinal));

        static TansySkillActivityManager Skill() =>
            (TansySkillActivityManager)Activities.GetActivity(TansySkillActivityManager.ActivityID)!;
    }

    [Fact]
    public void Animal_added_as_in_the_guide_can_be_freed_from_the_haystack()
    {
        _content.Follow("Add a vase or an animal to the trails", ("Mouse", "Vole"));
        StartIn("Beach", "Garrow");
        ReturnUntil(() =>
        {
            MoveTo(Rescue().NPC!.Transform.Position + new Vector3(0, 0, -1.2f));
            _play.StepUntil(static () => Rescue().FollowPath!.IsActive, seconds: 6);
            return Rescue().StuckCritter!.Name.StartsWith("Vole", StringComparison.Ordinal);
        }, "Beach", static () => Rescue() is { CurrentStartPoint: not null, NPC.ActiveInHierarchy: true });
        _play.StepUntil(() =>
        {
            var navigator = Character!.GetCachedComponent<ICharacterNavigator>()!;
            navigator.SetDestination(Rescue().NPC!.Transform.Position, overrideControlLock: false);
            return !Rescue().CanCritterMove;
        }, seconds: 30);
        Assert.True(Rescue().StuckCritter!.ActiveInHierarchy);
        _play.StepUntil(static () => !Rescue().IsActive, seconds: 9);

        static CritterRescueActivityManager Rescue() =>
            (CritterRescueActivityManager)Activities.GetActivity(nameof(CritterRescueActivityManager))!;
    }

    [Fact]
    public void Poster_added_as_in_the_guide_grants_shimmer_and_stays_coloured()
    {
        _content.Follow("Add a cupcake or a poster", ("Moon", "Comet"));
        StartIn("SaltmereBay", "Tansy");
        ReturnUntil(static () => Find("Comet") is not null, "SaltmereBay", AreAllLoaded);
        var poster = Find("Comet")!;
        // Shimmer on the ground would be counted, too.
        CoreServices.Get<IShimmerService>()!.RevealGroundShimmer(false);
        MoveTo(poster.Transform.Position.WithY(0) + new Vector3(-1.2f, 0, -1));
        _play.StepFor(2);
        int before = Shimmers();
        _play.Hand.Tap(Play.PointOf(poster.Transform.FindBelow("Sheet")!.Object));
        _play.StepFor(2.5f);
        var picture = poster.Transform.FindBelow("Sheet")!.Object.Get<Renderer>()!.Material!.MainTexture!;
        Assert.Equal((5, "WhaleColour"), (Shimmers() - before, picture.Name));
        Assert.StartsWith("PuffCake", poster.PosterFX!.Name);

        _content.Write("asteroid/Posters/Pictures/Asteroid.asset.json", """{"type": "PosterPicture", "Pencil": "Textures/Posters/BoatPencil"}""");
        _play.Restart();
        StartIn("SaltmereBay", "Tansy");
        ReturnUntil(static () => Find("Comet") is not null && Find("Asteroid") is not null, "SaltmereBay", AreAllLoaded);
        Assert.Equal((true, false), (Find("Comet")!.IsGraffitied, Find("Asteroid")!.IsGraffitied));

        static bool AreAllLoaded() => Objects.FindActive<PosterInteractable>().Length == 4;
        static PosterInteractable? Find(string imageName) =>
            Array.Find(Objects.FindActive<PosterInteractable>(), poster => poster.ImageName == imageName);
        static int Shimmers() => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value;
    }

    [Fact]
    public void Cupcake_added_as_in_the_guide_appears_after_the_others()
    {
        _content.Follow("Add a cupcake or a poster", ("Moon", "Comet"), ("TrailOfStars", "TrailOfComets"));
        _content.Write("comet/Cupcakes/TrailOfComets.template.json", """{"name": "TrailOfComets", "template": "Cupcakes/TrailOfStars"}""");
        StartIn("SaltmereBay", "Tansy");
        var trails = new List<string>();
        for (int i = 0; i < 4; i++)
        {
            CreateCupcake();
            trails.Add(CollectCupcake());
        }
        Assert.Equal(4, trails.Distinct().Count());
        Assert.Contains(trails, static trail => trail.StartsWith("TrailOfComets", StringComparison.Ordinal));

        int newTrail = trails.FindIndex(static trail => trail.StartsWith("TrailOfComets", StringComparison.Ordinal));
        for (int i = 0; i <= newTrail; i++) CreateCupcake();
        _content.Write("asteroid/Cupcakes/More/Asteroid.asset.json", """{"type": "CupcakeData", "_cupcakePrefab": "Cupcakes/Petals", "_trailPrefab": "Cupcakes/TrailOfPetals"}""");
        _play.Restart();
        StartIn("SaltmereBay", "Tansy");
        Assert.StartsWith("TrailOfComets", CollectCupcake());

        void CreateCupcake()
        {
            CoreServices.Get<ICupcakeService>()!.CreateCupcake();
            _play.StepUntil(static () => Objects.FindActive<CupcakeController>().Any());
        }

        string CollectCupcake()
        {
            _play.StepUntil(static () => Objects.FindActive<CupcakeController>().Any());
            MoveTo(Objects.FindActive<CupcakeController>().Single().Transform.Position);
            _play.StepFor(1.5f);
            return Character!.GetCachedComponent<CharacterTrailController>()!.Transform.Child(0).Name;
        }
    }
}
