namespace Kestry.Debugging.Dashboard;

/// <summary>Lies over the game, with a row for each counter that is watched, and takes pictures of the screen.</summary>
public sealed class StatisticsOverlay : Component
{
    private const string SnapshotName = "StatisticsSnapShot_{0}_{1}.png";

    [Authored] private LayoutRect? _verticalLayoutGroup = null;
    [Authored] private Button? _grabSnapShotButton = null;
    /// <summary>Copied for each row.</summary>
    [Authored] private StatisticsDataLabel? _dataTrackingLabel = null;

    private readonly List<StatisticsDataLabel> _dataLabels = [];
    private int _counter;

    protected override void OnWake() => _grabSnapShotButton?.Click.Add(GrabSnapshot);

    public void UpdateVisuals()
    {
        var watched = Statistics.ActiveProfilers;
        foreach (var gone in _dataLabels.FindAll(label => !watched.Contains(label.Recorder)))
        {
            _dataLabels.Remove(gone);
            Objects.Destroy(gone.Object);
        }
        foreach (var recorder in watched)
        {
            if (_dataLabels.Exists(label => label.Recorder == recorder)) continue;
            var made = Objects.Copy(_dataTrackingLabel!, _verticalLayoutGroup);
            made.Recorder = recorder;
            _dataLabels.Add(made);
        }
    }

    /// <summary>Next to all that were taken before, in other runs, too. The log tells where it lies.</summary>
    private void GrabSnapshot()
    {
        var scene = string.Join('_', Scene.Active.Name.Split(Path.GetInvalidFileNameChars()));
        string name;
        do name = string.Format(System.Globalization.CultureInfo.InvariantCulture, SnapshotName, scene, _counter++);
        while (File.Exists(Path.Combine(App.PersistentFolder, name)));
        Painter.Current.CaptureScreen(name);
    }
}

/// <summary>A counter and its value, which is written anew when it has changed.</summary>
public sealed class StatisticsDataLabel : Component
{
    [Authored] private Text? _fieldTitle = null, _dataField = null;
    private double _shown = double.NaN;

    public KestryProfilerRecorder? Recorder
    {
        get;
        set
        {
            field = value;
            if (_fieldTitle != null && value is not null) _fieldTitle.Value = string.Format(System.Globalization.CultureInfo.InvariantCulture, _fieldTitle.Value, value.Key);
        }
    }

    protected override void Update()
    {
        if (Recorder is null || _dataField == null || Statistics.Read(Recorder) is var value && value == _shown) return;
        _shown = value;
        _dataField.Value = value.ToString(System.Globalization.CultureInfo.InvariantCulture);
    }
}

/// <summary>How many pictures a second there were on the whole of late.</summary>
public sealed class AverageFpsDisplay : Component
{
    [Authored] private Text? _fpsTextDisplay = null;

    private readonly Queue<float> _fpsValuesOverTime = [];
    private double _shown;

    protected override void Update()
    {
        if (Clock.UnscaledDelta <= 0) return;                // it would make the average endless
        _fpsValuesOverTime.Enqueue(1 / Clock.UnscaledDelta);
        while (_fpsValuesOverTime.Count >= Statistics.SamplingSize) _fpsValuesOverTime.Dequeue();
        double sum = 0;
        foreach (float rate in _fpsValuesOverTime) sum += rate;
        double average = Math.Round(sum / _fpsValuesOverTime.Count, 3);
        if (average == _shown || _fpsTextDisplay == null) return;
        _shown = average;
        _fpsTextDisplay.Value = average.ToString(System.Globalization.CultureInfo.InvariantCulture);
    }
}
