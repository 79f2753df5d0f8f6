using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>A UI element that is shown and hidden with a panel. It forwards the events of the panel.</summary>
public abstract class PanelElement : Component, IUIElement
{
    [Authored] private Panel? _panel = null;
    [Authored] private string _id = "";

    public event Action<IHideable>? Hidden;
    public event Action<IShowable>? Shown;

    public string ID { get => _id; set => _id = value; }

    public virtual void Show()
    {
        if (_panel != null) _panel.Show();
    }

    public virtual void Hide()
    {
        if (_panel != null) _panel.Hide();
    }

    protected override void OnEnabled()
    {
        if (_panel == null) return;
        _panel.Hidden += OnPanelHidden;
        _panel.Shown += OnPanelShown;
    }

    protected override void OnDisabled()
    {
        if (_panel is null) return;
        _panel.Hidden -= OnPanelHidden;
        _panel.Shown -= OnPanelShown;
    }

    protected override void OnDestroyed() => (Hidden, Shown) = (null, null);

    private void OnPanelHidden(IHideable panel) => Guard.Raise(Hidden, this);
    private void OnPanelShown(IShowable panel) => Guard.Raise(Shown, this);
}
