using Kestry.WebViews;

namespace Kestry.Tests.Platform;

public sealed class WebViewTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();
    private readonly List<string> _events = [];
    private readonly EventSystem _eventSystem = Objects.New("Events").Add<EventSystem>();

    public WebViewTests()
    {
        App.UrlOpener = address => _events.Add(address.Host);
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
    }

    public void Dispose()
    {
        _content.Dispose();
        _play.Dispose();
    }

    private void Open(string url, string name = "") => NativeWebViewManager.Instance.OpenNativeWebView(
        url,
        NativeWebViewOption.OnClose(() => _events.Add(name + "closed")),
        NativeWebViewOption.OnPageLoad(() => _events.Add(name + "loaded")),
        NativeWebViewOption.OnTimeout(() => _events.Add(name + "timed out")),
        null,
        NativeWebViewOption.SetZoomable(true));

    [Fact]
    public void UI_and_multi_touch_are_disabled_until_the_page_is_closed()
    {
        Open("https://maker.example/terms");
        Assert.Equal((false, false), (_eventSystem.Enabled, Input.MultiTouch));
        _play.Step(2);
        Assert.Equal((true, true), (_eventSystem.Enabled, Input.MultiTouch));
        Open("https://maker.example/help");
        _play.Step(2);
        Assert.Equal(["maker.example", "loaded", "closed", "maker.example", "loaded", "closed"], _events);
    }

    [Fact]
    public void Opening_a_page_closes_the_previous_one()
    {
        Open("https://a.example", "a ");
        Open("https://b.example", "b ");
        _play.Step(3);
        Assert.Equal(["a.example", "a closed", "b.example", "b loaded", "b closed"], _events);
        Assert.True(_eventSystem.Enabled && Input.MultiTouch);
    }

    [Fact]
    public void Close_callback_can_open_another_page()
    {
        NativeWebViewManager.Instance.OpenNativeWebView("https://a.example", NativeWebViewOption.OnClose(() => Open("https://b.example")));
        _play.Step(3);
        Assert.Equal(["a.example", "b.example", "loaded", "closed"], _events);
        Assert.True(_eventSystem.Enabled && Input.MultiTouch);
    }

    [Fact]
    public void Closing_a_page_leaves_disabled_event_systems_disabled()
    {
        var other = Objects.New("Other").Add<EventSystem>();
        other.Enabled = false;
        Open("https://maker.example");
        _play.Step(2);
        Assert.Equal((_eventSystem, false), (EventSystem.Current, other.Enabled));
    }

    [Fact]
    public void Opening_a_page_without_internet_reports_a_timeout()
    {
        App.ReachabilitySource = static () => Reachability.None;
        Open("https://maker.example");
        _play.Step(2);
        Assert.Equal(["timed out", "closed"], _events);
    }

    [Fact]
    public void Page_is_closed_if_there_is_no_browser()
    {
        App.UrlOpener = static _ => throw new System.ComponentModel.Win32Exception("no program opens it");
        for (int time = 0; time < 2; time++)
        {
            Open("https://maker.example");
            _play.Step(2);
        }
        Assert.Equal(["closed", "closed"], _events);
        Assert.True(_eventSystem.Enabled && Input.MultiTouch);
        Assert.Contains(_play.LogLines, line => line.Contains("https://maker.example/ could not be opened"));
    }

    [Theory]
    [InlineData("""{"Whitelist": ["maker.example", "b.example"], "Blacklist": ["www.maker.example"]}""", "www.maker.example")]
    [InlineData("""{"Whitelist": ["other.example"]}""", "")]
    [InlineData("""{"Blacklist": ["maker.example"]}""", "")]
    [InlineData("""{"Blacklist": ["notmaker.example", "er.example"], "Whitelist": "maker.example"}""", "www.maker.example")]
    public void Whitelist_and_blacklist_decide_which_pages_open(string document, string opened)
    {
        _content.Write("web/Configs/NativeWebView.json", document);
        Open("https://www.maker.example/");
        _play.Step(2);
        Assert.Equal(opened, string.Join(' ', _events.Where(line => line.Contains('.'))));
        Assert.Equal("closed", _events[^1]);
    }

    [Fact]
    public void Opening_a_page_replaces_earlier_domain_lists()
    {
        NativeWebViewManager.Instance.SetupDomainWhitelist("other.example");
        NativeWebViewManager.Instance.SetupDomainBlacklist("maker.example");
        Open("https://maker.example");
        Assert.Equal("maker.example", _events[0]);
    }

    [Theory, InlineData("close"), InlineData("Foo"), InlineData("0"), InlineData(null)]
    public void Unknown_web_view_events_are_ignored(string? callbackName)
    {
        Open("https://maker.example");
        NativeWebViewManager.Instance.HandleWebViewCallback(callbackName);
        Assert.False(_eventSystem.Enabled);
    }
}
