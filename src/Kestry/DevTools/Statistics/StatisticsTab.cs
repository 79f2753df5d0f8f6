using System.Globalization;
using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Debugging.Dashboard;

/// <summary>Lets developers select performance counters, which are then shown over the game.</summary>
/// <remarks>The selected counters can also be shown from launch.</remarks>
public sealed class StatisticsTab : ContentTab
{
    private const string StatisticsTabSaveKey = "StatisticsSaveTabData";

    public override string ContentName => "Statistics";
    protected override string ContentTemplateUri =>
        "com.kestry.debugging.dashboard/OtherResources/Prefabs/Statistics/StatisticsTab.prefab";

    public bool EnabledOnLaunch { get; private set; }

    public override void Load()
    {
        base.Load();
        EnabledOnLaunch = GetPrewarmState();
        if (EnabledOnLaunch) LoadLaunchValues();
    }

    protected override void ContentInstantiated(SceneObject createdObject) =>
        createdObject.Get<StatisticsTabLayout>()?.SetStatisticsTabReference(this);

    /// <summary>Shows the saved selection of performance counters in an overlay on the screen.</summary>
    /// <remarks>If the selection can't be read, the overlay is empty.</remarks>
    private static void LoadLaunchValues()
    {
        var saved = KestryJson.JSONDecode(SaveManager.Instance.Load(StatisticsTabSaveKey, "")) as ArrayList ?? [];
        Statistics.UpdateProfilerList([.. saved.OfType<string>()]);
        Statistics.SetupVisualOverlay();
    }

    public void SetLaunchValues(IReadOnlyList<string> ids)
    {
        UpdatePrewarmState(true);
        SaveManager.Instance.Save(StatisticsTabSaveKey, KestryJson.JSONEncode(ids.ToArray())!);
    }

    public void ClearLaunchValues()
    {
        UpdatePrewarmState(false);
        SaveManager.Instance.Remove(StatisticsTabSaveKey);
    }
}

/// <summary>
/// The UI of the statistics tab: a button to select each performance counter, and controls for the overlay that
/// displays the selected ones.
/// </summary>
public sealed class StatisticsTabLayout : Component
{
    [Authored] private LayoutRect? _bottomViewContent = null;
    /// <summary>The template for the buttons that select performance counters. It is copied for each counter.</summary>
    [Authored] private Toggle? _recorderButton = null;
    [Authored] private Button? _enableStatisticsUIButton = null, _setDefaultProfilersButton = null;
    [Authored] private InputField? _setSamplingSize = null;
    [Authored] private Toggle? _showStatsOnLaunch = null;

    /// <summary>In the order in which they were selected.</summary>
    private readonly List<string> _watchedProfilers = [];
    private StatisticsTab? _statisticsTabReference;

    public void SetStatisticsTabReference(StatisticsTab tab)
    {
        _statisticsTabReference = tab;
        if (_showStatsOnLaunch == null) return;
        _showStatsOnLaunch.Value = tab.EnabledOnLaunch;
        _showStatsOnLaunch.Changed.Add(on =>
        {
            if (on) SetLaunchValues();
            else tab.ClearLaunchValues();
        });
    }

    protected override void OnWake()
    {
        foreach (var recorder in KestryProfilerRecorder.All)
        {
            var button = Objects.Copy(_recorderButton!, _bottomViewContent);
            button.Object.KeepOutOfCopies().Name = recorder.Key;
            if (button.Object.InChildren<Text>() is { } label) label.Value = recorder.Label;
            button.Changed.Add(on =>
            {
                if (on) _watchedProfilers.Add(recorder.Id);
                else _watchedProfilers.Remove(recorder.Id);
            });
            button.Value = Statistics.IsRecorderCurrentlyActive(recorder.Id);
        }
        _setSamplingSize?.SetWithoutNotice(Statistics.SamplingSize.ToString(CultureInfo.InvariantCulture));
        _enableStatisticsUIButton?.Click.Add(() => Apply(() => Statistics.UpdateProfilerList(_watchedProfilers)));
        _setDefaultProfilersButton?.Click.Add(() => Apply(Statistics.EnableDefaultOptions));
    }

    /// <summary>
    /// Selects performance counters, shows them in the overlay until the app quits, and closes the dashboard.
    /// </summary>
    private void Apply(Action selectCounters)
    {
        selectCounters();
        if (int.TryParse(_setSamplingSize?.Value, CultureInfo.InvariantCulture, out int size))
            Statistics.SamplingSize = size;
        Statistics.SetupVisualOverlay();
        // Saves the counters whose buttons are on in this tab, so that the overlay shows them from the next launch.
        if (_showStatsOnLaunch is { Value: true }) SetLaunchValues();
        Objects.FindFirst<Dashboard>()?.Deactivate();
    }

    private void SetLaunchValues()
    {
        if (_watchedProfilers.Count > 0) _statisticsTabReference?.SetLaunchValues(_watchedProfilers);
    }
}
