namespace Kestry.Debugging.Dashboard;

/// <summary>Shows a row for each selected counter over the game, and takes screenshots.</summary>
public sealed class StatisticsOverlay : Component
{
    private const string SnapshotName = "StatisticsSnapShot_{0}_{1}.png";

    [Authored] private LayoutRect? _verticalLayoutGroup = null;
    [Authored] private Button? _grabSnapShotButton = null;
    /// <summary>The template of a row. It is copied for each selected counter.</summary>
    [Authored] private StatisticsDataLabel? _dataTrackingLabel = null;

    private readonly List<StatisticsDataLabel> _dataLabels = [];
    private int _counter;

    protected override void OnWake() => _grabSnapShotButton?.Click.Add(GrabSnapshot);

    public void UpdateVisuals()
    {
        var selected = Statistics.ActiveProfilers;
        foreach (var deselected in _dataLabels.FindAll(label => !selected.Contains(label.Recorder)))
        {
            _dataLabels.Remove(deselected);
            Objects.Destroy(deselected.Object);
        }
        foreach (var recorder in selected)
        {
            if (_dataLabels.Exists(label => label.Recorder == recorder)) continue;
            var made = Objects.Copy(_dataTrackingLabel!, _verticalLayoutGroup);
            made.Recorder = recorder;
            _dataLabels.Add(made);
        }
    }

    /// <summary>
    /// Saves a screenshot under a new name, so that no earlier one is overwritten, not even one of another session. The
    /// log contains its path.
    /// </summary>
    private void GrabSnapshot()
    {
        var scene = string.Join('_', Scene.Active.Name.Split(Path.GetInvalidFileNameChars()));
        string name;
        do name = string.Format(System.Globalization.CultureInfo.InvariantCulture, SnapshotName, scene, _counter++);
        while (File.Exists(Path.Combine(App.PersistentFolder, name)));
        Painter.Current.CaptureScreen(name);
    }
}

/// <summary>Shows the name and the value of a counter. The text is only updated when the value has changed.</summary>
public sealed class StatisticsDataLabel : Component
{
    [Authored] private Text? _fieldTitle = null, _dataField = null;
    private double _shownValue = double.NaN;

    public KestryProfilerRecorder? Recorder
    {
        get;
        set
        {
            field = value;
            if (_fieldTitle == null || value is null) return;
            var culture = System.Globalization.CultureInfo.InvariantCulture;
            _fieldTitle.Value = string.Format(culture, _fieldTitle.Value, value.Key);
        }
    }

    protected override void Update()
    {
        if (Recorder is null || _dataField == null) return;
        var value = Statistics.Read(Recorder);
        if (value == _shownValue) return;
        _shownValue = value;
        _dataField.Value = value.ToString(System.Globalization.CultureInfo.InvariantCulture);
    }
}

/// <summary>Shows the average frame rate of the last frames.</summary>
/// <remarks><see cref="Statistics.SamplingSize"/> limits the number of these frames.</remarks>
public sealed class AverageFpsDisplay : Component
{
    [Authored] private Text? _fpsTextDisplay = null;

    private readonly Queue<float> _fpsValuesOverTime = [];
    private double _shownValue;

    protected override void Update()
    {
        if (Clock.UnscaledDelta <= 0) return;                // a division by 0 would make the average infinite
        _fpsValuesOverTime.Enqueue(1 / Clock.UnscaledDelta);
        while (_fpsValuesOverTime.Count >= Statistics.SamplingSize) _fpsValuesOverTime.Dequeue();
        double sum = 0;
        foreach (float rate in _fpsValuesOverTime) sum += rate;
        double average = Math.Round(sum / _fpsValuesOverTime.Count, 3);
        if (average == _shownValue || _fpsTextDisplay == null) return;
        _shownValue = average;
        _fpsTextDisplay.Value = average.ToString(System.Globalization.CultureInfo.InvariantCulture);
    }
}
