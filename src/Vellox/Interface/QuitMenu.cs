using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.Vellox.UI;

/// <summary>Go on, or leave? Each answer is given once.</summary>
public sealed class QuitMenu : Component, IUIElement
{
    [Authored] private UIButton? _quitUIButton = null;
    [Authored] private UIButton? _resumeUIButton = null;
    [Authored] private Panel? _panel = null;
    [Authored] private string _id = "";

    public event Action<QuitMenu>? Quit;
    public event Action<QuitMenu>? Resume;
    public event Action<IHideable>? Hidden;
    public event Action<IShowable>? Shown;

    public string ID => _id;

    public void Show()
    {
        if (_panel != null) _panel!.Show();
    }

    public void Hide()
    {
        if (_panel != null) _panel!.Hide();
    }

    protected override void OnEnabled()
    {
        if (_quitUIButton != null) _quitUIButton!.ButtonFiredResponse += OnQuitFired;
        if (_resumeUIButton != null) _resumeUIButton!.ButtonFiredResponse += OnResumeFired;
        if (_panel == null) return;
        _panel!.Hidden += OnPanelHidden;
        _panel.Shown += OnPanelShown;
    }

    protected override void OnDisabled()
    {
        if (_quitUIButton is not null) _quitUIButton.ButtonFiredResponse -= OnQuitFired;
        if (_resumeUIButton is not null) _resumeUIButton.ButtonFiredResponse -= OnResumeFired;
        if (_panel is null) return;
        _panel.Hidden -= OnPanelHidden;
        _panel.Shown -= OnPanelShown;
    }

    private void OnQuitFired()
    {
        _quitUIButton!.ButtonFiredResponse -= OnQuitFired;
        Quit?.Invoke(this);
    }

    private void OnResumeFired()
    {
        _resumeUIButton!.ButtonFiredResponse -= OnResumeFired;
        Resume?.Invoke(this);
    }

    private void OnPanelHidden(IHideable panel) => Hidden?.Invoke(this);
    private void OnPanelShown(IShowable panel) => Shown?.Invoke(this);
}
