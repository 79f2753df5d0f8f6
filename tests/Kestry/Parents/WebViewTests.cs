using Kestry.WebViews;

namespace Kestry.Tests.Platforms;

public sealed class WebViewTests : IDisposable
{
    private readonly Play play = new();
    private readonly TestContent content = new();
    private readonly List<string> news = [];
    private readonly EventSystem events = Objects.New("Events").Add<EventSystem>();

    public WebViewTests()
    {
        App.UrlOpener = address => news.Add(address.Host);
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
    }

    public void Dispose()
    {
        content.Dispose();
        play.Dispose();
    }

    private void Open(string url, string name = "") => NativeWebViewManager.Instance.OpenNativeWebView(url,
        NativeWebViewOption.OnClose(() => news.Add(name + "closed")), NativeWebViewOption.OnPageLoad(() => news.Add(name + "loaded")), NativeWebViewOption.OnTimeout(() => news.Add(name + "late")), null, NativeWebViewOption.SetZoomable(true));

    [Fact]
    public void The_game_hears_no_hands_until_the_page_is_closed()
    {
        Open("https://maker.example/terms");
        Assert.Equal((false, false), (events.Enabled, Input.MultiTouch));
        play.Step(2);
        Assert.Equal((true, true), (events.Enabled, Input.MultiTouch));
        Open("https://maker.example/help");
        play.Step(2);
        Assert.Equal(["maker.example", "loaded", "closed", "maker.example", "loaded", "closed"], news);
    }

    [Fact]
    public void A_second_page_closes_the_first()
    {
        Open("https://a.example", "a ");
        Open("https://b.example", "b ");
        play.Step(3);
        Assert.Equal(["a.example", "a closed", "b.example", "b loaded", "b closed"], news);
        Assert.True(events.Enabled && Input.MultiTouch);
    }

    [Fact]
    public void Whoever_hears_that_a_page_is_closed_may_open_the_next()
    {
        NativeWebViewManager.Instance.OpenNativeWebView("https://a.example", NativeWebViewOption.OnClose(() => Open("https://b.example")));
        play.Step(3);
        Assert.Equal(["a.example", "b.example", "loaded", "closed"], news);
        Assert.True(events.Enabled && Input.MultiTouch);
    }

    [Fact]
    public void Who_did_not_listen_before_a_page_does_not_after_it()
    {
        var other = Objects.New("Other").Add<EventSystem>();
        other.Enabled = false;
        Open("https://maker.example");
        play.Step(2);
        Assert.Equal((events, false), (EventSystem.Current, other.Enabled));
    }

    [Fact]
    public void Without_internet_nobody_is_sent_to_a_browser()
    {
        App.ReachabilitySource = static () => Reachability.None;
        Open("https://maker.example");
        play.Step(2);
        Assert.Equal(["late", "closed"], news);
    }

    [Fact]
    public void Without_a_browser_the_page_is_closed_and_the_next_one_can_be_asked_for()
    {
        App.UrlOpener = static _ => throw new System.ComponentModel.Win32Exception("no program opens it");
        for (int time = 0; time < 2; time++)
        {
            Open("https://maker.example");
            play.Step(2);
        }
        Assert.Equal(["closed", "closed"], news);
        Assert.True(events.Enabled && Input.MultiTouch);
        Assert.Contains(play.LogLines, line => line.Contains("https://maker.example/ could not be opened"));
    }

    [Theory]
    [InlineData("""{"Whitelist": ["maker.example", "b.example"], "Blacklist": ["www.maker.example"]}""", "www.maker.example")]
    [InlineData("""{"Whitelist": ["other.example"]}""", "")]
    [InlineData("""{"Blacklist": ["maker.example"]}""", "")]
    [InlineData("""{"Blacklist": ["notmaker.example", "er.example"], "Whitelist": "maker.example"}""", "www.maker.example")]
    public void Only_pages_that_may_be_shown_are(string document, string opened)
    {
        content.Write("web/Configs/NativeWebView.json", document);
        Open("https://www.maker.example/");
        play.Step(2);
        Assert.Equal(opened, string.Join(' ', news.Where(line => line.Contains('.'))));
        Assert.Equal("closed", news[^1]);
    }

    [Fact]
    public void What_was_forbidden_once_is_not_forbidden_for_good()
    {
        NativeWebViewManager.Instance.SetupDomainWhitelist("other.example");
        NativeWebViewManager.Instance.SetupDomainBlacklist("maker.example");
        Open("https://maker.example");
        Assert.Equal("maker.example", news[0]);
    }

    [Theory, InlineData("close"), InlineData("Foo"), InlineData("0"), InlineData(null)]
    public void Reports_that_nobody_knows_do_nothing(string? report)
    {
        Open("https://maker.example");
        NativeWebViewManager.Instance.HandleWebViewCallback(report);
        Assert.False(events.Enabled);
    }
}
