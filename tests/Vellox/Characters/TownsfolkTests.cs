using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Trotlings;
using Kestry.Vellox.Trotlings.Proxies;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>Those whom the child meets in the town.</summary>
public sealed class TownsfolkTests : IDisposable
{
    private readonly Play play = new();
    private readonly Transform tansy;
    private readonly NonPlayableTrotling neighbour;

    public TownsfolkTests()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(() => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        play.StepFor(1.5f);
        foreach (var narrator in Objects.FindActive<StageNarration>()) narrator.Enabled = false;       // nobody greets while she speaks
        tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Transform;
        neighbour = Everybody().MinBy(one => Vector3.Distance(one.Transform.Position, tansy.Position))!;
    }

    public void Dispose() => play.Dispose();

    private static NonPlayableTrotling[] Everybody() => [.. Objects.FindActive<NonPlayableTrotling>()];

    /// <summary>With head and bubble.</summary>
    private bool IsTalking
    {
        get
        {
            bool moves = neighbour.Get<CharacterAnimator>()!.MainAnimator!.Current(1).Is("Talking");
            return moves == neighbour.Object.InChildren<MarkerTarget>()!.IsMarkersActive && moves;
        }
    }

    [Fact]
    public void Who_comes_by_is_greeted_and_not_again_right_away()
    {
        play.StepFor(1);
        Assert.False(IsTalking);
        foreach (var other in Everybody().Except([neighbour])) other.Object.SetActive(false);        // they would be in the way, or talk themselves
        tansy.Object.Get<Navigator>()!.Destination = neighbour.Transform.Position + new Vector3(0.9f, 0, -0.9f);
        play.StepUntil(() => IsTalking, seconds: 4);
        play.StepUntil(() => !IsTalking, seconds: 5);
        neighbour.Interact();
        play.StepFor(0.5f);
        Assert.False(IsTalking);
        play.StepFor(5);
        neighbour.Interact();
        play.StepFor(0.5f);
        Assert.True(IsTalking);
    }

    [Theory, InlineData("silenced"), InlineData("hidden")]
    public void Who_is_cut_short_falls_silent_and_speaks_another_time(string how)
    {
        foreach (var other in Everybody().Except([neighbour])) other.Object.SetActive(false);        // who walks into things leaves some garbage
        neighbour.Interact();
        play.StepUntil(() => IsTalking, seconds: 1);
        Assert.Equal(0, Play.AllocatedBytes(() => play.Step(5)));
        if (how == "hidden") neighbour.Object.SetActive(false);
        VoiceoverManager.Instance.Stop();
        play.StepFor(0.5f);
        neighbour.Object.SetActive(true);
        Assert.False(IsTalking);
        play.StepFor(5);
        neighbour.Interact();
        play.StepUntil(() => IsTalking, seconds: 1);
        play.StepFor(0.3f);
        Assert.True(IsTalking);
    }

    [Fact]
    public void Who_is_given_another_voice_in_the_middle_of_a_line_falls_silent()
    {
        neighbour.Interact();
        play.StepUntil(() => IsTalking, seconds: 1);
        neighbour.SetVoice(new(Resources.Load<RandomVoiceoverVariants>("Voices/Greetings")!, isMale: true));
        play.StepFor(0.5f);
        Assert.False(IsTalking);
    }

    [Theory, InlineData("Greetings", "VO_GREETING_STAL_07", "Bread"), InlineData("InTheGarden", "VO_GARDEN_STAL_04", "Tea"), InlineData("InTheSky", "VO_SKY_STAL_05", "Balloon")]
    public void Over_the_head_is_a_picture_of_what_is_said(string lines, string line, string picture)
    {
        var voice = Resources.Load<RandomVoiceoverVariants>($"Voices/{lines}")!;
        var seen = new Dictionary<string, string>();
        for (int i = 0; i < 100; i++) seen[voice.GetNext("STAL")!.ResourceName] = voice.TopicImage!.Name;
        Assert.Equal((voice.Voiceovers.Count, picture), (seen.Count, seen[line]));

        var said = "";
        VoiceoverManager.VoiceoverStarted += now => said = now.Resource.ResourceName;
        neighbour.SetVoice(new(voice, isMale: true));
        neighbour.Interact();
        play.StepUntil(() => IsTalking, seconds: 1);
        var bubble = neighbour.Object.InChildren<MarkerTarget>()!.OnMarker!.InstantiatedVisual!;
        Assert.Equal(seen[said], bubble.Transform.FindBelow("Topic")!.Object.Need<Renderer>().Material!.Get<Texture>(Material.PropertyId("_MainTex"))?.Name);
    }

    [Fact]
    public void Wings_and_horns_are_put_on_and_dyed()
    {
        var mare = Everybody().Select(static one => one.Get<TrotlingBody>()!).First(static body => !body.IsMale);
        var ramp = Material.PropertyId("_ColorRampTex");
        mare.Apply(Resources.Load<TrotlingBodySettings>("Townsfolk/Looks/Lark")!);
        play.Step(5);
        var tips = mare.Object.InChildren<Wings>()!.WingTips!.Material!;
        Assert.Equal("SlateWhite", tips.Get<Texture>(ramp)?.Name);
        mare.Apply(Resources.Load<TrotlingBodySettings>("Townsfolk/Looks/Bluebell")!);
        play.Step(5);
        Assert.Equal("CreamHoney", mare.Object.InChildren<Horn>()!.Object.InChildren<Renderer>()!.Material!.Get<Texture>(ramp)?.Name);
        Objects.Destroy(mare.Object.InChildren<Horn>()!.Object.InParents<CharacterAttachment>()!.Object);          // whoever did that
        play.Step();
        mare.Apply(mare.CreateSettings());
        play.Step(5);
        Assert.NotNull(mare.Object.InChildren<Horn>());
    }

    [Fact]
    public void Four_are_at_the_market_also_when_they_are_called_twice_and_when_one_has_gone()
    {
        var market = Objects.FindFirst<TrotlingSpawner>()!;
        for (int call = 0; call < 2; call++)
        {
            market.Spawn();
            play.Step(5);
            Assert.Equal(4, market.Object.AllInChildren<TrotlingProxy>().Length);
            Objects.Destroy(market.Object.InChildren<TrotlingProxy>()!.Object);
            play.Step();
        }
    }

    [Theory, InlineData("an errand"), InlineData("a gift"), InlineData("the map")]
    public void Nobody_chats_while_the_child_is_busy(string with)
    {
        if (with == "the map") play.OpenMap();
        else if (with == "an errand") CoreServices.Get<IActivitiesService>()!.StartMission(new Errand());
        else
        {
            CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
            play.StepUntil(static () => CoreServices.Get<IShimmerPayoffService>() is { IsPayoffRunning: true });
        }
        neighbour.Interact();
        play.StepFor(0.5f);
        Assert.False(IsTalking);
    }

    [Fact]
    public void Everybody_looks_different_and_wears_one_mane_and_one_tail()
    {
        var looks = Everybody().Select(static one => one.Get<TrotlingBody>()!).ToArray();
        Assert.True(looks.Length > 8);
        Assert.All(looks.GroupBy(static body => body.IsMale), static group => Assert.True(group.Count() > 8 || group.Select(static body => body.Settings).Distinct().Count() == group.Count()));

        var body = neighbour.Get<TrotlingBody>()!;
        foreach (var dressed in (TrotlingBody[])[body, Objects.Copy(body)])
        {
            dressed.Apply(body.Settings!);
            play.StepFor(0.5f);
            Assert.Equal((1, 1), (dressed.Object.AllInChildren<Mane>().Length, dressed.Object.AllInChildren<Tail>().Length));
        }
    }

    private sealed class Errand : IActivity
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
