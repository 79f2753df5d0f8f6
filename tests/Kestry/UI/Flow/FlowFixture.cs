using Kestry.Flow;

namespace Kestry.Tests.UI.Flow;

/// <summary>Records the calls that it receives from the flow.</summary>
/// <remarks>Its loading and its transitions can take several frames.</remarks>
public sealed class RecordingView : View
{
    public int TimesRemoved { get; private set; }
    public object? Page { get; private set; }

    protected override void OnWake()
    {
        base.OnWake();
        if (FlowFixture.Current.LoadingFrames > 0) StartTask(LoadForSomeFrames());
        FlowFixture.Current.React($"{Name} woke");
    }

    protected override void OnStart()
    {
        base.OnStart();
        FlowFixture.Current.React($"{Name} started");
    }

    private IEnumerator LoadForSomeFrames()
    {
        StartLoading();
        for (int i = 0; i < FlowFixture.Current.LoadingFrames; i++) yield return null;
        StopLoading();
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        Page = GetParameter("Page");
        base.OnViewLoaded(parameters);
        Note("loaded");
    }

    public override void OpenView(Dictionary<string, object?>? parameters)
    {
        Note("open");
        base.OpenView(parameters);
    }

    public override void GainFocus(Dictionary<string, object?>? parameters)
    {
        Note("focus");
        base.GainFocus(parameters);
    }

    public override void CloseView(Dictionary<string, object?>? parameters)
    {
        Note("close");
        base.CloseView(parameters);
    }

    public override void LoseFocus(Dictionary<string, object?>? parameters)
    {
        Note("blur");
        base.LoseFocus(parameters);
    }

    public override void HandleAction(string? action, Dictionary<string, object?>? parameters)
    {
        Note("handle");
        base.HandleAction(action, parameters);
    }

    protected override void StartOpeningSequence() => RunTransition(base.StartOpeningSequence);
    protected override void StartFocusGainingSequence() => RunTransition(base.StartFocusGainingSequence);
    protected override void StartClosingSequence() => RunTransition(base.StartClosingSequence);
    protected override void StartFocusLosingSequence() => RunTransition(base.StartFocusLosingSequence);

    private void RunTransition(Action finish)
    {
        int frames = FlowFixture.Current.TransitionFrames;
        if (frames == 0) finish();
        else StartTask(Wait());

        IEnumerator Wait()
        {
            for (int i = 0; i < frames; i++) yield return null;
            finish();
        }
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        FlowFixture.Current.React($"{Name} opened");
    }

    protected override void OnRemoved() => TimesRemoved++;

    private void Note(string what) => FlowFixture.Current.RecordEvent($"{Name} {what}");
}

/// <summary>A flow with a few test views, and the list of calls that they have received.</summary>
public sealed class FlowFixture : IDisposable
{
    private const string Graph = """
        <flow>
            <action key="A" view="A"/> <action key="B" view="B"/> <action key="B.loading" view="B" loading="true"/> <action key="A.reload" view="A" reload="true"/>
            <action key="A.reloading" view="A" reload="true" loading="true"/>
            <action key="P" view="P" popup="true"/> <action key="Q" view="Q" popup="true"/> <action key="P.reload" view="P" popup="true" reload="true"/>
            <action key="Q.loading" view="Q" popup="true" loading="true"/>
            <action key="Q.forP" view="Q" popup="true" unstackPreviousPopup="true"/> <action key="Q.forAll" view="Q" popup="true" unstackAllPopup="true"/>
            <action key="B.forAll" view="B" unstackAllPopup="true"/> <action key="Gone" view="Missing"/> <action key="Gone.loading" view="Missing" loading="true"/> <action key="Nowhere" view="Missing" popup="true"/> <action key="Nowhere.loading" view="Missing" popup="true" loading="true"/>
            <action key="CLOSE"/> <action key="CloseAll" unstackAllPopup="true"/>
            <action key="CLOSE.later" queue="true"/> <action key="Q.later" view="Q" popup="true" queue="true"/> <action key="B.later" view="B" queue="true"/>
            <view key="A" name="A"/> <view key="B" name="B"/> <view key="P" name="P"/> <view key="Q" name="Q"/> <view key="Missing" name="Missing"/>
        </flow>
        """;

    private readonly TestContent _folder = new();
    private readonly List<string> _events = [];
    private readonly Dictionary<string, string> _reactions = [];

    public FlowFixture(string graph = Graph, Dictionary<string, string>? files = null)
    {
        Current = this;
        _folder.Write("test/XML/Flow.xml", graph);
        foreach (var name in (string[])["A", "B", "P", "Q"])
            _folder.Write($"test/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "RecordingView"}]}]}""");
        _folder.Write("test/Scenes/Missing.scene.json", """{"objects": []}""");
        foreach (var (path, text) in files ?? []) _folder.Write($"test/{path}.json", text);
    }

    public static FlowFixture Current { get; private set; } = null!;

    public Play Play { get; } = new();
    public FlowManager Flow => FlowManager.Instance;
    public int TransitionFrames { get; set; }
    public int LoadingFrames { get; set; }
    /// <summary>The actions whose callback was called, because their view was displayed.</summary>
    public List<string> Displayed { get; } = [];

    public FlowFixture Launch()
    {
        Flow.Launch("XML/Flow", "A");
        Settle();
        _events.Clear();
        return this;
    }

    public bool Trigger(string action) => Flow.TriggerAction(action, null, () => Displayed.Add(action));

    /// <summary>Triggers an action once, as soon as a view reports this event, such as "P loaded".</summary>
    /// <remarks>The method of the view is still running then.</remarks>
    public void On(string eventName, string action) => _reactions[eventName] = action;

    /// <summary>
    /// Makes a view throw an exception once, in the method that reports this event, such as "A close".
    /// </summary>
    public void Fail(string eventName) => _reactions[eventName] = "";

    public void RecordEvent(string eventName)
    {
        _events.Add(eventName);
        React(eventName);
    }

    public void React(string eventName)
    {
        if (!_reactions.Remove(eventName, out var action)) return;
        if (action.Length == 0) throw new InvalidOperationException("on purpose");
        Trigger(action);
    }

    /// <summary>Waits until the flow has been idle for some frames.</summary>
    public void Settle()
    {
        int idleFrames = 0;
        Play.StepUntil(() => (idleFrames = Flow.IsBusy ? 0 : idleFrames + 1) > 5, seconds: 5);
    }

    public string TakeEvents()
    {
        var events = string.Join(", ", _events);
        _events.Clear();
        return events;
    }

    /// <summary>The names of the loaded scenes, without the scene in which the app has started.</summary>
    public string Scenes => string.Join(" ", Scene.Loaded
        .Where(static scene => scene.Name.Length <= 1)
        .Select(static scene => scene.Name)
        .Order());

    public void Dispose()
    {
        Play.Dispose();
        _folder.Dispose();
    }
}
