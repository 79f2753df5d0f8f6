namespace Kestry.Debugging.Dashboard;

/// <summary>A tab of the dashboard.</summary>
/// <remarks>It creates its content when it is shown, but may also work in the background.</remarks>
public interface IContent
{
    /// <summary>The unique name of the tab.</summary>
    string ContentName { get; }
    /// <summary>Index of the tab's button. -1 if it has none.</summary>
    int TabIndex { get; set; }
    /// <summary>Whether the tab can be chosen from the dropdown list of the dashboard.</summary>
    bool DisplayInDashboard { get; }

    void LoadElements(LayoutRect targetParent);
    void UnloadElements();
    void Save();
    /// <summary>
    /// Loads the saved state of the tab. If the tab is set to work in the background, for example to record log
    /// messages, this method also starts that work.
    /// </summary>
    void Load();
}

public enum ScrollContentType { None, Simple, VerticalLayoutGroup }

/// <summary>A tab that selects how the scroll view of the dashboard arranges its content.</summary>
public interface IScrollableContent
{
    ScrollContentType ScrollContentType { get; }
}
