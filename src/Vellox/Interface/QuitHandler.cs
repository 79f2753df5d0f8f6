using Kestry.Flow;
using Kestry.UI.Components;

namespace Kestry.Vellox.UI;

/// <summary>The quit button of a minigame. It pauses the game and opens a menu in which the player confirms.</summary>
public sealed class QuitHandler : PanelElement
{
    [Authored] private UIButton? _uiButton = null;
    [Authored] private AssetReference? _quitMenuAssetReference = null;

    // Set when the button is pressed; null again when the menu has closed.
    private Handle<SceneObject>? _menuHandle;
    private QuitMenu? _quitMenu;

    public event Action<QuitHandler>? Pause;
    public event Action<QuitHandler>? Resume;
    public event Action<QuitHandler>? Quit;

    /// <summary>Also disables the button. It stays disabled when the panel is shown again.</summary>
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

    /// <summary>
    /// The back button opens the quit menu, like the button on the screen. If the menu is already open, the back button
    /// closes it and resumes the game.
    /// </summary>
    private void OnBack()
    {
        if (_quitMenu is { } menu) OnQuitMenuResume(menu);
        else if (_uiButton is { IsEnabled: true }) OnButtonFired();
    }

    // ---- The menu ----

    private void OnButtonFired()
    {
        if (_menuHandle is not null) return;                 // the menu is open or loading
        Guard.Raise(Pause, this);
        _menuHandle = _quitMenuAssetReference?.Instantiate(Vector3.Zero, Quaternion.Identity, Transform);
        if (_menuHandle is not null) _menuHandle.Completed += OnQuitMenuCreated;
        else ResumeWithoutMenu("no quit menu is set");
    }

    private void OnQuitMenuCreated(Handle<SceneObject> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        if (handle.Result?.Get<QuitMenu>() is not { } menu)
        {
            ResumeWithoutMenu("the quit menu could not be created");
            return;
        }
        _quitMenu = menu;
        menu.Resume += OnQuitMenuResume;
        menu.Quit += OnQuitMenuQuit;
        menu.Show();
    }

    /// <summary>
    /// Resumes the game if the menu could not be created. Otherwise the game would stay paused, because it can only be
    /// resumed from the menu.
    /// </summary>
    private void ResumeWithoutMenu(string reason)
    {
        Log.Warning($"{Name}: {reason}, so the game continues");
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
