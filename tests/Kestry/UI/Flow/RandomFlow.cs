using System.Globalization;
using System.Text;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Platforms;
using Kestry.TouchInput;

namespace Kestry.Tests.UI.Flow;

/// <summary>
/// Plays random actions on a random flow graph, like a player who presses everything at any time. Views take time for
/// their transitions, cancel actions, throw exceptions, close by themselves, and trigger the next action from within
/// any of their methods. What a view does only depends on its name and on how often the same event has occurred, so
/// that the logs of two runs can be compared line by line.
/// </summary>
public sealed class RandomFlow : IDisposable
{
    /// <summary>An action of the player, and the number of frames until the next one.</summary>
    /// <param name="Seed">Seed of the flow graph and of the behavior of its views.</param>
    public readonly record struct RandomStep(int Seed, int Kind, int Choice, int Frames);

    private const string ViewNames = "ABCPQR";
    private const int StepCount = 24;

    private readonly int _seed;
    private readonly Random _dice;
    private readonly TestContent _folder = new();
    private readonly Play _play = new Play().ExpectErrors();
    private readonly StringBuilder _log = new();
    private readonly Dictionary<string, int> _occurrences = [];
    private readonly List<RandomView> _views = [];
    private readonly List<string> _failures = [];
    private readonly List<string> _actions = ["CLOSE", "CLOSE.later"];
    private string? _expectedView;
    private int _startFrame;

    private RandomFlow(int seed)
    {
        Current = this;
        (_seed, _dice) = (seed, new(seed));
        foreach (char name in ViewNames) _folder.Write($"test/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "RandomView"}]}]}""");
        _folder.Write("test/Scenes/Empty.scene.json", """{"objects": []}""");
        _folder.Write("test/XML/Flow.xml", MakeGraph());
    }

    public static RandomFlow Current { get; private set; } = null!;

    private static FlowManager Flow => FlowManager.Instance;

    public static List<RandomStep> CreateSteps(int seed)
    {
        var dice = new Random(seed);
        return [.. Enumerable.Range(0, StepCount).Select(_ => new RandomStep(
            seed, dice.Next(100), dice.Next(1000), dice.Next(3) == 0 ? dice.Next(60) : dice.Next(8)))];
    }

    /// <summary>Returns null if all checks have passed, otherwise the failures and the log.</summary>
    public static string? FindFailure(List<RandomStep> steps)
    {
        if (steps.Count == 0) return null;
        using var flow = new RandomFlow(steps[0].Seed);
        flow.Play(steps);
        return flow._failures.Count == 0 ? null : $"{string.Join("; ", flow._failures)}\n{flow._log}";
    }

    private string MakeGraph()
    {
        var text = new StringBuilder($"<flow clearActionQueue=\"{_dice.Next(4) > 0}\"><action key=\"CLOSE\"/><action key=\"CLOSE.later\" queue=\"true\"/>");
        for (int i = 0; i < 14; i++) text.Append(MakeAction($"to{i}"));
        foreach (char name in ViewNames)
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
        var target = _dice.Next(25) switch { 0 => "Empty", 1 => "Nowhere", _ => ViewNames[_dice.Next(ViewNames.Length)].ToString() };
        bool isPopup = target[0] >= 'P' ? _dice.Next(10) > 0 : _dice.Next(10) == 0;
        return $"<action key=\"{key}\" view=\"{target}\" popup=\"{isPopup}\" loading=\"{Is(4)}\" reload=\"{Is(6)}\" overlay=\"{!Is(4)}\" queue=\"{Is(3)}\" unstackPreviousPopup=\"{Is(8)}\" unstackAllPopup=\"{Is(8)}\"/>";

        bool Is(int oneIn) => _dice.Next(oneIn) == 0;
    }

    // ---- Behavior of the views ----

    /// <summary>
    /// Returns the same value for the same occurrence of an event in each run, whatever else happens. The event's text
    /// is part of the seed, so changing a text changes the runs.
    /// </summary>
    private int Roll(string eventName, int sides)
    {
        uint hash = 2166136261;
        int occurrence = _occurrences.GetValueOrDefault(eventName) + 1;
        _occurrences[eventName] = occurrence;
        foreach (char letter in $"{_seed} {eventName} {occurrence}") hash = (hash ^ letter) * 16777619;
        hash ^= hash >> 15;
        return (int)(hash * 2246822519u >> 8) % sides;
    }

    public int FramesFor(string eventName) => Roll(eventName + " takes", 3) == 0 ? Roll(eventName + " frames", 12) : 0;
    public bool Occurs(string eventName, int oneIn) => Roll(eventName, oneIn) == 0;
    /// <summary>Returns a title with a number, because the same view can be loaded several times.</summary>
    public string Register(RandomView view)
    {
        _views.Add(view);
        return view.Name + _views.Count(other => other.Name == view.Name);
    }

    public void WriteLog(string text) =>
        _log.Append(CultureInfo.InvariantCulture, $"{FrameLoop.FrameCount - _startFrame,4} {text}\n");

    /// <summary>
    /// Logs an event. Sometimes triggers the next action or throws an exception, from within the method that reports
    /// the event.
    /// </summary>
    public void HandleEvent(string eventName)
    {
        WriteLog(eventName);
        int chance = Roll(eventName, 100);
        if (chance < 5) Trigger(_actions[Roll(eventName + " asks", _actions.Count)], $"{eventName}:");
        else if (chance > 96 && _seed % 4 == 1)
        {
            WriteLog("throws an exception");
            throw new InvalidOperationException("on purpose");
        }
    }

    public void ExpectTargetOf(string action)
    {
        var node = Flow.CurrentViewNode?.GetAction(action) ?? Flow.FlowActions[action];
        _expectedView = node.View;
    }

    // ---- Actions of the player ----

    private void Trigger(string action, string source)
    {
        WriteLog($"{source} triggers {action}");
        bool hasStarted = Flow.TriggerAction(action, null, () => HandleEvent($"displayed {action}"));
        WriteLog($"{source} {action} {(hasStarted ? "has started" : "has not started")}");
    }

    private void Play(List<RandomStep> steps)
    {
        _ = TouchManager.Instance;
        Flow.BackButton = BackButton.Create();
        Flow.OverlayTemplate = Objects.NewTemplate("Overlay");
        var loadingScreen = Objects.NewTemplate("Cover").Add<RandomLoadingScreen>();
        Flow.LoadingScreenTemplate = loadingScreen;
        Flow.ActionFailed += view =>
        {
            _expectedView = null;
            HandleEvent($"failed, {((RandomView)view).Title} stands");
        };
        _startFrame = FrameLoop.FrameCount;
        Flow.Launch("XML/Flow", "A");
        foreach (var step in steps)
        {
            Execute(step);
            _play.Step(step.Frames);
        }
        int idleFrames = 0;
        for (int i = 0; i < 2000 && idleFrames < 40; i++)
        {
            _play.Step();
            idleFrames = Flow.IsBusy ? 0 : idleFrames + 1;
        }
        CheckFinalState();
    }

    private void Execute(RandomStep step)
    {
        var action = _actions[step.Choice % _actions.Count];
        switch (step.Kind)
        {
            case < 8 when _seed % 4 == 0:
                var view = _expectedView = ViewNames[step.Choice % ViewNames.Length].ToString();
                bool clearsViews = step.Choice % 2 == 0;
                WriteLog($"relaunched with {view}");
                Flow.LaunchWithAction("XML/Flow", view, clearsViews, () => HandleEvent("launched"), clearsViews ? action : null, null);
                break;
            case < 12:
                _play.Hand.PressKey(Key.Escape);
                break;
            default:
                if (step.Kind < 50 || TouchManager.Instance.IsHandlingTouches) Trigger(action, "player:");
                break;
        }
    }

    // ---- Final state ----

    private void CheckFinalState()
    {
        var loadedViews = _views.Where(static view => view != null).ToArray();
        var top = Flow.CurrentView as RandomView;
        var states = string.Join(" ", loadedViews.Select(static view => $"{view.Title}:{view.State}"));
        var overlays = string.Join(" ", Flow.OverlayStack);
        WriteLog($"final state: {states}, top view {top?.Name}, expected {_expectedView}, overlays {overlays} at {OverlayDepth}");
        Expect(!Flow.IsBusy, "the flow stays busy");
        Expect(TouchManager.Instance.IsHandlingTouches, "touches stay blocked");
        Expect(top != null && top.State == (top.HasClosedItself ? ViewStateId.Closed : ViewStateId.Opened), "the top view is not open");
        Expect(_expectedView is null || top?.Key == _expectedView, $"{_expectedView} was requested, but is not the top view");
        Expect(loadedViews.Length == Flow.OverlayStack.Count, "a view was not destroyed");
        int loadedScenes = Scene.Loaded.Count(static scene => ViewNames.Contains(scene.Name, StringComparison.Ordinal));
        Expect(loadedScenes == loadedViews.Length, "a scene was not unloaded");
        Expect(loadedViews.All(view => view == top || view.HasClosedItself || view.State == ViewStateId.FocusLost), "a covered view has not lost focus");
        Expect(Flow.LoadingScreen is not { Object.ActiveSelf: true }, "the loading screen is still visible");
        Expect(OverlayDepth.HasValue == Flow.OverlayStack.Contains(true), "the overlay is visible without a popup, or missing");
        Expect(OverlayDepth is not { } depth || top == null || depth >= top.Transform.LocalPosition.Z && depth < 0, "the overlay has the wrong depth");
        foreach (var view in _views)
        {
            bool wasRemoved = view.HasClosedItself || !loadedViews.Contains(view);
            Expect(view.TimesRemoved == (wasRemoved ? 1 : 0) || !view.WasOpen, $"{view.Title} was removed {view.TimesRemoved} times");
            foreach (var failure in view.Failures) Expect(false, failure);
        }
    }

    private static float? OverlayDepth => Objects.Find("Overlay(Clone)")?.Transform.LocalPosition.Z;

    private void Expect(bool condition, string failure)
    {
        if (condition) return;
        _failures.Add(failure);
        WriteLog($"FAILURE: {failure}");
    }

    public void Dispose()
    {
        _play.Dispose();
        _folder.Dispose();
    }
}

public sealed class RandomView : View
{
    private ViewStateId _previousState = ViewStateId.Closed;
    private static RandomFlow Play => RandomFlow.Current;

    public string Title { get; private set; } = "";
    public int TimesRemoved { get; private set; }
    public bool WasOpen { get; private set; }
    public bool HasClosedItself { get; private set; }
    public List<string> Failures { get; } = [];

    protected override void OnWake()
    {
        base.OnWake();
        Title = Play.Register(this);
        if (Play.FramesFor($"{Title} loading") is > 0 and var frames)
        {
            StartLoading();
            StartTask(Later(frames, StopLoading));
        }
        Play.HandleEvent($"{Title} wakes");
    }

    protected override void OnStart()
    {
        base.OnStart();
        Play.HandleEvent($"{Title} starts");
    }

    protected override void OnDestroyed()
    {
        Play.WriteLog($"{Title} is destroyed");
        base.OnDestroyed();
    }

    public override void OnViewLoading(Dictionary<string, object?>? parameters)
    {
        Play.HandleEvent($"{Title} loading");
        base.OnViewLoading(parameters);
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        CheckOrder("loaded", ViewStateId.Loaded, ViewStateId.Closed);
    }

    public override void OpenView(Dictionary<string, object?>? parameters)
    {
        WasOpen = true;
        CheckOrder("open", ViewStateId.Opening, ViewStateId.Loaded);
        base.OpenView(parameters);
    }

    public override void GainFocus(Dictionary<string, object?>? parameters)
    {
        HasClosedItself = false;
        CheckOrder("focus", ViewStateId.Opening, ViewStateId.FocusLost);
        base.GainFocus(parameters);
    }

    public override void CloseView(Dictionary<string, object?>? parameters)
    {
        CheckOrder("close", ViewStateId.Closing, ViewStateId.Loaded, ViewStateId.Opened, ViewStateId.FocusLost);
        base.CloseView(parameters);
    }

    public override void LoseFocus(Dictionary<string, object?>? parameters)
    {
        CheckOrder("blur", ViewStateId.FocusLosing, ViewStateId.Opened);
        base.LoseFocus(parameters);
    }

    public override void HandleAction(string? action, Dictionary<string, object?>? parameters)
    {
        Play.HandleEvent($"{Title} handles {action}");
        base.HandleAction(action, parameters);
    }

    public override bool OnTriggerAction(string? action, Dictionary<string, object?>? parameters)
    {
        if (Play.Occurs($"{Title} refuses", 15)) return false;
        Play.ExpectTargetOf(action!);
        Play.HandleEvent($"{Title} is asked {action}");
        return true;
    }

    protected override void StartOpeningSequence() => RunTransition("opening", base.StartOpeningSequence);
    protected override void StartFocusGainingSequence() => RunTransition("focusing", base.StartFocusGainingSequence);
    protected override void StartClosingSequence() => RunTransition("closing", base.StartClosingSequence);
    protected override void StartFocusLosingSequence() => RunTransition("blurring", base.StartFocusLosingSequence);

    private void RunTransition(string eventName, Action finish)
    {
        int frames = Play.FramesFor($"{Title} {eventName}");
        if (frames == 0) finish();
        else StartTask(Later(frames, finish));
    }

    private static IEnumerator Later(int frames, Action finish)
    {
        for (int i = 0; i < frames; i++) yield return null;
        finish();
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        Play.HandleEvent($"{Title} opened");
        if (Play.Occurs($"{Title} closes by itself", 40)) StartTask(Later(5, CloseItself));
    }

    private void CloseItself()
    {
        if (State != ViewStateId.Opened) return;
        Play.WriteLog($"{Title} closes by itself");
        HasClosedItself = true;
        CloseView(null);
    }

    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        Play.HandleEvent($"{Title} focused");
    }

    protected override void OnViewClosed()
    {
        base.OnViewClosed();
        Play.HandleEvent($"{Title} closed");
    }

    protected override void OnFocusLost()
    {
        base.OnFocusLost();
        Play.HandleEvent($"{Title} blurred");
    }

    protected override void OnRemoved()
    {
        TimesRemoved++;
        Play.HandleEvent($"{Title} leaves");
    }

    private void CheckOrder(string eventName, ViewStateId newState, params ReadOnlySpan<ViewStateId> allowedStates)
    {
        bool isAllowed = allowedStates.Contains(_previousState) || HasClosedItself;
        if (!isAllowed) Failures.Add($"{Title} receives {eventName} after {_previousState}");
        _previousState = newState switch
        {
            ViewStateId.Opening => ViewStateId.Opened,
            ViewStateId.FocusLosing => ViewStateId.FocusLost,
            _ => newState
        };
        Play.HandleEvent($"{Title} {eventName}");
    }
}

public sealed class RandomLoadingScreen : LoadingScreen
{
    protected override void OnShowSequenceStarted() => Later("cover", OnShown);
    protected override void OnHidingSequenceStarted() => Later("uncover", OnHidden);

    private void Later(string eventName, Action finish)
    {
        RandomFlow.Current.HandleEvent(eventName);
        StartTask(Wait());

        IEnumerator Wait()
        {
            for (int i = 0; i < 3; i++) yield return null;
            finish();
        }
    }
}
