using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Trotlings;
using Kestry.Vellox.Trotlings.Proxies;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>The NPCs that the player meets in the town.</summary>
[Trait("Process", "4")]
public sealed class TownsfolkTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Transform _tansy;
    private readonly NonPlayableTrotling _npc;

    public TownsfolkTests()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.StepFor(1.5f);
        // NPCs do not greet while the narrator is speaking.
        foreach (var narrator in Objects.FindActive<StageNarration>()) narrator.Enabled = false;
        _tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Transform;
        _npc = AllNPCs().MinBy(candidate => Vector3.Distance(candidate.Transform.Position, _tansy.Position))!;
    }

    public void Dispose() => _play.Dispose();

    private static NonPlayableTrotling[] AllNPCs() => [.. Objects.FindActive<NonPlayableTrotling>()];

    /// <summary>True if the NPC plays the animation and shows the speech bubble.</summary>
    private bool IsTalking
    {
        get
        {
            bool isAnimated = _npc.Get<CharacterAnimator>()!.MainAnimator!.Current(1).Is("Talking");
            return isAnimated == _npc.Object.InChildren<MarkerTarget>()!.IsMarkersActive && isAnimated;
        }
    }

    [Fact]
    public void Player_who_meets_many_NPCs_hears_each_greeting_once_before_one_returns()
    {
        var greetings = new List<string>();
        VoiceoverManager.VoiceoverStarted += started =>
        {
            if (started.IsPlaying) greetings.Add(started.Resource.Name[^2..]);
        };
        for (int i = 0; greetings.Count < 16; i++)
        {
            var everyone = AllNPCs();
            everyone[i % everyone.Length].Interact();
            _play.StepFor(1, delta: 0.1f);
        }
        Assert.Distinct(greetings);
    }

    [Fact]
    public void NPC_greets_the_player_character_once_per_cooldown()
    {
        _play.StepFor(1);
        Assert.False(IsTalking);
        // Other NPCs could be in the way, or speak themselves.
        foreach (var other in AllNPCs().Except([_npc])) other.Object.SetActive(false);
        _tansy.Object.Get<Navigator>()!.Destination = _npc.Transform.Position + new Vector3(0.9f, 0, -0.9f);
        _play.StepUntil(() => IsTalking, seconds: 4);
        _play.StepUntil(() => !IsTalking, seconds: 5);
        _npc.Interact();
        _play.StepFor(0.5f);
        Assert.False(IsTalking);
        _play.StepFor(5);
        _npc.Interact();
        _play.StepFor(0.5f);
        Assert.True(IsTalking);
    }

    [Fact]
    public void NPC_beside_the_player_character_speaks_again_after_a_tap()
    {
        foreach (var other in AllNPCs().Except([_npc])) other.Object.SetActive(false);
        Objects.Find("Things")!.SetActive(false);           // a prop in front of the NPC would receive the tap
        var character = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
        var navigator = character.GetCachedComponent<ICharacterNavigator>()!;
        navigator.SetPosition(_npc.Transform.Position + new Vector3(1.5f, 0, 0));
        _play.StepUntil(() => IsTalking, seconds: 4);
        _play.StepFor(8);
        Assert.False(IsTalking);
        _play.Hand.Tap(Play.PointOf(_npc.Transform.FindBelow("Body")!.Object));
        _play.StepUntil(() => IsTalking, seconds: 1);
        Assert.False(navigator.Agent!.HasPath);             // the tap did not reach the ground

        Navigation.Nearest(_npc.Transform.Position + new Vector3(8, 0, 0), 20, Navigation.AllAreas, out var away);
        navigator.SetDestination(away.Point, overrideControlLock: false);
        _play.StepFor(0.1f);
        _play.Hand.Tap(Play.PointOf(_npc.Transform.FindBelow("Body")!.Object));
        _play.StepFor(4);                                   // the character comes back instead of walking on
        Assert.InRange(Vector3.Distance(navigator.SceneObject!.Transform.Position, _npc.Transform.Position), 0, 2.5f);
    }

    [Fact]
    public void Tap_on_a_distant_NPC_leads_there_and_does_not_reach_the_stall_behind_it()
    {
        foreach (var other in AllNPCs().Except([_npc])) other.Object.SetActive(false);
        var navigator = CharacterUtilities.ActiveNavigator!;
        navigator.SetPosition(new(-2.9f, 0, -11.1f));
        _npc.Transform.Position = new(-6, 0, -10.5f);
        _play.StepFor(2);
        int reactions = 0;
        Objects.Find("FruitStall(Clone)")!.Need<Props.Prop>().TouchBegan += _ => reactions++;
        _play.Hand.Tap(Play.PointOf(_npc.Transform.FindBelow("Body")!.Object));
        Assert.Equal((0, true), (reactions, navigator.Agent!.HasPath));
    }

    /// <summary>The player character must not run after the NPC.</summary>
    [Fact]
    public void Player_can_drum_on_a_bush_while_an_NPC_strolls_past()
    {
        const int Taps = 8;
        foreach (var other in AllNPCs().Except([_npc])) other.Object.SetActive(false);
        var navigator = CharacterUtilities.ActiveNavigator!;
        var bush = Objects.Find("BushHoney(Clone)")!;
        var position = bush.Transform.Position;
        navigator.SetPosition(position + new Vector3(-3.5f, 0, -2.5f));
        _npc.Transform.Position = position + new Vector3(6, 0, 0);
        _play.StepFor(2);
        int reactions = 0;
        bush.Need<Props.Prop>().TouchBegan += _ => reactions++;
        var point = Play.PointOf(bush);
        for (int i = 0; i < Taps; i++)
        {
            _npc.Transform.Position = position + new Vector3(2 - 0.5f * i, 0, -1.2f);
            _play.Hand.Tap(point);
            _play.StepFor(0.3f);
        }
        Assert.Equal((Taps, false), (reactions, navigator.Agent!.HasPath));
    }

    [Theory, InlineData("silenced"), InlineData("hidden")]
    public void NPC_can_speak_again_after_its_voiceover_was_stopped(string how)
    {
        // Collisions of other NPCs allocate memory.
        foreach (var other in AllNPCs().Except([_npc])) other.Object.SetActive(false);
        _npc.Interact();
        _play.StepUntil(() => IsTalking, seconds: 1);
        Assert.Equal(0, Play.AllocatedBytes(() => _play.Step(5)));
        if (how == "hidden") _npc.Object.SetActive(false);
        VoiceoverManager.Instance.Stop();
        _play.StepFor(0.5f);
        _npc.Object.SetActive(true);
        Assert.False(IsTalking);
        _play.StepFor(5);
        _npc.Interact();
        _play.StepUntil(() => IsTalking, seconds: 1);
        _play.StepFor(0.3f);
        Assert.True(IsTalking);
    }

    [Fact]
    public void Changing_the_voice_of_an_NPC_stops_its_voiceover()
    {
        _npc.Interact();
        _play.StepUntil(() => IsTalking, seconds: 1);
        _npc.SetVoice(new(Resources.Load<RandomVoiceoverVariants>("Voices/Greetings")!, isMale: true));
        _play.StepFor(0.5f);
        Assert.False(IsTalking);
    }

    [Theory, InlineData("Greetings", "VO_GREETING_STAL_07", "Bread"), InlineData("InTheGarden", "VO_GARDEN_STAL_04", "Tea"), InlineData("InTheSky", "VO_SKY_STAL_05", "Balloon")]
    public void Speech_bubble_shows_the_topic_of_the_voiceover(string collection, string voiceover, string image)
    {
        var voice = Resources.Load<RandomVoiceoverVariants>($"Voices/{collection}")!;
        var topics = new Dictionary<string, string>();
        for (int i = 0; i < 100; i++) topics[voice.GetNext("STAL")!.ResourceName] = voice.TopicImage!.Name;
        Assert.Equal((voice.Voiceovers.Count, image), (topics.Count, topics[voiceover]));

        var playedVoiceover = "";
        VoiceoverManager.VoiceoverStarted += started => playedVoiceover = started.Resource.ResourceName;
        _npc.SetVoice(new(voice, isMale: true));
        _npc.Interact();
        _play.StepUntil(() => IsTalking, seconds: 1);
        var bubble = _npc.Object.InChildren<MarkerTarget>()!.OnMarker!.InstantiatedVisual!;
        var topic = bubble.Transform.FindBelow("Topic")!.Object.Need<Renderer>().Material!;
        Assert.Equal(topics[playedVoiceover], topic.Get<Texture>(Material.PropertyId("_MainTex"))?.Name);
    }

    [Fact]
    public void Speech_bubble_without_a_topic_does_not_show_the_previous_one()
    {
        var emotes = _npc.Get<TrotlingEmotes>()!;
        var bubble = _npc.Object.InChildren<MarkerTarget>()!.OnMarker!.InstantiatedVisual!;
        var image = bubble.Transform.FindBelow("Topic")!.Object.Need<Renderer>().Material!;
        var initial = image.Get<Texture>(Material.PropertyId("_MainTex"));
        emotes.ShowSpeechBubble(new Texture(1, 1) { Name = "Bread" });
        Assert.Equal("Bread", image.Get<Texture>(Material.PropertyId("_MainTex"))?.Name);
        emotes.ShowSpeechBubble();
        Assert.Equal(initial, image.Get<Texture>(Material.PropertyId("_MainTex")));
    }

    [Fact]
    public void NPC_appearance_settings_replace_wings_and_horns_and_their_colours()
    {
        var bodies = AllNPCs().Select(static candidate => candidate.Get<TrotlingBody>()!);
        var mare = bodies.First(static body => !body.IsMale);
        var ramp = Material.PropertyId("_ColorRampTex");
        mare.Apply(Resources.Load<TrotlingBodySettings>("Townsfolk/Looks/Lark")!);
        _play.Step(5);
        var tips = mare.Object.InChildren<Wings>()!.WingTips!.Material!;
        Assert.Equal("SlateWhite", tips.Get<Texture>(ramp)?.Name);
        mare.Apply(Resources.Load<TrotlingBodySettings>("Townsfolk/Looks/Bluebell")!);
        _play.Step(5);
        var horn = mare.Object.InChildren<Horn>()!.Object;
        Assert.Equal("CreamHoney", horn.InChildren<Renderer>()!.Material!.Get<Texture>(ramp)?.Name);
        // As if other code had destroyed the horn.
        Objects.Destroy(horn.InParents<CharacterAttachment>()!.Object);
        _play.Step();
        mare.Apply(mare.CreateSettings());
        _play.Step(5);
        Assert.NotNull(mare.Object.InChildren<Horn>());
    }

    [Fact]
    public void Spawner_replaces_missing_NPCs_and_creates_no_duplicates()
    {
        var spawner = Objects.FindFirst<TrotlingSpawner>()!;
        for (int i = 0; i < 2; i++)
        {
            spawner.Spawn();
            _play.Step(5);
            Assert.Equal(4, spawner.Object.AllInChildren<TrotlingProxy>().Length);
            Objects.Destroy(spawner.Object.InChildren<TrotlingProxy>()!.Object);
            _play.Step();
        }
    }

    [Theory, InlineData("an errand"), InlineData("a gift"), InlineData("the map")]
    public void NPCs_do_not_speak_while_the_player_is_busy(string activity)
    {
        if (activity == "the map") _play.OpenMap();
        else if (activity == "an errand") CoreServices.Get<IActivitiesService>()!.StartMission(new FakeActivity());
        else
        {
            CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
            _play.StepUntil(static () => CoreServices.Get<IShimmerPayoffService>() is { IsPayoffRunning: true });
        }
        _npc.Interact();
        _play.StepFor(0.5f);
        Assert.False(IsTalking);
    }

    [Fact]
    public void NPCs_look_different_and_have_one_mane_and_one_tail()
    {
        var bodies = AllNPCs().Select(static candidate => candidate.Get<TrotlingBody>()!).ToArray();
        Assert.True(bodies.Length > 8);
        Assert.All(bodies.GroupBy(static body => body.IsMale), static group =>
        {
            int lookCount = group.Select(static body => body.Settings).Distinct().Count();
            Assert.True(group.Count() > 8 || lookCount == group.Count());
        });

        var body = _npc.Get<TrotlingBody>()!;
        foreach (var target in (TrotlingBody[])[body, Objects.Copy(body)])
        {
            target.Apply(body.Settings!);
            _play.StepFor(0.5f);
            int maneCount = target.Object.AllInChildren<Mane>().Length;
            int tailCount = target.Object.AllInChildren<Tail>().Length;
            Assert.Equal((1, 1), (maneCount, tailCount));
        }
    }

    private sealed class FakeActivity : IActivity
    {
        public bool IsActive { get; set; }
        public void PauseActivity() { }
        public void CleanupActivity() { }
        public void DisableActivity() { }
        public void EnableActivity() { }
        public void SetActivityVisibility(bool shown) { }
        public void ResumeActivity() { }
    }
}
