namespace Kestry.Debugging.Dashboard;

/// <summary>A tab of the panel. It builds its content when it is shown, and may go on working while it is not.</summary>
public interface IContent
{
    /// <summary>No other tab has it.</summary>
    string ContentName { get; }
    /// <summary>Its place among the tab buttons; -1 without one.</summary>
    int TabIndex { get; set; }
    /// <summary>It can be chosen from the list.</summary>
    bool DisplayInDashboard { get; }

    void LoadElements(LayoutRect targetParent);
    void UnloadElements();
    void Save();
    /// <summary>Takes up what was saved, and begins anew what goes on in the background.</summary>
    void Load();
}

public enum ScrollContentType { None, Simple, VerticalLayoutGroup }

/// <summary>A tab that wants to lie on a sheet of a certain kind.</summary>
public interface IScrollableContent
{
    ScrollContentType ScrollContentType { get; }
}
