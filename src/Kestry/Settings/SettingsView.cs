using System.Globalization;
using Kestry.Cameras;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>The settings of the game, which are meant for the player's parents.</summary>
/// <remarks>While they are open, only the camera of the GUI is enabled.</remarks>
public sealed class SettingsView : KUIView
{
    /// <summary>The parent of the rows.</summary>
    [Authored] private Transform? _content = null;

    private readonly List<SceneObject> _customRows = [];
    private readonly CoveredCameras _coveredCameras = new();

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
        _coveredCameras.Disable();
    }

    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        UpdateEnabledSections();
        UpdateNavigation();
    }

    protected override void OnRemoved()
    {
        SettingsInitializer.ConfigurationUpdated -= OnConfigurationUpdated;
        _coveredCameras.Restore();
    }

    private void UpdateEnabledSections()
    {
        foreach (var section in Object.AllInChildren<SettingsSection>(inactive: true)) section.UpdateEnabledStatus();
    }

    /// <summary>Updates the links for arrow keys, because rows may have been shown or hidden.</summary>
    private void UpdateNavigation()
    {
        if (_content != null && _content.Object.Get<CanvasElementEvents>() is { } rows) rows.ForceRebuild();
    }

    // ---- Configuration ----

    private void OnConfigurationUpdated(SettingsConfiguration? configuration)
    {
        if (configuration is null) return;
        SetConfiguration(configuration);
        var sections = Object.AllInChildren<SettingsSection>(inactive: true);
        configuration.WarnAboutUnknownSections(sections.Select(static section => section.RowId));
        SetStyle(Style);
        UpdateNavigation();
    }

    public void SetConfiguration(SettingsConfiguration? configuration)
    {
        if (configuration is null) return;
        InsertCustomRows(configuration.CustomButtons);
        foreach (var part in Object.AllInChildren<ISettingsConfigurable>(inactive: true))
            part.Configuration = configuration;
    }

    /// <summary>Removes the custom rows of the previous configuration, and creates a row from each template.</summary>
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

    /// <summary>
    /// Moves a row to the index in its name, such as "Row03Reset", and renumbers those after it. Rows without an index
    /// are inserted before the last row.
    /// </summary>
    private void Place(SceneObject row)
    {
        int count = _content!.Children.Count;
        var digits = row.Name.Length < 5 ? default : row.Name.AsSpan(3, 2);
        if (!int.TryParse(digits, NumberStyles.None, CultureInfo.InvariantCulture, out int index))
        {
            row.Transform.SiblingIndex = Math.Max(0, count - 2);
            return;
        }
        row.Transform.SiblingIndex = Math.Min(index, count - 1);
        for (int i = index + 1; i < count; i++) _content.Children[i].Object.Name = $"Row{i:00}";
    }
}
