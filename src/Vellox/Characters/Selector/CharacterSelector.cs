using Kestry.Characters;
using Kestry.Core;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Characters.UI;

public interface ICharacterSelector
{
    /// <summary>
    /// Raised with the ID of the selected character, even if that character is already active or another one is still
    /// being loaded.
    /// </summary>
    event Action<ICharacterSelector, string>? ElementSelected;
    void Collapse();
    void Expand();
    void Sort();
}

/// <summary>The tray with the buttons of all player characters.</summary>
/// <remarks>
/// Only the button of the active character is visible until the tray is expanded. While no character is active, all
/// buttons are visible.
/// </remarks>
public class CharacterSelector : Component, ICharacterSelector, IUIElement
{
    public const string ElementID = "CharacterSelector";
    private const float ButtonHideScaleDelay = 0.2f;
    /// <summary>The buttons hop while no character is active: every few seconds, one after the other.</summary>
    /// <remarks>All values but the height are in seconds.</remarks>
    private const float HopInterval = 3.5f, HopDelay = 0.14f, HopDuration = 0.4f, HopHeight = 26;
    /// <summary>Seconds for which taps are ignored after a character switch.</summary>
    /// <remarks>The buttons have moved, and the player needs a moment to notice that.</remarks>
    private const double TapBlockDuration = 0.5;

    /// <summary>The buttons from left to right.</summary>
    [Authored] private List<CharacterButton> _buttons = [];
    /// <summary>Seconds between showing or hiding one button and the next.</summary>
    [Authored] private float _buttonTransitionSpacing = 0;
    /// <summary>The area around the tray, which is active while the tray is expanded.</summary>
    /// <remarks>See <see cref="TrayCloseArea"/>.</remarks>
    [Authored] private SceneObject? _closeArea = null;
    /// <summary>Shown behind the buttons while no character is active.</summary>
    /// <remarks>A touch there that no other object has claimed makes the buttons hop.</remarks>
    [Authored] private SceneObject? _fadeBackground = null;
    [Authored] private Panel? _panel = null;
    /// <summary>
    /// Invisible touch target behind the buttons, enabled while the tray is expanded and for a moment after a character
    /// switch.
    /// </summary>
    /// <remarks>
    /// Without this object, a tap on a button that is yet to appear or has just disappeared would hit the stage.
    /// </remarks>
    [Authored] private Image? _touchBlocker = null;

    private readonly CharacterButtonComparer _buttonComparer = new();
    private readonly CharacterActivator _characterActivator = new();
    private Sequence? _buttonTransitionSequence, _hops;
    private float _timeToNextHop = 1;
    private double _tapsBlockedUntil;
    private bool _isInService, _characterCurrentlyActivating;
    private Action<ICharacter>? _onActivated;

    public virtual event Action<ICharacterSelector, string>? ElementSelected;
    public virtual event Action<IHideable>? Hidden;
    public virtual event Action<IShowable>? Shown;
    /// <summary>Raised when the player touches the ground while no character is active.</summary>
    public event Action? TouchedWithoutCharacter;
    public event Action? Collapsed;
    public event Action? Expanded;

    public virtual string ID => ElementID;
    public bool IsHidden { get; private set; }
    public bool IsExpanded { get; private set; }

    /// <summary>The tray with the buttons of the player characters. Null while no tray is enabled.</summary>
    public static CharacterSelector? Current => CoreServices.Get<IUIService>()?.Get(ElementID) as CharacterSelector;

    private static ICharacter? ActiveCharacter => CoreServices.Get<ICharactersService>()?.ActiveCharacter;

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        IsHidden = false;
        Sort();
    }

    protected override void OnEnabled()
    {
        foreach (var button in _buttons) button.Selected += OnButtonSelected;
        if (_fadeBackground?.Get<UIButton>() is { } ground) ground.ButtonDownResponse += OnGroundTouched;
        if (_panel != null)
        {
            _panel.Hidden += OnPanelHidden;
            _panel.Shown += OnPanelShown;
        }
        if (CoreServices.Get<ICharactersService>() is { } characters)
        {
            characters.CharacterActivated += OnCharacterActivated;
            characters.CharacterDeactivated += OnCharacterDeactivated;
        }
        ShowActiveCharacter();
    }

    protected override void OnDisabled()
    {
        _hops?.Kill(complete: true);
        _buttonTransitionSequence?.Kill();
        _buttonTransitionSequence = null;
        foreach (var button in _buttons) button.Selected -= OnButtonSelected;
        if (_fadeBackground?.Get<UIButton>() is { } ground) ground.ButtonDownResponse -= OnGroundTouched;
        if (_panel is not null)
        {
            _panel.Hidden -= OnPanelHidden;
            _panel.Shown -= OnPanelShown;
        }
        if (CoreServices.Get<ICharactersService>() is { } characters)
        {
            characters.CharacterActivated -= OnCharacterActivated;
            characters.CharacterDeactivated -= OnCharacterDeactivated;
        }
        if (_isInService) CoreServices.Get<IUIService>()?.Remove(this);
        _isInService = false;
        EndActivation();
    }

    protected override void Update()
    {
        if (_touchBlocker != null) _touchBlocker.Enabled = IsExpanded || Clock.UnscaledTime < _tapsBlockedUntil;
        if (ActiveCharacter is null && (_timeToNextHop -= Clock.Delta) <= 0) Hop();
        if (_isInService || CoreServices.Get<IUIService>() is not { } service) return;
        service.Add(this);
        _isInService = true;
    }

    /// <summary>
    /// Shows only the button of the active character. If no character is active, all buttons are visible and pulse.
    /// </summary>
    /// <remarks>
    /// The active character may have changed while this component was disabled, so the change is not animated.
    /// </remarks>
    private void ShowActiveCharacter()
    {
        Sort();
        var active = ActiveCharacter;
        if (_fadeBackground != null) _fadeBackground.SetActive(active is null);
        if (active is null)
        {
            foreach (var button in _buttons) button.SetHighlighted(true);
            return;
        }
        if (IsExpanded) Collapse();
        _buttonTransitionSequence?.Kill();
        _buttonTransitionSequence = null;
        SetScales();
    }

    private void SetScales()
    {
        for (int i = 0; i < _buttons.Count; i++) _buttons[i].SetScale(i == 0 ? 1 : 0);
    }

    // ---- Expanding and collapsing ----

    public virtual void Sort()
    {
        _buttons.Sort(_buttonComparer);
        for (int i = 0; i < _buttons.Count; i++) _buttons[i].Transform.SiblingIndex = i;
        // Update the layout now, so that the button of the selected character moves to the front before it appears.
        // At its old position, the button could appear below the player's finger and receive the tap that has selected
        // the character in the stage.
        if (_buttons is [{ Transform.Parent: LayoutRect layout }, ..]) Layout.RebuildNow(layout);
    }

    public virtual void Expand()
    {
        // Enabling the area again gives the player the full time to choose, even if the tray is already expanded.
        _closeArea?.SetActive(false);
        _closeArea?.SetActive(true);
        if (IsExpanded) return;
        IsExpanded = true;
        var sequence = BeginTransition();
        for (int i = 1; i < _buttons.Count; i++)
            sequence.AppendInterval(_buttonTransitionSpacing).AppendCallback(_buttons[i].Show);
        sequence.OnComplete(() => _buttonTransitionSequence = null);
        ActiveCharacter?.GetCachedComponent<CharacterHighlighter>()?.Show();
        Guard.Raise(Expanded);
    }

    public virtual void Collapse()
    {
        if (!IsExpanded) return;
        IsExpanded = false;
        _closeArea?.SetActive(false);
        foreach (var button in _buttons) button.SetHighlighted(false);
        var sequence = BeginTransition();
        for (int i = _buttons.Count - 1; i > 0; i--)
            sequence.AppendInterval(_buttonTransitionSpacing).AppendCallback(_buttons[i].Hide);
        sequence.AppendInterval(ButtonHideScaleDelay).OnComplete(() =>
        {
            _buttons[0].SetScale(1);
            _buttonTransitionSequence = null;
        });
        ActiveCharacter?.GetCachedComponent<CharacterHighlighter>()?.Hide();
        Guard.Raise(Collapsed);
    }

    private Sequence BeginTransition()
    {
        _buttonTransitionSequence?.Kill();
        return _buttonTransitionSequence = new();
    }

    /// <summary>Expands the tray. The button of the given character pulses until the tray collapses.</summary>
    public void ExpandHighlightingCharacter(string characterId)
    {
        foreach (var button in _buttons) button.SetHighlighted(button.CharacterID == characterId);
        Expand();
    }

    /// <summary>Makes the buttons hop one after the other, unless a character is active.</summary>
    public void Hop()
    {
        if (ActiveCharacter is not null || _hops is { IsAlive: true }) return;
        _timeToNextHop = HopInterval;
        _hops = new();
        for (int i = 0; i < _buttons.Count; i++)
        {
            var button = _buttons[i].Transform;
            _hops.Insert(i * HopDelay, button.JumpLocalTo(button.LocalPosition, HopHeight, 1, HopDuration));
        }
    }

    private void OnGroundTouched()
    {
        if (_characterCurrentlyActivating) return;
        Hop();
        Guard.Raise(TouchedWithoutCharacter);
    }

    /// <summary>Collapses the tray, unless no character is active.</summary>
    public void OnCloseTouched()
    {
        if (ActiveCharacter is not null) Collapse();
    }

    // ---- Selection ----

    private void OnButtonSelected(CharacterButton button)
    {
        if (ActiveCharacter is not null && ReferenceEquals(button, _buttons[0]))
            TapDebounce.Once(button, IsExpanded ? Collapse : Expand);
        // Ignore taps while the tray collapses, because its buttons move past the finger.
        // Also ignore taps for a moment after a character switch: the buttons have a new order, and the tray may expand
        // again at once to highlight a character.
        else if (ActiveCharacter is null || IsExpanded && Clock.UnscaledTime >= _tapsBlockedUntil)
            TapDebounce.Once(button, () => Select(button.CharacterID));
    }

    private void Select(string characterId)
    {
        if (characterId.Length > 0) ActivateCharacter(characterId);
        Guard.Raise(ElementSelected, this, characterId);
    }

    /// <summary>Loads and activates a character. Has no effect while another character is being loaded.</summary>
    /// <param name="onActivated">Called when the character is active.</param>
    public void ActivateCharacter(string characterId, Action<ICharacter>? onActivated = null)
    {
        if (_characterCurrentlyActivating) return;
        (_characterCurrentlyActivating, _onActivated) = (true, onActivated);
        _characterActivator.ActivationCompleted += OnActivationCompleted;
        _characterActivator.ActivationFailed += OnActivationFailed;
        _characterActivator.ActivateCharacter(characterId);
    }

    private void OnActivationCompleted(ICharacter character)
    {
        EndActivation();
        Guard.Raise(_onActivated, character);
    }

    /// <summary>Allows the player to select a character again.</summary>
    private void OnActivationFailed(string id) => EndActivation();

    private void EndActivation()
    {
        _characterActivator.ActivationCompleted -= OnActivationCompleted;
        _characterActivator.ActivationFailed -= OnActivationFailed;
        _characterCurrentlyActivating = false;
    }

    private void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        _hops?.Kill(complete: true);
        Sort();
        _tapsBlockedUntil = Clock.UnscaledTime + TapBlockDuration;
        if (_fadeBackground != null) _fadeBackground.SetActive(false);
        if (IsExpanded)
        {
            Collapse();
            return;
        }
        foreach (var button in _buttons) button.SetHighlighted(false);
        SetScales();
    }

    private void OnCharacterDeactivated(ICharactersService characters, ICharacter character) =>
        character.GetCachedComponent<CharacterHighlighter>()?.Hide();

    // ---- Visibility ----

    public virtual void Hide()
    {
        if (!IsHidden && _panel != null) _panel.Hide();
        IsHidden = true;
    }

    public virtual void Show()
    {
        if (IsHidden && _panel != null) _panel.Show();
        IsHidden = false;
    }

    private void OnPanelHidden(IHideable panel) => Guard.Raise(Hidden, this);
    private void OnPanelShown(IShowable panel) => Guard.Raise(Shown, this);
}
