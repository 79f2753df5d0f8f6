using Kestry.Characters;
using Kestry.Hotspots;
using Kestry.TouchInput;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Props;

/// <summary>A place to go to: a touch sends the friend there, and it tells when they have come.</summary>
public class NavigatableHotspotProp : Prop
{
    private const float MeshReach = 0.2f;

    /// <summary>Also while the child must not walk about.</summary>
    [Authored] public bool OverrideControlLock { get; set; }
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>Where the friend stops.</summary>
    [Authored] private Transform? _navigationAnchor = null;
    [Authored] private float _stoppingDistance = 0.15f;

    private TouchableComponent? _touchable;

    public event Action<NavigatableHotspotProp>? PropHotspotEntered;

    /// <summary>Whom the last touch has sent here.</summary>
    public ICharacterNavigator? CharacterNavigator { get; private set; }
    public TouchableComponent Touchable => _touchable ??= new(this, swallowsTouches: true) { TouchHandler = { IsWalkTarget = true } };

    /// <summary>Of the friend's way here.</summary>
    protected Vector3? Goal { get; private set; }
    protected Hotspot? Hotspot => _hotspot == null ? null : _hotspot;
    protected Transform? NavigationAnchor => _navigationAnchor == null ? null : _navigationAnchor;

    protected override void OnWake()
    {
        if (Hotspot is not { } hotspot) return;
        hotspot.Started += OnHotspotStarted;
        hotspot.Exited += OnHotspotExited;
    }

    protected override void OnDestroyed()
    {
        if (_hotspot is null) return;
        _hotspot.Started -= OnHotspotStarted;
        _hotspot.Exited -= OnHotspotExited;
    }

    protected override void OnEnabled() => Register(Touchable, TouchPriority.High2);
    protected override void OnDisabled() => Unregister(Touchable);

    /// <summary>While nobody is played who could come, the finger also goes on to the ground, which tells so.</summary>
    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (this.IsOccludedAt(touch)) return false;
        CharacterNavigator = GetActiveCharacterNavigator();
        if (CharacterNavigator is { } navigator && !HasArrived(navigator)) NavigateToProp(navigator);
        return base.OnTouchBegan(touch) && CharacterNavigator is not null;
    }

    /// <summary>Whoever is stays.</summary>
    protected virtual bool HasArrived(ICharacterNavigator navigator) => false;

    public static ICharacterNavigator? GetActiveCharacterNavigator() => CharacterUtilities.ActiveNavigator;

    public void NavigateToProp(ICharacterNavigator navigator)
    {
        ArgumentNullException.ThrowIfNull(navigator);
        var anchor = (NavigationAnchor ?? Transform).Position;
        if (!Navigation.Nearest(anchor, MeshReach, Navigation.AllAreas, out var place) && !Navigation.ClosestEdge(anchor, Navigation.AllAreas, out place)) return;
        Goal = null;                                         // whoever has sent the friend here before hears that it is a new way
        if (navigator.SetDestination(place.Point, OverrideControlLock) && navigator.Agent is { } agent) navigator.PushAgentSettings(new NavMeshAgentSettings(agent) { StoppingDistance = _stoppingDistance });
        Goal = place.Point;
    }

    protected virtual void OnHotspotStarted() => Guard.Raise(PropHotspotEntered, this);

    protected virtual void OnHotspotExited()
    {
        CharacterNavigator?.TryPopAgentSettings();
        CharacterNavigator = null;
    }
}
