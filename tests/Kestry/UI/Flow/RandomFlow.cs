using System.Globalization;
using System.Text;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Platforms;
using Kestry.TouchInput;

namespace Kestry.Tests.Frame.Flow;

/// <summary>
/// A flow graph as chance has it, and a child who presses everything at any time. Screens take their time, refuse, fail, close by themselves and
/// ask for the next one from within any hook. What each of them does depends on its name and on how often it was there alone, so that two runs
/// can be compared line by line.
/// </summary>
public sealed class RandomFlow : IDisposable
{
    /// <summary>One thing that happens, and how long nothing else does.</summary>
    /// <param name="Seed">Of the flow graph, and of what its screens are like.</param>
    public readonly record struct RandomStep(int Seed, int Kind, int Choice, int Frames);

    private const string Screens = "ABCPQR";
    private const int Steps = 24;

    private readonly int _seed;
    private readonly Random _dice;
    private readonly TestContent _folder = new();
    private readonly Play _play = new Play().ExpectErrors();
    private readonly StringBuilder _diary = new();
    private readonly Dictionary<string, int> _times = [];
    private readonly List<RandomView> _screens = [];
    private readonly List<string> _faults = [];
    private readonly List<string> _actions = ["CLOSE", "CLOSE.later"];
    private string? _wanted;
    private int _began;

    public static RandomFlow Current { get; private set; } = null!;

    private static FlowManager Flow => FlowManager.Instance;

    public static List<RandomStep> Tell(int seed)
    {
        var dice = new Random(seed);
        return [.. Enumerable.Range(0, Steps).Select(_ => new RandomStep(seed, dice.Next(100), dice.Next(1000), dice.Next(3) == 0 ? dice.Next(60) : dice.Next(8)))];
    }

    /// <summary>Null when all went as it should.</summary>
    public static string? FindFault(List<RandomStep> story)
    {
        if (story.Count == 0) return null;
        using var flow = new RandomFlow(story[0].Seed);
        flow.Play(story);
        return flow._faults.Count == 0 ? null : $"{string.Join("; ", flow._faults)}\n{flow._diary}";
    }

    private RandomFlow(int seed)
    {
        Current = this;
        (_seed, _dice) = (seed, new(seed));
        foreach (char name in Screens) _folder.Write($"test/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "RandomView"}]}]}""");
        _folder.Write("test/Scenes/Empty.scene.json", """{"objects": []}""");
        _folder.Write("test/XML/Flow.xml", MakeGraph());
    }

    private string MakeGraph()
    {
        var text = new StringBuilder($"<flow clearActionQueue=\"{_dice.Next(4) > 0}\"><action key=\"CLOSE\"/><action key=\"CLOSE.later\" queue=\"true\"/>");
        for (int i = 0; i < 14; i++) text.Append(MakeAction($"to{i}"));
        foreach (char name in Screens)
        {
            text.Append(CultureInfo.InvariantCulture, $"<view key=\"{name}\" name=\"{name}\" overlayOffset=\"{_dice.Next(3)}\" {(name < 'P' ? "exitsOnBack=\"true\"" : "defaultAction=\"CLOSE\"")}>");
            if (_dice.Next(3) == 0) text.Append(MakeAction($"from{name}"));
            text.Append("</view>");
        }
        return text.Append("<view key=\"Empty\" name=\"Empty\"/><view key=\"Nowhere\" name=\"Nowhere\"/></flow>").ToString();
    }

    private string MakeAction(string key)
    {
        _actions.Add(key);
        var target = _dice.Next(25) switch { 0 => "Empty", 1 => "Nowhere", _ => Screens[_dice.Next(Screens.Length)].ToString() };
        bool isPopup = target[0] >= 'P' ? _dice.Next(10) > 0 : _dice.Next(10) == 0;
        return $"<action key=\"{key}\" view=\"{target}\" popup=\"{isPopup}\" loading=\"{Is(4)}\" reload=\"{Is(6)}\" overlay=\"{!Is(4)}\" queue=\"{Is(3)}\" unstackPreviousPopup=\"{Is(8)}\" unstackAllPopup=\"{Is(8)}\"/>";

        bool Is(int oneIn) => _dice.Next(oneIn) == 0;
    }

    // ---- What screens do ----

    /// <summary>The same for the same event of the same screen in each run, whatever else happens.</summary>
    private int Roll(string what, int sides)
    {
        uint hash = 2166136261;
        foreach (char letter in $"{_seed} {what} {_times[what] = _times.GetValueOrDefault(what) + 1}") hash = (hash ^ letter) * 16777619;
        hash ^= hash >> 15;
        return (int)(hash * 2246822519u >> 8) % sides;
    }

    public int FramesFor(string what) => Roll(what + " takes", 3) == 0 ? Roll(what + " frames", 12) : 0;
    public bool IsSo(string what, int oneIn) => Roll(what, oneIn) == 0;
    /// <summary>Its number tells it from those of its name that were there before.</summary>
    public string Join(RandomView screen)
    {
        _screens.Add(screen);
        return screen.Name + _screens.Count(other => other.Name == screen.Name);
    }

    public void Note(string what) => _diary.Append(CultureInfo.InvariantCulture, $"{FrameLoop.FrameCount - _began,4} {what}\n");

    /// <summary>From within a hook somebody may ask for the next screen, or fail.</summary>
    public void Happens(string what)
    {
        Note(what);
        int chance = Roll(what, 100);
        if (chance < 5) Trigger(_actions[Roll(what + " asks", _actions.Count)], $"{what}:");
        else if (chance > 96 && _seed % 4 == 1)
        {
            Note("fails");
            throw new InvalidOperationException("on purpose");
        }
    }

    public void IsAsked(string action)
    {
        var node = Flow.CurrentViewNode?.GetAction(action) ?? Flow.FlowActions[action];
        _wanted = node.View;
    }

    // ---- What the child does ----

    private void Trigger(string action, string who)
    {
        Note($"{who} {action}?");
        bool isBegun = Flow.TriggerAction(action, null, () => Happens($"displayed {action}"));
        Note($"{who} {action} {(isBegun ? "begins" : "does not")}");
    }

    private void Play(List<RandomStep> story)
    {
        _ = TouchManager.Instance;
        Flow.BackButton = BackButton.Create();
        Flow.OverlayTemplate = Objects.NewTemplate("Dimming");
        var cover = Objects.NewTemplate("Cover").Add<RandomLoadingScreen>();
        Flow.LoadingScreenTemplate = cover;
        Flow.ActionFailed += view =>
        {
            _wanted = null;
            Happens($"failed, {((RandomView)view).Title} stands");
        };
        _began = FrameLoop.FrameCount;
        Flow.Launch("XML/Flow", "A");
        foreach (var whim in story)
        {
            Follow(whim);
            _play.Step(whim.Frames);
        }
        int calm = 0;
        for (int i = 0; i < 2000 && calm < 40; i++)
        {
            _play.Step();
            calm = Flow.IsBusy ? 0 : calm + 1;
        }
        Look();
    }

    private void Follow(RandomStep whim)
    {
        var action = _actions[whim.Choice % _actions.Count];
        switch (whim.Kind)
        {
            case < 8 when _seed % 4 == 0:
                var screen = _wanted = Screens[whim.Choice % Screens.Length].ToString();
                bool clears = whim.Choice % 2 == 0;
                Note($"begins anew with {screen}");
                Flow.LaunchWithAction("XML/Flow", screen, clears, () => Happens("launched"), clears ? action : null, null);
                break;
            case < 12:
                _play.Hand.PressKey(Key.Escape);
                break;
            default:
                if (whim.Kind < 50 || TouchManager.Instance.IsHandlingTouches) Trigger(action, "child:");
                break;
        }
    }

    // ---- When all is quiet ----

    private void Look()
    {
        var there = _screens.Where(static screen => screen != null).ToArray();
        var top = Flow.CurrentView as RandomView;
        Note($"in the end {string.Join(" ", there.Select(static screen => $"{screen.Title}:{screen.State}"))}, on top {top?.Name}, wanted {_wanted}, dims {string.Join(" ", Flow.OverlayStack)} at {Dimming}");
        Expect(!Flow.IsBusy, "the flow is busy for ever");
        Expect(TouchManager.Instance.IsHandlingTouches, "nobody can touch anything");
        Expect(top != null && top.State == (top.HasClosedItself ? ViewStateId.Closed : ViewStateId.Opened), "no open screen is on top");
        Expect(_wanted is null || top?.Key == _wanted, $"{_wanted} was asked for and is not there");
        Expect(there.Length == Flow.OverlayStack.Count, "a stray screen is left");
        Expect(Scene.Loaded.Count(static scene => Screens.Contains(scene.Name, StringComparison.Ordinal)) == there.Length, "a stray scene is left");
        Expect(there.All(screen => screen == top || screen.HasClosedItself || screen.State == ViewStateId.FocusLost), "a covered screen has not lost the focus");
        Expect(Flow.LoadingScreen is not { Object.ActiveSelf: true }, "the loading screen is still up");
        Expect(Dimming.HasValue == Flow.OverlayStack.Contains(true), "dimmed for nothing, or not at all");
        Expect(Dimming is not { } depth || top == null || depth >= top.Transform.LocalPosition.Z && depth < 0, "the dimming lies in the wrong place");
        foreach (var screen in _screens)
        {
            bool hasGone = screen.HasClosedItself || !there.Contains(screen);
            Expect(screen.TimesLeft == (hasGone ? 1 : 0) || !screen.WasOpen, $"{screen.Title} has left {screen.TimesLeft} times");
            foreach (var fault in screen.Faults) Expect(false, fault);
        }
    }

    private static float? Dimming => Objects.Find("Dimming(Clone)")?.Transform.LocalPosition.Z;

    private void Expect(bool isSo, string fault)
    {
        if (isSo) return;
        _faults.Add(fault);
        Note($"FAULT: {fault}");
    }

    public void Dispose()
    {
        _play.Dispose();
        _folder.Dispose();
    }
}

public sealed class RandomView : View
{
    private ViewStateId _before = ViewStateId.Closed;
    private static RandomFlow Play => RandomFlow.Current;

    public string Title { get; private set; } = "";
    public int TimesLeft { get; private set; }
    public bool WasOpen { get; private set; }
    public bool HasClosedItself { get; private set; }
    public List<string> Faults { get; } = [];

    protected override void OnWake()
    {
        base.OnWake();
        Title = Play.Join(this);
        if (Play.FramesFor($"{Title} loading") is > 0 and var frames)
        {
            StartLoading();
            StartTask(Later(frames, StopLoading));
        }
        Play.Happens($"{Title} wakes");
    }

    protected override void OnStart()
    {
        base.OnStart();
        Play.Happens($"{Title} starts");
    }

    protected override void OnDestroyed()
    {
        Play.Note($"{Title} goes");
        base.OnDestroyed();
    }

    public override void OnViewLoading(Dictionary<string, object?>? parameters)
    {
        Play.Happens($"{Title} loading");
        base.OnViewLoading(parameters);
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        Hear("loaded", ViewStateId.Loaded, ViewStateId.Closed);
    }

    public override void OpenView(Dictionary<string, object?>? parameters)
    {
        WasOpen = true;
        Hear("open", ViewStateId.Opening, ViewStateId.Loaded);
        base.OpenView(parameters);
    }

    public override void GainFocus(Dictionary<string, object?>? parameters)
    {
        HasClosedItself = false;
        Hear("focus", ViewStateId.Opening, ViewStateId.FocusLost);
        base.GainFocus(parameters);
    }

    public override void CloseView(Dictionary<string, object?>? parameters)
    {
        Hear("close", ViewStateId.Closing, ViewStateId.Loaded, ViewStateId.Opened, ViewStateId.FocusLost);
        base.CloseView(parameters);
    }

    public override void LoseFocus(Dictionary<string, object?>? parameters)
    {
        Hear("blur", ViewStateId.FocusLosing, ViewStateId.Opened);
        base.LoseFocus(parameters);
    }

    public override void HandleAction(string? action, Dictionary<string, object?>? parameters)
    {
        Play.Happens($"{Title} handles {action}");
        base.HandleAction(action, parameters);
    }

    public override bool OnTriggerAction(string? action, Dictionary<string, object?>? parameters)
    {
        if (Play.IsSo($"{Title} refuses", 15)) return false;
        Play.IsAsked(action!);
        Play.Happens($"{Title} is asked {action}");
        return true;
    }

    protected override void StartOpeningSequence() => InTime("opening", base.StartOpeningSequence);
    protected override void StartFocusGainingSequence() => InTime("focusing", base.StartFocusGainingSequence);
    protected override void StartClosingSequence() => InTime("closing", base.StartClosingSequence);
    protected override void StartFocusLosingSequence() => InTime("blurring", base.StartFocusLosingSequence);

    private void InTime(string what, Action goOn)
    {
        int frames = Play.FramesFor($"{Title} {what}");
        if (frames == 0) goOn();
        else StartTask(Later(frames, goOn));
    }

    private static IEnumerator Later(int frames, Action then)
    {
        for (int i = 0; i < frames; i++) yield return null;
        then();
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        Play.Happens($"{Title} opened");
        if (Play.IsSo($"{Title} closes by itself", 40)) StartTask(Later(5, CloseItself));
    }

    private void CloseItself()
    {
        if (State != ViewStateId.Opened) return;
        Play.Note($"{Title} closes by itself");
        HasClosedItself = true;
        CloseView(null);
    }

    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        Play.Happens($"{Title} focused");
    }

    protected override void OnViewClosed()
    {
        base.OnViewClosed();
        Play.Happens($"{Title} closed");
    }

    protected override void OnFocusLost()
    {
        base.OnFocusLost();
        Play.Happens($"{Title} blurred");
    }

    protected override void OnRemoved()
    {
        TimesLeft++;
        Play.Happens($"{Title} leaves");
    }

    private void Hear(string hook, ViewStateId now, params ReadOnlySpan<ViewStateId> after)
    {
        if (!after.Contains(_before) && !HasClosedItself) Faults.Add($"{Title} hears {hook} after {_before}");
        _before = now == ViewStateId.Opening ? ViewStateId.Opened : now == ViewStateId.FocusLosing ? ViewStateId.FocusLost : now;
        Play.Happens($"{Title} {hook}");
    }
}

public sealed class RandomLoadingScreen : LoadingScreen
{
    protected override void OnShowSequenceStarted() => Later("cover", OnShown);
    protected override void OnHidingSequenceStarted() => Later("uncover", OnHidden);

    private void Later(string what, Action then)
    {
        RandomFlow.Current.Happens(what);
        StartTask(Wait());

        IEnumerator Wait()
        {
            for (int i = 0; i < 3; i++) yield return null;
            then();
        }
    }
}
