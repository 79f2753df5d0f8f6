namespace Kestry.Debugging.Dashboard;

/// <summary>Represents a tab that has been opened in the dashboard.</summary>
/// <remarks>Contains a button that shows the tab, and another one that closes it.</remarks>
public sealed class TabButton : Component
{
    [Authored] private Button? _tabActivatorButton = null, _tabCloseButton = null;
    [Authored] private Text? _text = null;

    public event Action<TabButton>? Chosen, Closed;

    public string TabName
    {
        get;
        set
        {
            field = Name = value;
            if (_text != null) _text.Value = value;
        }
    } = "";

    /// <summary>True while the button's tab is shown. Tapping the button then has no effect.</summary>
    public bool IsSelected
    {
        set
        {
            if (_tabActivatorButton != null) _tabActivatorButton.Interactable = !value;
        }
    }

    protected override void OnWake()
    {
        _tabActivatorButton?.Click.Add(() => Guard.Raise(Chosen, this));
        _tabCloseButton?.Click.Add(() => Guard.Raise(Closed, this));
    }
}
