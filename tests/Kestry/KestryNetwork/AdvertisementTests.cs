using Kestry.Advertisements;
using Kestry.Configurations;
using Kestry.Ntp;
using Kestry.Saving;
using Kestry.Tests.Frame.Flow;
using Kestry.TouchInput;

namespace Kestry.Tests.Network;

/// <summary>
/// Does as its script says, a letter for each time it is asked: y for yes, n for no, x for a fault before it has begun and f for one after that. A dash
/// says nothing at all.
/// </summary>
public abstract class ScriptedService : AdWrapper
{
    public Queue<char> Script { get; } = [];

    public sealed class Document : AdWrapperConfiguration
    {
        public string File { get; set; } = "";
        public override string Key => File;
    }

    public sealed class Handler : AdHandler
    {
        protected override void LoadRewardedAd(string id) => LoadInterstitialAd(id);

        protected override void LoadInterstitialAd(string id)
        {
            if (Next() is not { } answer) return;
            if (answer) CacheSuccess("");
            else CacheFailed("");
        }

        protected override void CallService()
        {
            base.CallService();
            if (Next() is not { } answer) return;
            if (!answer) AdShowFailed(AdRewardInfo.RewardResult.None);
            else
            {
                Service!.Listener.SendServiceStatus(AdvertisementServiceStatus.AdDisplayed);
                AdShowSuccess(AdRewardInfo.RewardResult.None);
            }
        }

        private bool? Next() => ((ScriptedService)Service!.Advertisement).Script.TryDequeue(out char answer) && answer != '-'
            ? answer == 'f' ? throw new InvalidOperationException("on purpose") : answer == 'y' : null;
    }

    public override AdWrapperConfiguration GetWrapperConfiguration()
    {
        var document = DynamicConfiguration.Create<Document>();
        document.File = ModuleKey;
        return document;
    }

    public override void CreateInstance()
    {
        if (Script.TryPeek(out char next) && next == 'x')
        {
            Script.Dequeue();
            throw new InvalidOperationException("on purpose");
        }
        GetHandlerInstance<Handler>();
    }

    public override bool? IsInterstitialLoaded(AdConfig.AdEntry entry) => null;
    public override bool? IsRewardAdLoaded(AdConfig.AdEntry entry) => null;

    public override void Initialize()
    {
        base.Initialize();
        if (Initialized) SetInitComplete();
    }
}

public sealed class FirstService : ScriptedService;
public sealed class SecondService : ScriptedService;

/// <summary>Only starts with a whole list of ids.</summary>
public sealed class KeyedService : ScriptedService
{
    public override bool IsValidSDKKey()
    {
        LoadMasterKey();
        return MasterKey!.SecuritySignMatch() && MasterKey.AppKeys.Contains("toy.1");
    }
}

public sealed class AdvertisementTests : IDisposable
{
    private readonly List<string> _heard = [];
    private FlowFixture _stage = null!;

    public void Dispose() => _stage.Dispose();

    private void Begin(string first, string second = "", int frequency = 1)
    {
        var offer = $$"""
            {"Enabled": true, "InterstitialsFirstRun": true, "Locations": [
                {"Location": "EnterZone", "Type": "Interstitial", "Enabled": true, "PaidFrequency": {{frequency}}},
                {"Location": "Chest", "Type": "Reward", "Enabled": true, "PaidFrequency": 1, "MaxAdsPerDay": 2}]}
            """;
        _stage = new(files: new()
        {
            ["Configs/AdvertisementHelper"] = """{"Enabled": true, "ListOfAdServices": ["First", "Unknown", "Second"], "CooldownIntervals": {}}""", ["Configs/FIRST"] = offer, ["Configs/SECOND"] = offer
        });
        DataServerClient.IsOffline = true;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        _stage.Launch();
        // Their documents come before that of the whole.
        AdWrapper.RegisterService<FirstService>("FIRST");
        if (second.Length > 0) AdWrapper.RegisterService<SecondService>("Second");
        AdvertisementHelper.Initialize();
        Write<FirstService>(first);
        Write<SecondService>(second);
        AdvertisementHelper.OnPreloadResult += (isReady, place) => _heard.Add($"{place} {(isReady ? "is ready" : "has nothing")}");
        AdvertisementHelper.OnAdSuccess += () => _heard.Add("shown");
        AdvertisementHelper.OnAdFailure += () => _heard.Add("not shown");
        AdvertisementHelper.OnAdResult += () => _heard.Add("over");
    }

    private static void Write<T>(string script) where T : ScriptedService
    {
        foreach (char answer in script) ((T)AdvertisementHelper.GetAdWrapper<T>()!).Script.Enqueue(answer);
    }

    private string Take()
    {
        var heard = string.Join(", ", _heard);
        _heard.Clear();
        return heard;
    }

    [Theory]
    [InlineData("y", "", "EnterZone is ready"), InlineData("n", "", "EnterZone has nothing"), InlineData("n", "y", "EnterZone is ready"), InlineData("n", "n", "EnterZone has nothing")]
    [InlineData("-", "y", "EnterZone is ready"), InlineData("-", "-", "EnterZone has nothing")]
    public void Each_question_gets_one_answer_however_many_services_are_asked(string first, string second, string expected)
    {
        Begin(first, second);
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        Assert.Empty(_heard);
        _stage.Play.StepFor(25, 0.1f);
        Assert.Equal(expected, Take());
        AdvertisementHelper.PreloadAdvertisement("Elsewhere", false);
        Assert.Equal("Elsewhere has nothing", Take());       // within the call: nobody waits for nothing
    }

    [Theory]
    [InlineData("y", "", "shown, over"), InlineData("n", "y", "shown, over"), InlineData("-", "y", "shown, over"), InlineData("n", "n", "not shown, over")]
    public void What_is_to_be_shown_is_shown_by_whoever_can(string first, string second, string expected)
    {
        Begin(first, second);
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _stage.Play.StepFor(25, 0.1f);
        Assert.Equal(expected, Take());
    }

    [Fact]
    public void Each_third_visit_shows_something()
    {
        Begin("yyyy", frequency: 3);
        var visits = "";
        for (int visit = 1; visit <= 7; visit++)
        {
            AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
            _stage.Play.StepFor(1, 0.1f);
            if (Take() == "EnterZone is ready") AdvertisementHelper.ShowAdvertisement("EnterZone");
            _stage.Play.StepFor(1, 0.1f);
            visits += Take() == "shown, over" ? "!" : ".";
        }
        Assert.Equal("..!..!.", visits);
        Assert.Equal(7, SaveManager.Instance.Load("EnterZone", 0));
    }

    [Fact]
    public void Requests_wait_their_turn_and_belong_to_the_screen_that_asked()
    {
        Begin("yyy");
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        Assert.Empty(_heard);
        _stage.Trigger("B");
        _stage.Settle();
        Assert.Equal("shown, over, not shown, over, EnterZone is ready", Take());
    }

    [Theory, InlineData(true), InlineData(false)]
    public void What_a_place_asks_for_comes_before_what_a_service_gets_ready_by_itself(bool isFound)
    {
        Begin("---yy");
        var service = AdvertisementHelper.GetAdWrapper<FirstService>()!;
        service.PreloadService(isReady => _heard.Add($"by itself {isReady}"));
        _stage.Play.Step(2);
        var source = Objects.FindActive<AdHandler>().Single();
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        _stage.Play.Step(2);
        if (isFound) source.CacheSuccess("");                // too late
        else source.CacheFailed("");
        service.PreloadService(isReady => _heard.Add($"by itself {isReady}"));
        _stage.Play.StepFor(5, 0.1f);
        Assert.Equal("by itself False, by itself False", Take());
        _stage.Play.StepFor(10, 0.1f);
        Assert.Equal("EnterZone has nothing", Take());
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _stage.Play.StepFor(12, 0.1f);
        Assert.Equal("not shown, over", Take());
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _stage.Play.StepFor(1, 0.1f);
        Assert.Equal("EnterZone is ready, shown, over", Take());
    }

    [Fact]
    public void What_is_given_up_before_it_has_begun_never_begins()
    {
        Begin("yy");
        var service = (ScriptedService)AdvertisementHelper.GetAdWrapper<FirstService>()!;
        for (int i = 0; i < 2; i++) service.PreloadService(isReady => _heard.Add($"by itself {isReady}"));
        _stage.Play.Step(3);
        Assert.Equal(("by itself False, by itself True", 1), (Take(), service.Script.Count));
    }

    [Fact]
    public void A_listener_that_fails_keeps_nobody_from_the_next_one()
    {
        Begin("yyyy");
        _stage.Play.ExpectErrors();
        AdvertisementHelper.OnPreloadResult += static (_, _) => throw new InvalidOperationException("on purpose");
        AdvertisementHelper.OnAdSuccess += static () => throw new InvalidOperationException("on purpose");
        AdvertisementHelper.OnAdFailure += static () => throw new InvalidOperationException("on purpose");
        AdvertisementHelper.CanShowAdvertisements = static () => throw new InvalidOperationException("on purpose");
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        Assert.Equal("not shown, over", Take());
        AdvertisementHelper.CanShowAdvertisements = static () => true;
        for (int visit = 0; visit < 2; visit++)
        {
            AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
            AdvertisementHelper.ShowAdvertisement("EnterZone");
            AdvertisementHelper.ShowAdvertisement("Elsewhere");
            _stage.Play.StepFor(1, 0.1f);
            Assert.Equal("EnterZone is ready, shown, over, not shown, over", Take());
        }
    }

    [Fact]
    public void A_service_that_fails_once_ends_nothing()
    {
        Begin("xfyxfy");
        _stage.Play.ExpectErrors();
        for (int visit = 0; visit < 3; visit++) AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        for (int visit = 0; visit < 3; visit++) AdvertisementHelper.ShowAdvertisement("EnterZone");
        _stage.Play.StepFor(2, 0.1f);
        Assert.Equal("EnterZone has nothing, EnterZone has nothing, EnterZone is ready, not shown, over, not shown, over, shown, over", Take());
    }

    [Theory, InlineData("y", "shown"), InlineData("n", "not shown")]
    public void Whoever_hears_how_it_went_can_have_the_next_one_got_ready(string script, string told)
    {
        Begin(script + "yy");
        AdvertisementHelper.OnAdSuccess += GetNextReady;
        AdvertisementHelper.OnAdFailure += GetNextReady;
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _stage.Play.StepFor(1, 0.1f);
        Assert.Equal($"{told}, over, next True", Take());

        void GetNextReady() => AdvertisementHelper.PreloadService("First", isReady => _heard.Add($"next {isReady}"));
    }

    [Theory, InlineData(true, "EnterZone"), InlineData(true, "Nowhere"), InlineData(false, "EnterZone")]
    public void Who_asks_again_on_hearing_a_no_holds_nobody_up(bool isEnabled, string place)
    {
        Begin("nnny");
        if (!isEnabled) AdvertisementHelper.Configuration.LoadFromJsonString("""{"Enabled": false}""");
        AdvertisementHelper.OnPreloadResult += AskAgain;
        AdvertisementHelper.PreloadAdvertisement(place, false);
        _stage.Play.Step(20);
        Assert.Equal(isEnabled && place == "EnterZone", Take().EndsWith("EnterZone is ready", StringComparison.Ordinal));

        static void AskAgain(bool isReady, string place)
        {
            if (!isReady) AdvertisementHelper.PreloadAdvertisement(place, false);
        }
    }

    [Fact]
    public void A_parent_who_wants_none_sees_none()
    {
        Begin("yy");
        AdvertisementHelper.AreAdvertisementsEnabled = false;
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _stage.Play.StepFor(1, 0.1f);
        Assert.Equal("EnterZone has nothing, not shown, over", Take());
    }

    [Fact]
    public void Rewards_are_used_up_until_the_next_day()
    {
        Begin(new('y', 20));
        AdvertisementHelper.OnRewardPreloadResult += (isReady, place) => _heard.Add($"{place} {(isReady ? "is ready" : "has nothing")}");
        foreach (var (hours, expected) in ((int, string)[])[(0, "Chest is ready, shown, over"), (12, "Chest is ready, shown, over"), (23, "Chest has nothing, not shown, over"), (25, "Chest is ready, shown, over"),
            (26, "Chest is ready, shown, over"), (-9000, "Chest is ready, shown, over")])                 // the last one: the clock was a year ahead
        {
            ValidatedTime.UtcTime = new DateTime(2031, 1, 31, 0, 0, 0, DateTimeKind.Utc).AddHours(hours);
            AdvertisementHelper.PreloadRewardAdvertisement("Chest", false);
            AdvertisementHelper.ShowRewardAdvertisement("Chest", false);
            _stage.Play.StepFor(1, 0.1f);
            Assert.Equal(expected, Take());
        }
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_service_that_fails_keeps_no_other_from_getting_ready(bool again)
    {
        Begin("x", "y");
        _stage.Play.ExpectErrors();
        if (again) AdvertisementHelper.RefreshCache();
        else AdvertisementHelper.PreloadAllServices();
        Assert.False(AdvertisementHelper.GetAdServiceFromName("FIRST")!.Listener.RefreshRequested);
        _stage.Play.StepFor(1);
        Assert.Equal("EnterZone", AdvertisementHelper.GetAdWrapper<SecondService>()!.CachedAd.Location);
    }

    [Theory, InlineData("true"), InlineData("false")]
    public void Nobody_waits_for_a_service_that_is_switched_off(string first)
    {
        _stage = new(files: new()
        {
            ["Configs/AdvertisementHelper"] = """{"ListOfAdServices": ["First", "Second"]}""", ["Configs/FIRST"] = $$"""{"Enabled": {{first}}}""", ["Configs/SECOND"] = """{"Enabled": false}"""
        });
        DataServerClient.IsOffline = true;
        AdvertisementHelper.AdvertisementsReady += () => _heard.Add("ready");
        AdWrapper.RegisterService<FirstService>("FIRST");
        AdWrapper.RegisterService<SecondService>("SECOND");
        AdvertisementHelper.Initialize();
        Assert.Equal("ready", Take());
    }

    [Theory, InlineData("toy.2", true), InlineData("toy.3", false)]
    public void A_service_can_look_into_its_list_of_ids(string second, bool isWhole)
    {
        var hash = AdKeyEncryption.SHA1HashStringForUTF8String("", "toy.1toy.2");
        _stage = new(files: new() { ["MasterKeys/keyed"] = $$"""{"ids": ["toy.1", "{{second}}"], "hash": "{{hash}}"}""", ["Configs/KEYED"] = "{}" });
        DataServerClient.IsOffline = true;
        AdWrapper.RegisterService<KeyedService>("KEYED");
        Assert.Equal(isWhole, AdvertisementHelper.GetAdWrapper<KeyedService>()!.IsSdkKeyValid);
    }

    [Fact]
    public void The_end_of_the_program_answers_what_is_under_way()
    {
        Begin("-", "y");
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        _stage.Play.StepFor(1, 0.1f);
        App.Quit();
        _stage.Play.Step(2);
        Assert.Equal("EnterZone has nothing", Take());
    }

    [Fact]
    public void The_list_for_developers_gives_back_only_the_touches_that_it_has_taken()
    {
        _stage = new();
        TouchManager.PrewarmInstance();
        AdvertisementConsole.ToggleGUIConsole(true);
        foreach (bool isOn in (bool[])[true, false])
        {
            TouchManager.Instance.IsHandlingTouches = isOn;
            _stage.Play.Hand.Press(Display.Main.RenderingSize / 2);
            Assert.False(TouchManager.Instance.IsHandlingTouches);
            _stage.Play.Hand.Lift();
            _stage.Play.Step();
            Assert.Equal(isOn, TouchManager.Instance.IsHandlingTouches);
        }
    }

    [Fact]
    public void The_list_for_developers_can_be_put_away()
    {
        _stage = new();
        AdvertisementConsole.ToggleGUIConsole(true);
        _stage.Play.Step();
        for (int x = 160; x < 1120; x += 12) _stage.Play.Hand.Tap(new(x, Display.Main.RenderingSize.Y - 140));         // along its buttons
        Assert.False(AdvertisementConsole.ShowGUIConsole);
    }
}
