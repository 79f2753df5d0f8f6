using Kestry.Saving;

namespace Kestry.Debugging.Dashboard;

/// <summary>Base class of dashboard tabs that save the position of their button among all tab buttons.</summary>
/// <remarks>
/// The background work of a tab can be set to start when the app is launched, and not only when the tab is first shown.
/// </remarks>
public abstract class SerializableTab : IContent
{
    private int _tabIndex = -1;
    private bool _savedValuesChanged;

    public abstract string ContentName { get; }
    public virtual bool DisplayInDashboard => true;
    public virtual string TabIndexSaveKey => "TracewellDashboard.Index." + ContentName;

    public int TabIndex
    {
        get => _tabIndex;
        set => (_tabIndex, _savedValuesChanged) = (value, true);
    }

    public abstract void LoadElements(LayoutRect targetParent);
    public abstract void UnloadElements();

    public virtual void Save()
    {
        if (!_savedValuesChanged || SaveManager.IsInstanceNull) return;
        SaveManager.Instance.Save(TabIndexSaveKey, _tabIndex);
        _savedValuesChanged = false;
    }

    /// <summary>Loads the position of the tab's button among all tab buttons.</summary>
    /// <remarks>Does nothing if the position has changed and is not saved yet.</remarks>
    public virtual void Load()
    {
        if (!_savedValuesChanged && !SaveManager.IsInstanceNull)
            _tabIndex = SaveManager.Instance.Load(TabIndexSaveKey, -1);
    }

    // ---- Running from launch ----

    public bool GetPrewarmState() => PrewarmList.Read().Contains(ContentName);

    public virtual void UpdatePrewarmState(bool enablePrewarm)
    {
        var names = PrewarmList.Read();
        if (!enablePrewarm) names.Remove(ContentName);
        else if (!names.Contains(ContentName)) names.Add(ContentName);
        PrewarmList.Write(names);
    }
}

/// <summary>The names of the dashboard tabs that start their background work when the app is launched.</summary>
internal static class PrewarmList
{
    private const string Key = "TabsToPrewarm";

    public static List<string> Read() =>
        [.. Preferences.GetText(Key).Split(',', StringSplitOptions.RemoveEmptyEntries)];

    public static void Write(List<string> names)
    {
        if (names.Count > 0) Preferences.Set(Key, string.Join(',', names));
        else Preferences.Delete(Key);
        Preferences.Save();
    }
}
