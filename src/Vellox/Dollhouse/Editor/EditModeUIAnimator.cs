using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.UI.Carousel;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Slides the parts of the room's screen in and out, and goes from tab to tab: the bar takes the colour of the one that is open.</summary>
public sealed class EditModeUIAnimator : Component
{
    private static readonly int s_rampPosition = Material.PropertyId("_RampPosition");

    [Authored] private KUIPanel? _editBarPanel = null, _editButtonPanel = null, _cancelPanel = null;
    [Authored] private WorldMapPanel? _mainMenuPanel = null;
    [Authored] private EditButtonBadge? _editButtonBadge = null;
    [Authored] private EditBarTabButton[] _tabBarButtons = [];
    [Authored] private Image? _tabBarBase = null;
    /// <summary>All that belongs into the tray is in the room.</summary>
    [Authored] private SceneObject? _noItemIcon = null;
    /// <summary>For the lesson's pointers.</summary>
    [Authored] private Transform? _trayCentreTarget = null, _trayDragOutTarget = null, _editButtonCentreTarget = null, _textureTabCentreTarget = null;
    [Authored] private AudioClip? _sfxUITabsIn = null, _sfxUITabsOut = null, _sfxUITabSelect = null;

    private Material? _baseMaterial;
    private bool _isMenuHidden;

    public KUIPanel EditBar => _editBarPanel!;
    public IReadOnlyList<EditBarTabButton> TabBarButtons => _tabBarButtons;
    public int LastActiveTab { get; private set; }
    public EditBarTabButton ActiveTab => _tabBarButtons[LastActiveTab];
    public Transform TrayCentreTarget => _trayCentreTarget!;
    public Transform TrayDragOutTarget => _trayDragOutTarget!;
    public Transform EditButtonCentreTarget => _editButtonCentreTarget!;
    public Transform TextureTabCentreTarget => _textureTabCentreTarget!;

    /// <summary>Nothing is there yet.</summary>
    public void Initialize()
    {
        foreach (var panel in (KUIPanel[])[_editBarPanel!, _editButtonPanel!, _cancelPanel!]) panel.Hide(null, snap: true);
        ShowColour();
    }

    /// <summary>The same as before stays where it is.</summary>
    public void PerformSlide(bool editBarIn, bool editButtonIn, bool cancelIn, bool isInstant)
    {
        if (editBarIn)
        {
            ActiveTab.SetTabActive(true);
            SetupCurrentBar();
            _editBarPanel!.Show(null, isInstant);
        }
        else _editBarPanel!.Hide(editButtonIn ? PutTraysAway : null, isInstant);              // while something is carried it keeps its pictures
        Slide(_cancelPanel!, cancelIn);
        if (editButtonIn) _editButtonBadge!.Refresh();
        Slide(_editButtonPanel!, editButtonIn);

        void Slide(KUIPanel panel, bool isIn)
        {
            if (isIn) panel.Show(null, isInstant);
            else panel.Hide(null, isInstant);
        }
    }

    private void PutTraysAway()
    {
        ActiveTab.SetTabActive(false);
        foreach (var tab in _tabBarButtons) tab.Carousel.ItemManager.ForgetOrder();
    }

    public void ToggleWorldMapButtonVisibility(bool isVisible)
    {
        if (isVisible != _isMenuHidden) return;
        _isMenuHidden = !isVisible;
        if (isVisible) _mainMenuPanel!.Show();
        else _mainMenuPanel!.Hide();
    }

    // ---- Tabs ----

    public void ChangeTab(EditBarTabButton pressedButton, bool playAudio)
    {
        int index = Array.IndexOf(_tabBarButtons, pressedButton);
        if (index < 0 || index == LastActiveTab) return;
        ActiveTab.SetTabActive(false);
        LastActiveTab = index;
        pressedButton.SetTabActive(_editBarPanel!.IsShown);
        SetupCurrentBar();
        ShowColour();
        if (playAudio) PlayUISFX(_sfxUITabSelect);
    }

    /// <summary>Again when something has come into the tray.</summary>
    public void SetupCurrentBar() => _noItemIcon!.SetActive(ActiveTab.NumItemsInCarousel == 0);

    /// <remarks>The colours count from where the picture of the bar lies among all others.</remarks>
    private void ShowColour()
    {
        if (_tabBarBase is not { Sprite: { Texture: { } pictures } sprite } bar) return;
        if (_baseMaterial is null)
        {
            _baseMaterial = Objects.Copy(bar.Material!);
            _baseMaterial.MainTexture = pictures;
            bar.Material = _baseMaterial;
        }
        _baseMaterial.Set(s_rampPosition, ActiveTab.ColorRampValue - sprite.Rect.Center.X / pictures.Width);
    }

    // ---- Sounds ----

    public void PlaySlideTabsSFX(bool isTabsIn) => PlayUISFX(isTabsIn ? _sfxUITabsIn : _sfxUITabsOut);
    public static void PlayUISFX(AudioClip? clip) => CoreServices.Get<IAudioService>()?.PlaySFX(clip, isStageSFX: false);
}
