using Kestry.Sprites;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Vellox.UI;
using Kestry.Vellox.Utilities;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>The figures that a child can choose from. While nobody touches anything, one of them beckons.</summary>
public sealed class MovesTray : PanelElement
{
    private const float INACTIVITY_DURATION = 5;

    [Authored] private List<MoveTrayItem> _items = [];

    private InactivityTimer? _inactivityTimer;
    private MoveTrayItem? _pulsingItem;
    private int _offeredCount;

    public MovesTray() => ID = nameof(MovesTray);

    /// <summary>Places without a figure stay empty.</summary>
    public void SetupTrayItems(IReadOnlyList<MoveDefinition> definitions, Action<MoveDefinition> itemTapped)
    {
        _offeredCount = Math.Min(definitions.Count, _items.Count);
        for (int i = 0; i < _items.Count; i++)
        {
            _items[i].SetMoveDefinition(i < _offeredCount ? definitions[i] : null);
            _items[i].Tapped += itemTapped;
        }
        _inactivityTimer?.Dispose();
        _inactivityTimer = new(INACTIVITY_DURATION);
        _inactivityTimer.InactivityDetected += OnInactivityDetected;
        _inactivityTimer.InactivityStopped += OnInactivityStopped;
        _inactivityTimer.StartInactivityDetection();
    }

    public void StopInactivity()
    {
        _inactivityTimer?.StopInactivityDetection();
        StopPulse();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _inactivityTimer?.Dispose();
        _inactivityTimer = null;
    }

    private void OnInactivityDetected(InactivityTimer timer)
    {
        if (_offeredCount == 0) return;
        _pulsingItem = _items[Dice.Range(0, _offeredCount)];
        _pulsingItem.StartPulse();
    }

    private void OnInactivityStopped(InactivityTimer timer) => StopPulse();

    private void StopPulse()
    {
        if (_pulsingItem != null) _pulsingItem.StopPulse();
        _pulsingItem = null;
    }
}

/// <summary>One place of the tray.</summary>
public sealed class MoveTrayItem : Component
{
    [Authored] private UIButton? _button = null;
    [Authored] private KestrySprite? _icon = null;
    [Authored] private MoveDefinition? _moveDefinition = null;
    [Authored] private PulseTransitionAsset? _pulseTransition = null;

    private PulseTransitionAsset? _pulseTransitionInstance;

    public event Action<MoveDefinition>? Tapped;

    public void SetMoveDefinition(MoveDefinition? definition)
    {
        _moveDefinition = definition;
        if (_icon != null) _icon.Object.SetActive(definition is not null);
        if (_icon != null && definition is not null) _icon.CurrentSprite = definition.IconSpriteID;
        if (_button != null) _button.SetEnabled(definition is not null);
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
        Objects.Destroy(_pulseTransitionInstance);
        _pulseTransitionInstance = null;
        Tapped = null;
    }

    private void OnTrayItemTapped()
    {
        if (_moveDefinition is { } chosen) Tapped?.Invoke(chosen);
    }
}
