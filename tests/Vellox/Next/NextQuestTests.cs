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

/// <summary>One more of each thing that there is to do, as "src/Vellox/README.md" has others add it, met by a child.</summary>
[Trait("Length", "Medium")]
public sealed class NextQuestTests : IDisposable
{
    private const int Visits = 40;                           // what is new comes by chance

    private readonly TestContent content = new TestContent().IncludeGameContent();
    private readonly Play play = new();
    private readonly List<string> said = [];

    public NextQuestTests() => VoiceoverManager.VoiceoverStarted += line =>
    {
        if (line.IsPlaying) said.Add(line.Resource.ResourceName);
    };

    public void Dispose()
    {
        using (content) play.Dispose();                     // it tells of errors
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;

    private void StartIn(string place, string friend)
    {
        play.StartIn(place);
        if (Friend is null) play.Tap(friend);
        play.StepUntil(() => Friend?.ID == friend);
    }

    /// <summary>Comes back until it is the new one's turn.</summary>
    private void ReturnUntil(Func<bool> hasCome, string place, Func<bool> isReady)
    {
        for (int visit = 1; visit <= Visits; visit++)
        {
            play.StepUntil(isReady, seconds: 20);
            if (hasCome()) return;
            play.GoStraightTo("Garden");
            play.GoStraightTo(place);
        }
        Assert.Fail($"it has not come on {Visits} visits");
    }

    private void GoTo(Vector3 place)
    {
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place);
        play.Step(3);
    }

    private void GoTo(ActivityMissionNPCSpotHandler asker)
    {
        var there = asker.NPCSpot!.NpcReference!;
        GoTo(there.Position + there.Forward * 1.3f);
    }

    private void Ask(ActivityMissionNPCSpotHandler asker)
    {
        GoTo(asker);
        play.StepUntil(static () => Activities.IsMissionActive && !CharacterUtilities.IsControlsLocked, seconds: 8);
        Assert.Contains(said, static line => line.StartsWith("VO_LOST_DRAGON_", StringComparison.Ordinal));
        play.Step(2);
    }

    private void FollowQuests()
    {
        var spoken = Directory.CreateDirectory($"{content.Path}/spoken/Audio/VO/en").FullName;
        File.Copy($"{content.Path}/quests/Audio/VO/en/VO_LOST_GLIDER_MARE.ogg", $"{spoken}/VO_LOST_DRAGON_MARE.ogg");
        content.Follow("Lost and gathered", ("Kite", "Dragon"));
    }

    [Fact]
    public void Something_new_is_lost_asked_for_by_its_own_name_and_brought_back()
    {
        FollowQuests();
        StartIn("Beach", "Tansy");
        TreasureHuntNpcSpotHandler? giver = null;
        ReturnUntil(() => (giver = Array.Find(Givers(), static giver => giver.AssociatedItem!.Name.StartsWith("Dragon", StringComparison.Ordinal))) is not null, "Beach", static () => Givers().Length == 2);
        Ask(giver!);
        var item = giver!.AssociatedItem!;
        GoTo(item.Transform.Position + new Vector3(0.5f, 0, 0));
        play.StepUntil(() => item.Transform.IsChildOf(Friend!.SceneObject!.Transform), seconds: 2);
        GoTo(giver);
        play.StepUntil(static () => !Activities.IsMissionActive, seconds: 8);
        Assert.Contains(said, static line => line.StartsWith("VO_LOST_THANKS_", StringComparison.Ordinal));

        static TreasureHuntNpcSpotHandler[] Givers() => [.. Objects.FindActive<TreasureHuntNpcSpotHandler>().Where(static giver => giver.AssociatedItem is not null)];
    }

    [Fact]
    public void Something_new_is_gathered_where_nobody_wanted_anything_before()
    {
        FollowQuests();
        StartIn("Beach", "Tansy");
        play.StepUntil(static () => Objects.FindActive<GatherNpcSpotHandler>().Any(), seconds: 20);
        var asker = Objects.FindActive<GatherNpcSpotHandler>().Single();
        Ask(asker);
        for (int found = 0; found < 2; found++)
        {
            GoTo(Objects.FindActive<GatherItemController>().First(static item => item.Transform.FindBelow("Touch")!.Object.ActiveSelf).Transform.Position);
            play.StepFor(1);
        }
        play.StepUntil(() => asker.IsActivityStarted, seconds: 3);
        GoTo(asker);
        play.StepUntil(static () => !Activities.IsMissionActive, seconds: 9);
        Assert.Contains(said, static line => line.StartsWith("VO_LOST_THANKS_", StringComparison.Ordinal));
    }

    [Fact]
    public void A_new_vase_is_broken_and_made_whole()
    {
        content.Follow("Trails", ("Kettle", "Samovar"));
        StartIn("SaltmereBay", "Tansy");
        ReturnUntil(static () => Skill().CurrentStartPoint!.Name.StartsWith("Samovar", StringComparison.Ordinal), "SaltmereBay", static () => Skill().CurrentStartPoint is not null);
        GoTo(Skill().CurrentStartPoint!.Spot!.Transform.Position + new Vector3(0, 0, -1.2f));
        play.StepUntil(static () => Skill().FollowPath!.IsActive, seconds: 9);
        play.Lead(static () => Skill().FollowPath!.FirstShowingCheckpoint is { Object.ActiveInHierarchy: true } next ? next.Transform.Position : null, until: static () => !Skill().IsActive);
        Assert.Contains(said, static line => line.StartsWith("VO_VASE_THANKS_", StringComparison.Ordinal));

        static TansySkillActivityManager Skill() => (TansySkillActivityManager)Activities.GetActivity(TansySkillActivityManager.ActivityID)!;
    }

    [Fact]
    public void Somebody_new_is_stuck_in_the_hay_and_freed()
    {
        content.Follow("Trails", ("Mouse", "Vole"));
        StartIn("Beach", "Garrow");
        ReturnUntil(() =>
        {
            GoTo(Rescue().NPC!.Transform.Position + new Vector3(0, 0, -1.2f));
            play.StepUntil(static () => Rescue().FollowPath!.IsActive, seconds: 6);
            return Rescue().StuckCritter!.Name.StartsWith("Vole", StringComparison.Ordinal);
        }, "Beach", static () => Rescue() is { CurrentStartPoint: not null, NPC.ActiveInHierarchy: true });
        play.StepUntil(() =>
        {
            Friend!.GetCachedComponent<ICharacterNavigator>()!.SetDestination(Rescue().NPC!.Transform.Position, overrideControlLock: false);
            return !Rescue().CanCritterMove;
        }, seconds: 30);
        Assert.True(Rescue().StuckCritter!.ActiveInHierarchy);
        play.StepUntil(static () => !Rescue().IsActive, seconds: 9);

        static CritterRescueActivityManager Rescue() => (CritterRescueActivityManager)Activities.GetActivity(nameof(CritterRescueActivityManager))!;
    }

    [Fact]
    public void A_new_poster_pays_and_keeps_its_colours_when_the_next_one_comes()
    {
        content.Follow("Cupcakes and posters", ("Moon", "Comet"));
        StartIn("SaltmereBay", "Tansy");
        ReturnUntil(static () => Find("Comet") is not null, "SaltmereBay", HaveCome);
        var picture = Find("Comet")!;
        CoreServices.Get<IShimmerService>()!.RevealGroundShimmer(false);           // what lies about would be counted, too
        GoTo(picture.Transform.Position.WithY(0) + new Vector3(-1.2f, 0, -1));
        play.StepFor(2);
        int before = Shimmers();
        play.Hand.Tap(Play.PointOf(picture.Transform.Find("Sheet")!.Object));
        play.StepFor(2.5f);
        Assert.Equal((5, "WhaleColour"), (Shimmers() - before, picture.Transform.Find("Sheet")!.Object.Get<Renderer>()!.Material!.MainTexture!.Name));
        Assert.StartsWith("PuffCake", picture.PosterFX!.Name);

        content.Write("asteroid/Posters/Pictures/Asteroid.asset.json", """{"type": "PosterPicture", "Pencil": "Textures/Posters/BoatPencil"}""");
        play.Restart();
        StartIn("SaltmereBay", "Tansy");
        ReturnUntil(static () => Find("Comet") is not null && Find("Asteroid") is not null, "SaltmereBay", HaveCome);
        Assert.Equal((true, false), (Find("Comet")!.IsGraffitied, Find("Asteroid")!.IsGraffitied));

        static bool HaveCome() => Objects.FindActive<PosterInteractable>().Length == 4;
        static PosterInteractable? Find(string picture) => Array.Find(Objects.FindActive<PosterInteractable>(), poster => poster.ImageName == picture);
        static int Shimmers() => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value;
    }

    [Fact]
    public void A_new_cupcake_comes_after_the_others_and_lies_there_still_when_the_next_one_comes()
    {
        content.Follow("Cupcakes and posters", ("Moon", "Comet"), ("TrailOfStars", "TrailOfComets"));
        content.Write("comet/Cupcakes/TrailOfComets.template.json", """{"name": "TrailOfComets", "template": "Cupcakes/TrailOfStars"}""");
        StartIn("SaltmereBay", "Tansy");
        var trails = new List<string>();
        for (int kind = 0; kind < 4; kind++)
        {
            Lay();
            trails.Add(Eat());
        }
        Assert.Equal(4, trails.Distinct().Count());
        Assert.Contains(trails, static trail => trail.StartsWith("TrailOfComets", StringComparison.Ordinal));

        for (int kind = 0; kind <= trails.FindIndex(static trail => trail.StartsWith("TrailOfComets", StringComparison.Ordinal)); kind++) Lay();
        content.Write("asteroid/Cupcakes/More/Asteroid.asset.json", """{"type": "CupcakeData", "_cupcakePrefab": "Cupcakes/Petals", "_trailPrefab": "Cupcakes/TrailOfPetals"}""");
        play.Restart();
        StartIn("SaltmereBay", "Tansy");
        Assert.StartsWith("TrailOfComets", Eat());

        void Lay()
        {
            CoreServices.Get<ICupcakeService>()!.CreateCupcake();
            play.StepUntil(static () => Objects.FindActive<CupcakeController>().Any());
        }

        string Eat()
        {
            play.StepUntil(static () => Objects.FindActive<CupcakeController>().Any());
            GoTo(Objects.FindActive<CupcakeController>().Single().Transform.Position);
            play.StepFor(1.5f);
            return Friend!.GetCachedComponent<CharacterTrailController>()!.Transform.Child(0).Name;
        }
    }
}
