using Kestry.Flow;
using Kestry.UI.Components;

namespace Kestry.Vellox.UI;

/// <summary>The way out of a minigame: its button pauses the game and asks in a menu.</summary>
public sealed class QuitHandler : PanelElement
{
    [Authored] private UIButton? _uiButton = null;
    [Authored] private AssetReference? _quitMenuAssetReference = null;

    private Handle<SceneObject>? _menuHandle;                // from the press until the menu is gone
    private QuitMenu? _quitMenu;

    public event Action<QuitHandler>? Pause;
    public event Action<QuitHandler>? Resume;
    public event Action<QuitHandler>? Quit;

    /// <summary>The button stays off, also when the panel comes back.</summary>
    public override void Hide()
    {
        base.Hide();
        if (_uiButton != null) _uiButton.IsEnabled = false;
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (_uiButton != null) _uiButton.ButtonFiredResponse += OnButtonFired;
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.BackButtonReleased += OnBack;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (_uiButton is not null) _uiButton.ButtonFiredResponse -= OnButtonFired;
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.BackButtonReleased -= OnBack;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Pause = Resume = Quit = null;
        ReleaseQuitMenu();
    }

    /// <summary>Asks the same as the button; who asks for it twice stays.</summary>
    private void OnBack()
    {
        if (_quitMenu is { } menu) OnQuitMenuResume(menu);
        else if (_uiButton is { IsEnabled: true }) OnButtonFired();
    }

    // ---- The menu ----

    private void OnButtonFired()
    {
        if (_menuHandle is not null) return;                 // it is there already, or on its way
        Guard.Raise(Pause, this);
        _menuHandle = _quitMenuAssetReference?.Instantiate(Vector3.Zero, Quaternion.Identity, Transform);
        if (_menuHandle is not null) _menuHandle.Completed += OnQuitMenuCreated;
        else GoOnWithout("no menu is set");
    }

    private void OnQuitMenuCreated(Handle<SceneObject> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        if (handle.Result?.Get<QuitMenu>() is not { } menu)
        {
            GoOnWithout("the menu cannot be shown");
            return;
        }
        _quitMenu = menu;
        menu.Resume += OnQuitMenuResume;
        menu.Quit += OnQuitMenuQuit;
        menu.Show();
    }

    /// <summary>Nobody could ever answer, so the game must not stay paused.</summary>
    private void GoOnWithout(string why)
    {
        Log.Warning($"{Name}: {why}; the game goes on");
        ReleaseQuitMenu();
        Guard.Raise(Resume, this);
    }

    private void OnQuitMenuResume(QuitMenu menu)
    {
        Guard.Raise(Resume, this);
        ReleaseQuitMenu();
    }

    private void OnQuitMenuQuit(QuitMenu menu)
    {
        Guard.Raise(Quit, this);
        ReleaseQuitMenu();
    }

    private void ReleaseQuitMenu()
    {
        if (_quitMenu is not null)
        {
            _quitMenu.Resume -= OnQuitMenuResume;
            _quitMenu.Quit -= OnQuitMenuQuit;
            _quitMenu = null;
        }
        _menuHandle?.Release();
        _menuHandle = null;
        _quitMenuAssetReference?.ReleaseAsset();
    }
}
