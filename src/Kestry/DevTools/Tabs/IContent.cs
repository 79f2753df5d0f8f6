namespace Kestry.Debugging.Dashboard;

/// <summary>A tab of the dashboard. It creates its content when it is shown, but may also work in the background.</summary>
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
    /// Loads the saved state of the tab. Some tabs also work while they are not shown, for example to collect log messages: this method restarts that work.
    /// </summary>
    void Load();
}

public enum ScrollContentType { None, Simple, VerticalLayoutGroup }

/// <summary>A tab that needs a certain kind of layout in the scroll view.</summary>
public interface IScrollableContent
{
    ScrollContentType ScrollContentType { get; }
}
