using Kestry.Cameras;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>What parents can change and read. While it is open nobody draws the world behind it.</summary>
public sealed class SettingsView : KUIView
{
    private const string GUICamera = "GUICamera";

    /// <summary>Holds the rows.</summary>
    [Authored] private Transform? _content = null;

    private readonly List<SceneObject> _customRows = [];
    private readonly List<Camera> _resting = [];

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        SettingsInitializer.ConfigurationUpdated += OnConfigurationUpdated;
        OnConfigurationUpdated(SettingsInitializer.Configuration);
        UpdateEnabledSections();
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        if (_resting.Count > 0 || CameraManager.IsInstanceNull) return;
        var cameras = CameraManager.Instance;
        _resting.AddRange(cameras.AllBut(GUICamera).Where(static camera => camera.Enabled));
        cameras.SetAllCamerasEnabled(false, [GUICamera]);
    }

    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        UpdateEnabledSections();
        LinkRowsAnew();
    }

    protected override void OnRemoved()
    {
        SettingsInitializer.ConfigurationUpdated -= OnConfigurationUpdated;
        foreach (var camera in _resting)
            if (camera != null) camera.Enabled = true;
        _resting.Clear();
    }

    private void UpdateEnabledSections()
    {
        foreach (var section in Object.AllInChildren<SettingsSection>(inactive: true)) section.UpdateEnabledStatus();
    }

    /// <summary>Rows may have come and gone, and arrow keys are to find those that are there now.</summary>
    private void LinkRowsAnew()
    {
        if (_content != null && _content.Object.Get<CanvasElementEvents>() is { } rows) rows.ForceRebuild();
    }

    // ---- Configuration ----

    private void OnConfigurationUpdated(SettingsConfiguration? configuration)
    {
        if (configuration is null) return;
        SetConfiguration(configuration);
        configuration.WarnAboutUnknownSections(Object.AllInChildren<SettingsSection>(inactive: true).Select(static section => section.RowId));
        SetStyle(Style);
        LinkRowsAnew();
    }

    public void SetConfiguration(SettingsConfiguration? configuration)
    {
        if (configuration is null) return;
        InsertCustomRows(configuration.CustomButtons);
        foreach (var part in Object.AllInChildren<ISettingsConfigurable>(inactive: true)) part.Configuration = configuration;
    }

    /// <summary>In place of those before.</summary>
    private void InsertCustomRows(IReadOnlyList<SceneObject?> templates)
    {
        foreach (var row in _customRows)
        {
            if (row == null) continue;
            row.Transform.SetParent(null, keepWorld: false);
            Objects.Destroy(row);
        }
        _customRows.Clear();
        if (_content == null) return;
        foreach (var template in templates)
        {
            if (template == null) continue;
            var row = Objects.Copy(template, _content);
            row.KeepOutOfCopies().Name = template.Name;
            row.Transform.LocalScale = Vector3.One;
            _customRows.Add(row);
            Place(row);
        }
    }

    /// <summary>"Row03" and whatever follows is the row of that number; the others come before the last one.</summary>
    private void Place(SceneObject row)
    {
        int count = _content!.Children.Count;
        if (row.Name.Length < 5 || !int.TryParse(row.Name.AsSpan(3, 2), System.Globalization.NumberStyles.None, System.Globalization.CultureInfo.InvariantCulture, out int place))
        {
            row.Transform.SiblingIndex = Math.Max(0, count - 2);
            return;
        }
        row.Transform.SiblingIndex = Math.Min(place, count - 1);
        for (int i = place + 1; i < count; i++) _content.Children[i].Object.Name = $"Row{i:00}";
    }
}
