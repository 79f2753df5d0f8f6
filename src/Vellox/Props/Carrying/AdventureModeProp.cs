using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Props;

/// <summary>Lies about outdoors, and is found again where the child has left it.</summary>
public class AdventureModeProp : StageModeProp
{
    private const float Depth = 20;
    private const float SecondsAway = 1.5f;
    /// <summary>A ball creeps for a long time, and the program may end meanwhile.</summary>
    private const double SecondsBetweenNotes = 0.25, SecondsBetweenLooks = 1;
    private static readonly int s_ground = Layers.Mask("Terrain");

    /// <summary>One thing looks in each frame: a beach is full of them.</summary>
    private static double s_lastLook;

    private TaskHandle? _settling;
    private bool _isSunk;
    private bool _wasAtRest;
    private Vector3? _lay;                                   // the last place where it had ground below it
    private double _noteAt, _lookAt;

    public AdventureModePropProxy? Proxy { get; set; }

    /// <summary>The ground comes and goes by itself, too, and a thing that is there without it would fall for ever.</summary>
    private bool IsEarlyAt(Vector3 place) => Proxy is { } proxy
        && (proxy.IsLowerOneMissing || !Physics.Raycast(new(place + Vector3.UnitY, -Vector3.UnitY), out _, Depth, s_ground, TriggerMode.Ignore));

    protected override void OnEnabled()
    {
        base.OnEnabled();
        Settle();
    }

    private void Settle()
    {
        if (Rigidbody is { Kinematic: false } body && IsEarlyAt(Transform.Position)) _settling = StartTask(WaitForWhatLiesBelow(body));
    }

    protected override void OnDisabled()
    {
        if (_isSunk) ComeBack();                             // the child has gone on meanwhile
        StopWaiting();
        base.OnDisabled();
        NotePlace();                                         // it may still be rolling
    }

    /// <summary>Things come one after the other. What lies on top must not fall before the lower one is there.</summary>
    private IEnumerator WaitForWhatLiesBelow(Rigidbody body)
    {
        body.Kinematic = true;
        do yield return null;
        while (!IsHeld && IsEarlyAt(Transform.Position));
        if (!IsHeld) body.Kinematic = false;
        _settling = null;
    }

    /// <summary>It falls again from now on, or when it is let go.</summary>
    private void StopWaiting()
    {
        if (_settling is null) return;
        _settling.Stop();
        _settling = null;
        if (Rigidbody is { } body) body.Kinematic = false;
    }

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (CharacterUtilities.IsControlsLocked || this.IsHidden(touch)) return false;
        StopWaiting();
        CoreServices.Get<TelemetryService>()?.IncrementCurrentObjectInteractionsAmount();
        return base.OnTouchBegan(touch);
    }

    public override void OnTouchMoved(TouchEvent touch)
    {
        if (IsHeld) base.OnTouchMoved(touch);
    }

    public override void OnTouchEnded(TouchEvent touch)
    {
        if (IsHeld) base.OnTouchEnded(touch);
    }

    /// <summary>A scene that begins takes it out of the child's hand.</summary>
    protected override void LateUpdate()
    {
        if (IsHeld && CharacterUtilities.IsControlsLocked) PutDown();
        base.LateUpdate();
        bool isAtRest = Rigidbody is { IsAtRest: true }, isUnderWay = !isAtRest && !IsHeld;
        // The ground may go before what lies or rolls on it: then it hangs there, or it would fall, or come to lie a little lower each time.
        if (isUnderWay && _lay is { } place && IsEarlyAt(place))
        {
            Transform.Position = place;
            Settle();
        }
        bool hasComeToRest = isAtRest && !_wasAtRest && !IsHeld && Proxy != null;
        bool isStranded = hasComeToRest && !AdventureModePropProxy.IsReachable(Transform.Position);
        if (isAtRest && !isStranded && !IsHeld && Clock.Time >= _lookAt && Clock.Time != s_lastLook) ComeOut();
        bool isToBeNoted = isUnderWay && Clock.Time >= _noteAt;
        if (hasComeToRest && !isStranded || isToBeNoted) NotePlace();
        if (IsHeld) _lay = null;
        else if (isAtRest || isToBeNoted && !IsEarlyAt(Transform.Position)) _lay = Transform.Position;
        _wasAtRest = isAtRest;
        if (!_isSunk && !IsHeld && (isStranded || Depths.Swallow(Transform.Position))) StartTask(Sink());
    }

    /// <summary>However it has come behind a house, also in an old game: it comes out beside that. What belongs there stays.</summary>
    private void ComeOut()
    {
        _lookAt = Clock.Time + SecondsBetweenLooks;
        if (CharacterUtilities.IsControlsLocked || Proxy?.IsAtFirstPlace(Transform.Position) == true) return;
        s_lastLook = Clock.Time;
        if (Hideouts.IsSeen(Body, Transform) || Hideouts.IsFound(Body, Transform)) return;
        if (!FindValidPlacementInRadius(Transform.Position, MaxPlacementCheckRadius)) return;
        ApplyLocalToProxy();
        SaveData();
    }

    private IEnumerator Sink()
    {
        _isSunk = true;
        yield return Wait.Seconds(SecondsAway);
        if (_isSunk) ComeBack();
        Settle();
    }

    /// <summary>To its first place, or onto free ground beside it.</summary>
    private void ComeBack()
    {
        _isSunk = false;
        if (IsHeld || Proxy == null) return;
        GoToFirstPlace();
        if (IsFree(Transform.Position)) return;
        FindValidPlacementInRadius(Transform.Position, MaxPlacementCheckRadius);
        ApplyLocalToProxy();
        SaveData();
    }

    /// <summary>In the world, with its angles.</summary>
    internal (Vector3 Position, Vector3 Angles) FirstPlace => Proxy?.FirstPlace ?? (Transform.Position, Transform.Euler);

    internal void GoToFirstPlace()
    {
        if (Proxy == null) return;
        Proxy.GoToFirstPlace();
        (Transform.LocalPosition, Transform.LocalRotation) = (Vector3.Zero, Quaternion.Identity);
        if (Rigidbody is { } body) body.Velocity = body.AngularVelocity = Vector3.Zero;
        ApplyLocalToProxy();
        SaveData();
    }

    /// <summary>Carried over a house it is on the roof, where the finger is.</summary>
    protected override int Scenery => Hideouts.Scenery;

    /// <summary>What the child puts down stays before her eyes.</summary>
    protected override bool IsInSight(Vector3 position) => BodyAt(position) is var body && (IsDragging || Hideouts.IsInPicture(body) ? Hideouts.IsSeen(body, Transform) : Hideouts.IsFound(body, Transform));

    protected override void UpdatePlacement()
    {
        base.UpdatePlacement();
        ApplyLocalToProxy();
        SaveData();
    }

    /// <summary>The proxy stands where the thing does: others find it by that.</summary>
    private void ApplyLocalToProxy()
    {
        if (Proxy != null) Proxy.UpdateProxyPosition();
    }

    /// <summary>Somebody may have pushed it.</summary>
    private void NotePlace()
    {
        _noteAt = Clock.Time + SecondsBetweenNotes;
        if (Proxy != null && Proxy.IsStoredElsewhere(Transform.Position)) SaveData();
    }

    private void SaveData()
    {
        if (Proxy != null) Proxy.SaveData();
    }
}

/// <summary>May stand on others of its kind, and on tables.</summary>
public class StackableNavMeshProp : AdventureModeProp
{
    [Authored] private bool _isUntouchable = false;

    public StackableNavMeshProp? StackableFoundByRaycast => GetStackableBelow(Transform, LastMovedRayHit);

    public override bool OnTouchBegan(TouchEvent touch) => !_isUntouchable && base.OnTouchBegan(touch);

    protected override void UpdateMovement()
    {
        base.UpdateMovement();
        HasValidPlacement |= IsPlacementException();
    }

    protected override bool IsPlacementException() => StackableFoundByRaycast is not null || IsOverStackingSurface(LastMovedRayHit);

    public static StackableNavMeshProp? GetStackableBelow(Transform transform, Hit hit)
    {
        ArgumentNullException.ThrowIfNull(transform);
        return hit.Collider != null && !ReferenceEquals(hit.Transform, transform) ? hit.Collider.Object.InParents<StackableNavMeshProp>() : null;
    }

    /// <summary>One that is held itself is no place to put things.</summary>
    public static bool IsOverStackingSurface(Hit hit) => hit.Collider != null && hit.Collider.Object.InParents<IStackingSurface>() is { Owner: not { IsHeld: true } };
}
