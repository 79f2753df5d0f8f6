using Kestry.Characters;
using Kestry.Hotspots;
using Kestry.TouchInput;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Props;

/// <summary>A prop to which the player character walks when the prop is touched.</summary>
/// <remarks>Raises an event when the character has arrived.</remarks>
public class NavigatableHotspotProp : Prop
{
    /// <summary>
    /// Metres. If the walkable ground is further away from the prop, the character walks to the nearest edge of the
    /// ground.
    /// </summary>
    private const float MeshReach = 0.2f;

    [Authored] private Hotspot? _hotspot = null;
    /// <summary>Where the character stops.</summary>
    [Authored] private Transform? _navigationAnchor = null;
    [Authored] private float _stoppingDistance = 0.15f;

    private TouchableComponent? _touchable;

    /// <summary>If true, the character can be sent here even while the controls are locked.</summary>
    [Authored] public bool OverrideControlLock { get; set; }

    /// <summary>
    /// Raised when the player character enters the inner area of the hotspot, even if it was not sent here.
    /// </summary>
    public event Action<NavigatableHotspotProp>? PropHotspotEntered;

    /// <summary>The character that was sent here by the last touch.</summary>
    public ICharacterNavigator? CharacterNavigator { get; private set; }
    public TouchableComponent Touchable =>
        _touchable ??= new(this, swallowsTouches: true) { TouchHandler = { Keeps = KeptTouches.TapsToWalk } };

    /// <summary>Destination of the character's path to this prop.</summary>
    protected Vector3? Goal { get; private set; }
    protected Hotspot? Hotspot => _hotspot.OrNull();
    protected Transform? NavigationAnchor => _navigationAnchor.OrNull();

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

    protected override void OnEnabled()
    {
        ReceiveTouchesOnModel();
        Register(Touchable, TouchPriority.High2);
    }

    protected override void OnDisabled() => Unregister(Touchable);

    /// <summary>If no character is active, the touch also reaches the ground.</summary>
    /// <remarks>The narrator then asks the player to choose a character.</remarks>
    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (!this.IsTouchedAt(touch)) return false;
        CharacterNavigator = GetActiveCharacterNavigator();
        if (CharacterNavigator is { } navigator && !HasArrived(navigator)) NavigateToProp(navigator);
        return base.OnTouchBegan(touch) && CharacterNavigator is not null;
    }

    /// <summary>True if the character is already here.</summary>
    /// <remarks>In that case, touching the prop does not send the character here again.</remarks>
    protected virtual bool HasArrived(ICharacterNavigator navigator) => false;

    public static ICharacterNavigator? GetActiveCharacterNavigator() => CharacterUtilities.ActiveNavigator;

    public void NavigateToProp(ICharacterNavigator navigator)
    {
        ArgumentNullException.ThrowIfNull(navigator);
        var anchor = (NavigationAnchor ?? Transform).Position;
        bool isNearMesh = Navigation.Nearest(anchor, MeshReach, Navigation.AllAreas, out var destination);
        if (!isNearMesh && !Navigation.ClosestEdge(anchor, Navigation.AllAreas, out destination)) return;
        // SetDestination raises DestinationUpdated; if Goal still had its previous value, the handlers could mistake
        // the new path for the previous one.
        Goal = null;
        if (navigator.SetDestination(destination.Point, OverrideControlLock) && navigator.Agent is { } agent)
            navigator.PushAgentSettings(new NavMeshAgentSettings(agent) { StoppingDistance = _stoppingDistance });
        Goal = destination.Point;
    }

    protected virtual void OnHotspotStarted() => Guard.Raise(PropHotspotEntered, this);

    protected virtual void OnHotspotExited()
    {
        CharacterNavigator?.TryPopAgentSettings();
        CharacterNavigator = null;
    }
}
