using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.UI.Carousel;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// Slides the panels of the furnishing UI in and out, and switches between tabs. The bar that contains the tabs takes
/// the colour of the open tab.
/// </summary>
public sealed class EditModeUIAnimator : Component
{
    private static readonly int s_rampPosition = Material.PropertyId("_RampPosition");

    /// <summary>
    /// The bar with the trays, the button that opens this bar, and the chest that returns props to their trays.
    /// </summary>
    [Authored] private KUIPanel? _editBarPanel = null, _editButtonPanel = null, _cancelPanel = null;
    /// <summary>Contains the button that opens the world map.</summary>
    [Authored] private WorldMapPanel? _mainMenuPanel = null;
    [Authored] private EditButtonBadge? _editButtonBadge = null;
    [Authored] private EditBarTabButton[] _tabBarButtons = [];
    [Authored] private Image? _tabBarBase = null;
    /// <summary>Shown in an empty tray, when all of its items are in the room.</summary>
    [Authored] private SceneObject? _noItemIcon = null;
    /// <summary>Positions to which the animated glove of the tutorial points.</summary>
    [Authored] private Transform? _trayCentreTarget = null, _trayDragOutTarget = null, _editButtonCentreTarget = null, _textureTabCentreTarget = null;
    [Authored] private AudioClip? _sfxUITabsIn = null, _sfxUITabsOut = null, _sfxUITabSelect = null;

    private Material? _baseMaterial;
    private bool _isMenuHidden;

    public KUIPanel EditBar => _editBarPanel!;
    public KUIPanel EditButton => _editButtonPanel!;
    public IReadOnlyList<EditBarTabButton> TabBarButtons => _tabBarButtons;
    /// <summary>Index of the tab that is open. While the edit bar is closed, the one that was open last.</summary>
    public int LastActiveTab { get; private set; }
    public EditBarTabButton ActiveTab => _tabBarButtons[LastActiveTab];
    public Transform TrayCentreTarget => _trayCentreTarget!;
    public Transform TrayDragOutTarget => _trayDragOutTarget!;
    public Transform EditButtonCentreTarget => _editButtonCentreTarget!;
    public Transform TextureTabCentreTarget => _textureTabCentreTarget!;

    /// <summary>Hides all panels without animation.</summary>
    public void Initialize()
    {
        foreach (var panel in (KUIPanel[])[_editBarPanel!, _editButtonPanel!, _cancelPanel!])
            panel.Hide(null, snap: true);
        UpdateBarColour();
    }

    /// <summary>Slides the panels in or out. Those that are already in place don't move.</summary>
    public void PerformSlide(bool editBarIn, bool editButtonIn, bool cancelIn, bool isInstant)
    {
        if (editBarIn)
        {
            ActiveTab.SetTabActive(true);
            SetupCurrentBar();
            _editBarPanel!.Show(null, isInstant);
        }
        else
        {
            // Trays are not closed during a drag, so that their icons stay loaded.
            _editBarPanel!.Hide(editButtonIn ? CloseTrays : null, isInstant);
        }
        Slide(_cancelPanel!, cancelIn);
        if (editButtonIn) _editButtonBadge!.Refresh();
        Slide(_editButtonPanel!, editButtonIn);

        void Slide(KUIPanel panel, bool isIn)
        {
            if (isIn) panel.Show(null, isInstant);
            else panel.Hide(null, isInstant);
        }
    }

    private void CloseTrays()
    {
        ActiveTab.SetTabActive(false);
        foreach (var tab in _tabBarButtons) tab.Carousel.ItemManager.ResetNewItems();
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
        UpdateBarColour();
        if (playAudio) PlayUISFX(_sfxUITabSelect);
    }

    /// <summary>Shows an icon if the open tray is empty.</summary>
    /// <remarks>Call this method again when the content of the tray has changed.</remarks>
    public void SetupCurrentBar() => _noItemIcon!.SetActive(ActiveTab.NumItemsInCarousel == 0);

    private void UpdateBarColour()
    {
        if (_tabBarBase is not { Sprite: { Texture: { } atlas } sprite } bar) return;
        if (_baseMaterial is null)
        {
            _baseMaterial = Objects.Copy(bar.Material!);
            _baseMaterial.MainTexture = atlas;
            bar.Material = _baseMaterial;
        }
        // The shader adds the horizontal texture coordinate of each pixel to this value.
        // Subtract the coordinate of the sprite's centre, because the sprite can be anywhere in the atlas.
        _baseMaterial.Set(s_rampPosition, ActiveTab.ColorRampValue - sprite.Rect.Center.X / atlas.Width);
    }

    // ---- Sounds ----

    public void PlaySlideTabsSFX(bool isTabsIn) => PlayUISFX(isTabsIn ? _sfxUITabsIn : _sfxUITabsOut);
    public static void PlayUISFX(AudioClip? clip) =>
        CoreServices.Get<IAudioService>()?.PlaySFX(clip, isStageSFX: false);
}
