using Kestry.UI.Components;

namespace Kestry.Vellox.UI;

/// <summary>Asks whether the player wants to quit or to resume. Each button works only once.</summary>
public sealed class QuitMenu : PanelElement
{
    [Authored] private UIButton? _quitUIButton = null;
    [Authored] private UIButton? _resumeUIButton = null;

    public event Action<QuitMenu>? Quit;
    public event Action<QuitMenu>? Resume;

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (_quitUIButton != null) _quitUIButton.ButtonFiredResponse += OnQuitFired;
        if (_resumeUIButton != null) _resumeUIButton.ButtonFiredResponse += OnResumeFired;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (_quitUIButton is not null) _quitUIButton.ButtonFiredResponse -= OnQuitFired;
        if (_resumeUIButton is not null) _resumeUIButton.ButtonFiredResponse -= OnResumeFired;
    }

    private void OnQuitFired()
    {
        _quitUIButton!.ButtonFiredResponse -= OnQuitFired;
        Guard.Raise(Quit, this);
    }

    private void OnResumeFired()
    {
        _resumeUIButton!.ButtonFiredResponse -= OnResumeFired;
        Guard.Raise(Resume, this);
    }
}
