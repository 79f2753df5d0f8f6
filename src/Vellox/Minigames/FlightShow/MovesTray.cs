using Kestry.Sprites;
using Kestry.TouchInput;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Vellox.UI;
using Kestry.Vellox.Utilities;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>The tray with the aerobatic figures that the player owns.</summary>
/// <remarks>
/// The button of a random figure pulses when the screen was not touched for a while, or when a touch has missed all
/// buttons.
/// </remarks>
public sealed class MovesTray : PanelElement
{
    private const float InactivityDuration = 5;

    [Authored] private List<MoveTrayItem> _items = [];
    /// <summary>The wooden board. The items are attached to its upper edge.</summary>
    [Authored] private LayoutRect? _board = null;
    [Authored] private int _rowLength = 8;

    private InactivityTimer? _inactivityTimer;
    private MoveTrayItem? _pulsingItem;
    private int _offeredCount;

    public MovesTray() => ID = nameof(MovesTray);

    /// <summary>
    /// Fills the tray. The first items show the aerobatic figures that the player owns, and the next ones the outlines
    /// of those that the player does not own yet.
    /// </summary>
    public void SetupTrayItems(
        IReadOnlyList<MoveDefinition> definitions,
        Action<MoveDefinition> itemTapped,
        IReadOnlyList<MoveDefinition>? locked = null)
    {
        _offeredCount = Math.Min(definitions.Count, _items.Count);
        for (int i = 0; i < _items.Count; i++)
        {
            _items[i].SetMoveDefinition(i < _offeredCount ? definitions[i] : null);
            _items[i].ShowLockedMove(locked?.ElementAtOrDefault(i - _offeredCount));
            _items[i].Tapped += itemTapped;
        }
        HideEmptyRows();
        _inactivityTimer?.Dispose();
        _inactivityTimer = new(InactivityDuration);
        _inactivityTimer.InactivityDetected += _ => PulseRandomItem();
        _inactivityTimer.StartInactivityDetection();
        TouchManager.Instance.OnTouchBegan += OnTouchBegan;
    }

    /// <summary>
    /// Hides the rows in which the player owns no aerobatic figure, so that the tray covers less of the stage.
    /// </summary>
    private void HideEmptyRows()
    {
        int rows = Math.Max(1, (_offeredCount + _rowLength - 1) / _rowLength), shown = rows * _rowLength;
        if (shown >= _items.Count) return;
        if (_board != null)
        {
            float hiddenHeight = _items[shown - 1].Transform.LocalPosition.Y - _items[^1].Transform.LocalPosition.Y;
            _board.SizeDelta -= new Vector2(0, hiddenHeight);
        }
        foreach (var item in _items.Skip(shown)) item.Object.SetActive(false);
    }

    /// <summary>Stops the pulsing of the buttons.</summary>
    public void StopInactivity()
    {
        _inactivityTimer?.StopInactivityDetection();
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.OnTouchBegan -= OnTouchBegan;
        StopPulse();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        StopInactivity();
        _inactivityTimer?.Dispose();
        _inactivityTimer = null;
    }

    private void OnTouchBegan(TouchEvent touch)
    {
        StopPulse();
        var touched = TouchManager.Instance.FindFirst(touch.Position) ?? EventSystem.FindFirst(touch.Position);
        if (touched?.Get<UIButton>() is null) PulseRandomItem();
    }

    private void PulseRandomItem()
    {
        StopPulse();
        if (_offeredCount == 0) return;
        _pulsingItem = _items[Dice.Range(0, _offeredCount)];
        _pulsingItem.StartPulse();
    }

    private void StopPulse()
    {
        if (_pulsingItem != null) _pulsingItem.StopPulse();
        _pulsingItem = null;
    }
}

/// <summary>
/// An item of the tray. Shows an aerobatic figure that the player owns, the outline of one that the player does not own
/// yet, or nothing.
/// </summary>
public sealed class MoveTrayItem : Component
{
    [Authored] private UIButton? _button = null;
    [Authored] private KestrySprite? _icon = null;
    /// <summary>The outline of an aerobatic figure that the player does not own yet.</summary>
    /// <remarks>It looks like a dent in the wood of the tray.</remarks>
    [Authored] private KestrySprite? _dent = null;
    /// <summary>Played when the player taps such an outline. Says how to earn more.</summary>
    [Authored] private VoiceoverResource? _lockedVoiceover = null;
    [Authored] private MoveDefinition? _moveDefinition = null;
    [Authored] private PulseTransitionAsset? _pulseTransition = null;

    private PulseTransitionAsset? _pulseTransitionInstance;
    private Tween? _shake;

    public event Action<MoveDefinition>? Tapped;

    public void SetMoveDefinition(MoveDefinition? definition)
    {
        _moveDefinition = definition;
        if (_icon != null) _icon.Object.SetActive(definition is not null);
        if (_icon != null && definition is not null) _icon.CurrentSprite = definition.IconSpriteID;
    }

    /// <summary>Shows the shape of an aerobatic figure that the player does not own yet.</summary>
    /// <remarks>If null, the item shows no shape.</remarks>
    public void ShowLockedMove(MoveDefinition? definition)
    {
        if (_dent == null) return;
        _dent.Object.SetActive(definition is not null);
        if (definition is not null) _dent.CurrentSprite = definition.DentSpriteID;
    }

    public void StartPulse() => _pulseTransitionInstance?.StartTransition();
    public void StopPulse() => _pulseTransitionInstance?.StopTransition();

    protected override void OnWake()
    {
        if (_pulseTransition == null) return;
        _pulseTransitionInstance = Objects.Copy(_pulseTransition);
        _pulseTransitionInstance.Subject = Transform;
    }

    protected override void OnEnabled()
    {
        if (_button != null) _button.ButtonFiredResponse += OnTrayItemTapped;
    }

    protected override void OnDisabled()
    {
        if (_button is not null) _button.ButtonFiredResponse -= OnTrayItemTapped;
    }

    protected override void OnDestroyed()
    {
        _shake?.Kill();
        Objects.Destroy(_pulseTransitionInstance);
        _pulseTransitionInstance = null;
        Tapped = null;
    }

    private void OnTrayItemTapped()
    {
        if (_moveDefinition is { } chosen)
            TapDebounce.Once(this, () => Guard.Raise(Tapped, chosen));
        else if (_dent is { Object.ActiveSelf: true } dent)
        {
            if (_shake is not { IsAlive: true }) _shake = dent.Transform.PunchRotation(new(0, 0, 14), 0.5f, vibrato: 5);
            VoiceoverManager.Instance.PlayIfSilent(_lockedVoiceover);
        }
    }
}
