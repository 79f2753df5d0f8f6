using Kestry.Advertisements;
using Kestry.Configurations;
using Kestry.Ntp;
using Kestry.Saving;
using Kestry.Tests.UI.Flow;
using Kestry.TouchInput;

namespace Kestry.Tests.KestryNetwork;

/// <summary>
/// An ad service with scripted results, one letter for each request: y succeeds, n fails, x throws before the request
/// has started, f throws afterwards, and a dash never responds.
/// </summary>
public abstract class ScriptedService : AdWrapper
{
    public Queue<char> Script { get; } = [];

    public sealed class FakeConfiguration : AdWrapperConfiguration
    {
        public string File { get; set; } = "";
        public override string Key => File;
    }

    public sealed class Handler : AdHandler
    {
        protected override void LoadRewardedAd(string id) => LoadInterstitialAd(id);

        protected override void LoadInterstitialAd(string id)
        {
            if (Next() is not { } result) return;
            if (result) CacheSuccess("");
            else CacheFailed("");
        }

        protected override void CallService()
        {
            base.CallService();
            if (Next() is not { } result) return;
            if (!result) AdShowFailed(AdRewardInfo.RewardResult.None);
            else
            {
                Service!.Listener.SendServiceStatus(AdvertisementServiceStatus.AdDisplayed);
                AdShowSuccess(AdRewardInfo.RewardResult.None);
            }
        }

        private bool? Next()
        {
            if (!((ScriptedService)Service!.Advertisement).Script.TryDequeue(out char result)) return null;
            if (result == 'f') throw new InvalidOperationException("on purpose");
            return result == '-' ? null : result == 'y';
        }
    }

    public override AdWrapperConfiguration GetWrapperConfiguration()
    {
        var configuration = DynamicConfiguration.Create<FakeConfiguration>();
        configuration.File = ModuleKey;
        return configuration;
    }

    public override void CreateInstance()
    {
        ThrowIfScripted();
        GetHandlerInstance<Handler>();
    }

    public override bool IsAdsSDK()
    {
        ThrowIfScripted();
        return base.IsAdsSDK();
    }

    private void ThrowIfScripted()
    {
        if (!Script.TryPeek(out char next) || next != 'x') return;
        Script.Dequeue();
        throw new InvalidOperationException("on purpose");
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

/// <summary>
/// An ad service whose SDK key is only valid if the packaged list of app IDs is complete and contains "toy.1".
/// </summary>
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
    private readonly List<string> _events = [];
    private FlowFixture _fixture = null!;

    public void Dispose() => _fixture.Dispose();

    private void Begin(string first, string second = "", int frequency = 1)
    {
        var configuration = $$"""
            {"Enabled": true, "InterstitialsFirstRun": true, "Locations": [
                {"Location": "EnterZone", "Type": "Interstitial", "Enabled": true, "PaidFrequency": {{frequency}}},
                {"Location": "Chest", "Type": "Reward", "Enabled": true, "PaidFrequency": 1, "MaxAdsPerDay": 2}]}
            """;
        _fixture = new(files: new()
        {
            ["Configs/AdvertisementHelper"] = """{"Enabled": true, "ListOfAdServices": ["First", "Unknown", "Second"], "CooldownIntervals": {}}""", ["Configs/FIRST"] = configuration, ["Configs/SECOND"] = configuration
        });
        DataServerClient.IsOffline = true;
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        _fixture.Launch();
        // Each service loads its own configuration when it is registered. Here this happens before the general
        // configuration is loaded.
        AdWrapper.RegisterService<FirstService>("FIRST");
        if (second.Length > 0) AdWrapper.RegisterService<SecondService>("Second");
        AdvertisementHelper.Initialize();
        AddToScript<FirstService>(first);
        AddToScript<SecondService>(second);
        AdvertisementHelper.OnPreloadResult += (isReady, location) => _events.Add($"{location} {(isReady ? "is ready" : "has no ad")}");
        AdvertisementHelper.OnAdSuccess += () => _events.Add("shown");
        AdvertisementHelper.OnAdFailure += () => _events.Add("not shown");
        AdvertisementHelper.OnAdResult += () => _events.Add("over");
    }

    private static void AddToScript<T>(string script) where T : ScriptedService
    {
        foreach (char result in script) ((T)AdvertisementHelper.GetAdWrapper<T>()!).Script.Enqueue(result);
    }

    private string TakeEvents()
    {
        var events = string.Join(", ", _events);
        _events.Clear();
        return events;
    }

    [Theory]
    [InlineData("y", "", "EnterZone is ready"), InlineData("n", "", "EnterZone has no ad"), InlineData("n", "y", "EnterZone is ready"), InlineData("n", "n", "EnterZone has no ad")]
    [InlineData("-", "y", "EnterZone is ready"), InlineData("-", "-", "EnterZone has no ad")]
    public void Ad_preload_request_ends_with_exactly_one_result(string first, string second, string expected)
    {
        Begin(first, second);
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        Assert.Empty(_events);
        _fixture.Play.StepFor(25, 0.1f);
        Assert.Equal(expected, TakeEvents());
        AdvertisementHelper.PreloadAdvertisement("Elsewhere", false);
        Assert.Equal("Elsewhere has no ad", TakeEvents());       // this result is raised before the call returns
    }

    [Theory]
    [InlineData("y", "", "shown, over"), InlineData("n", "y", "shown, over"), InlineData("-", "y", "shown, over"), InlineData("n", "n", "not shown, over")]
    public void Ad_is_shown_by_the_first_service_that_has_one(string first, string second, string expected)
    {
        Begin(first, second);
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _fixture.Play.StepFor(25, 0.1f);
        Assert.Equal(expected, TakeEvents());
    }

    [Theory]
    [InlineData("shown, over", AdvertisementServiceStatus.AdDismissed)]
    [InlineData("not shown, over", AdvertisementServiceStatus.AdDisplayFailed, AdvertisementServiceStatus.AdDismissed)]
    public void Ad_that_is_only_reported_as_closed_counts_as_shown_unless_it_has_failed(
        string expected, params AdvertisementServiceStatus[] statuses)
    {
        Begin("-");
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _fixture.Play.Step(2);
        foreach (var status in statuses)
            AdvertisementHelper.GetAdServiceFromName("FIRST")!.Listener.SendServiceStatus(status);
        _fixture.Play.StepFor(1, 0.1f);
        Assert.Equal(expected, TakeEvents());
    }

    [Fact]
    public void Frequency_of_three_shows_an_ad_on_every_third_visit()
    {
        Begin("yyyy", frequency: 3);
        var visits = "";
        for (int visit = 1; visit <= 7; visit++)
        {
            AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
            _fixture.Play.StepFor(1, 0.1f);
            if (TakeEvents() == "EnterZone is ready") AdvertisementHelper.ShowAdvertisement("EnterZone");
            _fixture.Play.StepFor(1, 0.1f);
            visits += TakeEvents() == "shown, over" ? "!" : ".";
        }
        Assert.Equal("..!..!.", visits);
        Assert.Equal(7, SaveManager.Instance.Load("EnterZone", 0));
    }

    [Fact]
    public void Ad_requests_run_in_order_and_fail_when_the_view_changes()
    {
        Begin("yyy");
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        Assert.Empty(_events);
        _fixture.Trigger("B");
        _fixture.Settle();
        Assert.Equal("shown, over, not shown, over, EnterZone is ready", TakeEvents());
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Request_for_a_location_takes_precedence_over_background_preloading(bool isSuccess)
    {
        Begin("---yy");
        var service = AdvertisementHelper.GetAdWrapper<FirstService>()!;
        service.PreloadService(isReady => _events.Add($"in background {isReady}"));
        _fixture.Play.Step(2);
        var replacedHandler = Objects.FindActive<AdHandler>().Single();
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        _fixture.Play.Step(2);
        // Ignored: the request for the location has replaced this handler.
        if (isSuccess) replacedHandler.CacheSuccess("");
        else replacedHandler.CacheFailed("");
        service.PreloadService(isReady => _events.Add($"in background {isReady}"));
        _fixture.Play.StepFor(5, 0.1f);
        Assert.Equal("in background False, in background False", TakeEvents());
        _fixture.Play.StepFor(10, 0.1f);
        Assert.Equal("EnterZone has no ad", TakeEvents());
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _fixture.Play.StepFor(12, 0.1f);
        Assert.Equal("not shown, over", TakeEvents());
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _fixture.Play.StepFor(1, 0.1f);
        Assert.Equal("EnterZone is ready, shown, over", TakeEvents());
    }

    [Fact]
    public void Preload_that_is_replaced_in_the_same_frame_never_starts()
    {
        Begin("yy");
        var service = (ScriptedService)AdvertisementHelper.GetAdWrapper<FirstService>()!;
        for (int i = 0; i < 2; i++) service.PreloadService(isReady => _events.Add($"in background {isReady}"));
        _fixture.Play.Step(3);
        Assert.Equal(("in background False, in background True", 1), (TakeEvents(), service.Script.Count));
    }

    [Fact]
    public void Exceptions_in_event_handlers_do_not_block_later_requests()
    {
        Begin("yyyy");
        _fixture.Play.ExpectErrors();
        AdvertisementHelper.OnPreloadResult += static (_, _) => throw new InvalidOperationException("on purpose");
        AdvertisementHelper.OnAdSuccess += static () => throw new InvalidOperationException("on purpose");
        AdvertisementHelper.OnAdFailure += static () => throw new InvalidOperationException("on purpose");
        AdvertisementHelper.CanShowAdvertisements = static () => throw new InvalidOperationException("on purpose");
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        Assert.Equal("not shown, over", TakeEvents());
        AdvertisementHelper.CanShowAdvertisements = static () => true;
        for (int visit = 0; visit < 2; visit++)
        {
            AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
            AdvertisementHelper.ShowAdvertisement("EnterZone");
            AdvertisementHelper.ShowAdvertisement("Elsewhere");
            _fixture.Play.StepFor(1, 0.1f);
            Assert.Equal("EnterZone is ready, shown, over, not shown, over", TakeEvents());
        }
    }

    [Fact]
    public void Exceptions_in_a_service_do_not_block_later_requests()
    {
        Begin("xfyxfy");
        _fixture.Play.ExpectErrors();
        for (int visit = 0; visit < 3; visit++) AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        for (int visit = 0; visit < 3; visit++) AdvertisementHelper.ShowAdvertisement("EnterZone");
        _fixture.Play.StepFor(2, 0.1f);
        Assert.Equal("EnterZone has no ad, EnterZone has no ad, EnterZone is ready, not shown, over, not shown, over, shown, over", TakeEvents());
    }

    [Fact]
    public void Ads_can_be_reset_after_an_exception_that_has_reached_the_caller()
    {
        Begin("xy");
        Assert.Throws<InvalidOperationException>(
            static () => AdvertisementHelper.PreloadRewardAdvertisement("Chest", false));
        AdvertisementHelper.ResetAll();
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _fixture.Play.StepFor(1, 0.1f);
        Assert.Equal("over, shown, over", TakeEvents());
    }

    [Theory, InlineData("y", "shown"), InlineData("n", "not shown")]
    public void Result_handler_can_preload_the_next_ad(string script, string expected)
    {
        Begin(script + "yy");
        AdvertisementHelper.OnAdSuccess += PreloadNext;
        AdvertisementHelper.OnAdFailure += PreloadNext;
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _fixture.Play.StepFor(1, 0.1f);
        Assert.Equal($"{expected}, over, next True", TakeEvents());

        void PreloadNext() => AdvertisementHelper.PreloadService("First", isReady => _events.Add($"next {isReady}"));
    }

    [Theory, InlineData(true, "EnterZone"), InlineData(true, "Nowhere"), InlineData(false, "EnterZone")]
    [InlineData(true, "Nowhere", true)]
    public void Retrying_a_preload_from_its_failure_handler_does_not_hang(
        bool isEnabled, string location, bool isReset = false)
    {
        Begin("nnny");
        if (!isEnabled) AdvertisementHelper.Configuration.LoadFromJsonString("""{"Enabled": false}""");
        AdvertisementHelper.OnPreloadResult += Retry;
        AdvertisementHelper.PreloadAdvertisement(location, false);
        _fixture.Play.Step(20);
        Assert.Equal(isEnabled && location == "EnterZone", TakeEvents().EndsWith("EnterZone is ready", StringComparison.Ordinal));

        void Retry(bool isReady, string location)
        {
            if (isReset) AdvertisementHelper.ResetAll();
            if (!isReady) AdvertisementHelper.PreloadAdvertisement(location, false);
        }
    }

    [Fact]
    public void Requests_that_were_waiting_are_processed_after_a_reset()
    {
        Begin("-y");
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        _fixture.Play.Step(2);
        AdvertisementHelper.ResetAll();
        _fixture.Play.StepFor(1, 0.1f);
        Assert.Equal("over, EnterZone is ready", TakeEvents());
    }

    [Fact]
    public void No_ads_are_shown_if_parents_have_turned_them_off()
    {
        Begin("yy");
        AdvertisementHelper.AreAdvertisementsEnabled = false;
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        AdvertisementHelper.ShowAdvertisement("EnterZone");
        _fixture.Play.StepFor(1, 0.1f);
        Assert.Equal("EnterZone has no ad, not shown, over", TakeEvents());
    }

    [Fact]
    public void Daily_limit_of_reward_ads_is_reset_after_24_hours()
    {
        Begin(new('y', 20));
        AdvertisementHelper.OnRewardPreloadResult += (isReady, location) => _events.Add($"{location} {(isReady ? "is ready" : "has no ad")}");
        foreach (var (hours, expected) in ((int, string)[])[(0, "Chest is ready, shown, over"), (12, "Chest is ready, shown, over"), (23, "Chest has no ad, not shown, over"), (25, "Chest is ready, shown, over"),
            (26, "Chest is ready, shown, over"), (-9000, "Chest is ready, shown, over")])                 // in the last case, the clock was set back by a year
        {
            ValidatedTime.UtcTime = new DateTime(2031, 1, 31, 0, 0, 0, DateTimeKind.Utc).AddHours(hours);
            AdvertisementHelper.PreloadRewardAdvertisement("Chest", false);
            AdvertisementHelper.ShowRewardAdvertisement("Chest", false);
            _fixture.Play.StepFor(1, 0.1f);
            Assert.Equal(expected, TakeEvents());
        }
    }

    [Fact]
    public void Reward_of_a_preloaded_ad_stays_the_same_if_no_other_ad_can_be_preloaded()
    {
        Begin("nyn", "n");
        AdvertisementHelper.GetAdWrapper<FirstService>()!.Configuration!.LoadFromJsonString("""
            {"Enabled": true, "InterstitialsFirstRun": true, "Locations": [
                {"Location": "Barrel", "Type": "Reward", "Enabled": true, "PaidFrequency": 1, "CurrencyValue": 1},
                {"Location": "Barrel", "Type": "Reward", "Enabled": true, "PaidFrequency": 1, "CurrencyValue": 5},
                {"Location": "Chest", "Type": "Reward", "Enabled": true, "PaidFrequency": 1}]}
            """);
        foreach (var location in (string[])["Barrel", "Chest"])
        {
            AdvertisementHelper.PreloadRewardAdvertisement(location, false);
            _fixture.Play.StepFor(1, 0.1f);
            Assert.Equal(5, AdvertisementHelper.GetRewardCurrencyValue("Barrel"));
        }
    }

    [Fact]
    public void Ads_that_are_missing_in_a_new_configuration_are_no_longer_shown()
    {
        Begin("y");
        AdvertisementHelper.GetAdWrapper<FirstService>()!.Configuration!.LoadFromJsonString("""{"Enabled": true}""");
        AdvertisementHelper.ShowAdvertisement("EnterZone", ignoreTimers: true);
        _fixture.Play.StepFor(1, 0.1f);
        Assert.Equal("not shown, over", TakeEvents());
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Exception_in_one_service_does_not_stop_preloading_in_others(bool isRefresh)
    {
        Begin("x", "y");
        _fixture.Play.ExpectErrors();
        if (isRefresh) AdvertisementHelper.RefreshCache();
        else AdvertisementHelper.PreloadAllServices();
        Assert.False(AdvertisementHelper.GetAdServiceFromName("FIRST")!.Listener.RefreshRequested);
        _fixture.Play.StepFor(1);
        Assert.Equal("EnterZone", AdvertisementHelper.GetAdWrapper<SecondService>()!.CachedAd.Location);
    }

    [Theory, InlineData("true"), InlineData("false")]
    public void AdvertisementsReady_is_raised_even_if_a_service_is_disabled(string first)
    {
        _fixture = new(files: new()
        {
            ["Configs/AdvertisementHelper"] = """{"ListOfAdServices": ["First", "Second"]}""", ["Configs/FIRST"] = $$"""{"Enabled": {{first}}}""", ["Configs/SECOND"] = """{"Enabled": false}"""
        });
        DataServerClient.IsOffline = true;
        AdvertisementHelper.AdvertisementsReady += () => _events.Add("ready");
        AdWrapper.RegisterService<FirstService>("FIRST");
        AdWrapper.RegisterService<SecondService>("SECOND");
        AdvertisementHelper.Initialize();
        Assert.Equal("ready", TakeEvents());
    }

    [Theory, InlineData("toy.2", true), InlineData("toy.3", false)]
    public void Ad_SDK_key_is_invalid_if_its_ID_list_was_changed(string second, bool isComplete)
    {
        var hash = AdKeyEncryption.SHA1HashStringForUTF8String("", "toy.1toy.2");
        _fixture = new(files: new() { ["MasterKeys/keyed"] = $$"""{"ids": ["toy.1", "{{second}}"], "hash": "{{hash}}"}""", ["Configs/KEYED"] = "{}" });
        DataServerClient.IsOffline = true;
        AdWrapper.RegisterService<KeyedService>("KEYED");
        Assert.Equal(isComplete, AdvertisementHelper.GetAdWrapper<KeyedService>()!.IsSdkKeyValid);
    }

    [Fact]
    public void Quitting_ends_a_running_preload_request()
    {
        Begin("-", "y");
        AdvertisementHelper.PreloadAdvertisement("EnterZone", false);
        _fixture.Play.StepFor(1, 0.1f);
        App.Quit();
        _fixture.Play.Step(2);
        Assert.Equal("EnterZone has no ad", TakeEvents());
    }

    [Fact]
    public void Ad_console_restores_touch_handling_only_if_it_was_enabled_before()
    {
        _fixture = new();
        TouchManager.PrewarmInstance();
        AdvertisementConsole.ToggleGUIConsole(true);
        foreach (bool isOn in (bool[])[true, false])
        {
            TouchManager.Instance.IsHandlingTouches = isOn;
            _fixture.Play.Hand.Press(Display.Main.RenderingSize / 2);
            Assert.False(TouchManager.Instance.IsHandlingTouches);
            _fixture.Play.Hand.Lift();
            _fixture.Play.Step();
            Assert.Equal(isOn, TouchManager.Instance.IsHandlingTouches);
        }
    }

    [Fact]
    public void Ad_console_can_be_closed()
    {
        _fixture = new();
        AdvertisementConsole.ToggleGUIConsole(true);
        _fixture.Play.Step();
        // Taps all buttons of the console, which are side by side.
        for (int x = 160; x < 1120; x += 12) _fixture.Play.Hand.Tap(new(x, Display.Main.RenderingSize.Y - 140));
        Assert.False(AdvertisementConsole.ShowGUIConsole);
    }
}
