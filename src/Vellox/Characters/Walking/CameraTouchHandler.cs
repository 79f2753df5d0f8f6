using Kestry.Cameras;
using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.TouchInput;
using Kestry.Vellox.Characters;

namespace Kestry.Characters;

/// <summary>Sends the player character to where the player touches the ground.</summary>
/// <remarks>
/// The collider of this component is directly in front of the camera, so every touch hits it.
/// The component has the lowest priority, so it only receives touches that no other object has claimed.
/// </remarks>
public sealed partial class CameraTouchHandler : Component, ITouchHandler
{
    // Metres
    /// <summary>If the navigation mesh is this close to a touched point, the character walks directly there.</summary>
    private const float MaxMeshDistance = 0.25f;
    /// <summary>If the player touches a barrel or a house, the character walks to the ground in front of it.</summary>
    /// <remarks>The search for this ground starts at the touched object and continues towards the camera.</remarks>
    private const float GroundSearchDistance = 4, GroundSearchStep = 0.4f;
    private const float MaxParapetDistance = 1.2f;          // from the parapet of a bridge to the middle of its path
    private const float MaxTargetError = 0.01f;             // if the goal is farther away, an object has set it
    private const float SkyDistance = 40;                   // from the camera to the goal of a touch on the sky

    [Authored] private Camera? _camera = null;
    [Authored] private BoxCollider? _collider = null;
    /// <summary>The layers that count as ground.</summary>
    /// <remarks>A touch on the ground sends the character to the touched point.</remarks>
    [Authored] private LayerMask _layerMask = LayerMask.None;
    /// <summary>
    /// In seconds. After a tap, the character walks all the way. A longer touch leads it, and it stops when the touch
    /// ends.
    /// </summary>
    /// <remarks>The default is for adults. Children need longer, so the game sets another value.</remarks>
    [Authored] private float _maxTapDuration = 0.15f;
    [Authored] private TouchHandler _touchHandler = new() { HandleMultipleTouch = true };

    private int _touchId;                                   // the touch that leads the character
    private int _latestTouchId;                             // the touch that has begun last, wherever it is
    private Vector2 _latestTouchStart;
    private bool _isTouchActive, _hasSetDestination;
    private Vector3? _goal;                                 // where the touch leads, or null if there is no ground
    private readonly HashSet<Navigator> _movedFriends = []; // the friends that have stepped aside during this touch
    private Vector2 _touchPosition;
    private Vector2 _usedPosition;                          // the touch position for which the destination was set
    private Ray _usedRay;                                   // from the camera through this position, at that time
    private double _touchStartTime;
    private double _appearanceTime;                         // unscaled, when the player has first seen the stage
    private Vector3 _positionAtTouchStart;
    private Vector3 _fittedNearPlane;
    private string _cameraName = "";                        // stored, because a destroyed camera has no name

    public SceneObject? Owner => IsMissing(this) ? null : Object;

    private static ICharacterNavigator? ActiveNavigator => CharacterUtilities.ActiveNavigator;
    private static Vector3 CharacterPosition => ActiveNavigator?.SceneObject?.Transform.Position ?? default;
    private bool IsLong => Clock.Time - _touchStartTime >= _maxTapDuration;
    private bool IsTap => !IsLong && !HasMoved(_touchId, _touchPosition);

    // ---- Lifecycle ----

    protected override void OnFieldsRestored() => _collider ??= Get<BoxCollider>();

    protected override void OnWake()
    {
        if (_camera == null) _camera = Object.InParents<Camera>();
        _touchHandler.Delegate = this;
    }

    protected override void OnEnabled()
    {
        if (_camera == null) throw new ArgumentNullException("camera");
        _cameraName = _camera.Name;
        if (!CameraManager.IsInstanceNull)
            CameraManager.Instance.RegisterCamera(_cameraName, _camera, applyAspect: true);
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.AddCamera(_camera);
        TouchManager.Instance.AddTouchHandler(_touchHandler);
        TouchManager.Instance.OnTouchBegan += RememberLatest;
    }

    protected override void OnDisabled()
    {
        EndTouch();
        if (_camera is not null && !CameraManager.IsInstanceNull)
            CameraManager.Instance.UnregisterCamera(_cameraName, _camera);
        if (TouchManager.IsInstanceNull) return;
        if (_camera is not null) TouchManager.Instance.RemoveCamera(_camera);
        TouchManager.Instance.RemoveTouchHandler(_touchHandler);
        TouchManager.Instance.OnTouchBegan -= RememberLatest;
    }

    // ---- Collider ----

    /// <summary>Makes the collider fill the near plane of the camera, so that every touch hits it.</summary>
    public void RefreshCollider()
    {
        if (_camera == null || _collider == null) return;
        _fittedNearPlane = NearPlane;
        _collider.Transform.LocalPosition = Vector3.Zero;
        _collider.Center = new(0, 0, _camera.Near + 0.00001f);
        _collider.Size = _fittedNearPlane.WithZ(0);
    }

    /// <summary>Width, height and distance of the camera's near plane.</summary>
    private Vector3 NearPlane =>
        new(new Vector2(_camera!.Aspect, 1) * 2 * _camera.HalfHeight(_camera.Near), _camera.Near);

    // ---- Touches ----

    private void RememberLatest(TouchEvent touch)
    {
        (_latestTouchId, _latestTouchStart) = (touch.FingerId, touch.Position);
        // Another object may claim the first tap of a series.
        if (touch.TapCount == 1 && !_isTouchActive) _place = null;
    }

    /// <summary>
    /// The character goes to the latest touch, unless it is being led by another finger that has moved over the ground.
    /// </summary>
    /// <remarks>
    /// Earlier touches can also begin here, because props that only react to taps pass on all longer touches.
    /// </remarks>
    public bool FingerBegin(TouchEvent touch)
    {
        if (Input.IsGripping(touch.FingerId)) return false;
        bool canLead = !_isTouchActive || !HasMoved(_touchId, _touchPosition);
        if (touch.FingerId == _latestTouchId && canLead && !IsForLoadingScreen(touch)) Lead(touch);
        return true;
    }

    /// <summary>Returns whether a tap on an exit has to be ignored, because the player can't have meant it.</summary>
    /// <remarks>
    /// Children tap while a stage is loading. If they simply go on when it appears, they must not leave it at once.
    /// </remarks>
    private bool IsForLoadingScreen(TouchEvent touch) =>
        Input.HasTappedSince(_appearanceTime, touch.Position) && FindExit(touch.Position) is not null;

    public void FingerMove(TouchEvent touch)
    {
        if (IsLeading(touch)) _touchPosition = touch.Position;
        else if (!_isTouchActive && HasMoved(touch.FingerId, touch.Position)) Lead(touch);
    }

    private bool HasMoved(int touchId, Vector2 position) =>
        _touchHandler.ClaimedTouches.TryGetValue(touchId, out var start)
        && TapLimits.HasDrifted(start.Position, position);

    private bool IsLeading(TouchEvent touch) => _isTouchActive && touch.FingerId == _touchId;

    private void Lead(TouchEvent touch)
    {
        _touchId = touch.FingerId;
        _touchPosition = touch.Position;
        _touchStartTime = Clock.Time;
        _isTouchActive = true;
        (_goal, _hasSetDestination) = (null, false);
        Input.AllowSkips(_touchId);
        _movedFriends.Clear();
        // Props and characters pass on touches that have moved.
        bool hasJustLanded = _touchId == _latestTouchId && !TapLimits.HasDrifted(_latestTouchStart, _touchPosition);
        // Further taps of a series mean the same place as the first one.
        if (touch.TapCount == 1 || _place is null || HasLeftPlace(isNewTap: true)) FindPlace(hasJustLanded);
        if (ActiveNavigator is not { } navigator) return;
        _positionAtTouchStart = CharacterPosition;
        navigator.Target?.SetVisible(true);
    }

    protected override void Update()
    {
        if (_camera == null) return;
        if (_fittedNearPlane != NearPlane) RefreshCollider();
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true }) _appearanceTime = Clock.UnscaledTime;
        // The touch only ends a moment after the finger was lifted, in case the finger has only skipped. Until then,
        // the duration and the destination of the touch stay the same, although the view still moves.
        bool isLifted = Input.IsLifted(_touchId);
        if (isLifted) _touchStartTime += Clock.Delta;
        if (!_isTouchActive || ActiveNavigator is not { Agent: { } agent } navigator) return;
        if (IsSentToObject(navigator)) EndTouch();
        else if (!isLifted || _touchPosition != _usedPosition)
        {
            LeadOnFromEdge(agent);
            UpdateDestination(navigator);
        }
    }

    /// <summary>
    /// Returns whether another finger has sent the character to an object, such as a seat, while this one rests.
    /// </summary>
    /// <remarks>
    /// Objects send the character without moving the target. False if the other finger is a thumb that holds the
    /// tablet.
    /// </remarks>
    private bool IsSentToObject(ICharacterNavigator navigator) =>
        _hasSetDestination
        && _latestTouchId != _touchId
        && !Input.IsGripping(_latestTouchId)
        && !HasMoved(_touchId, _touchPosition)
        && navigator is CharacterNavigator { Goal: { } goal, Target: { } target }
        && Vector3.Distance(goal, target.Position) > MaxTargetError;

    /// <summary>Sends the character to where the touch leads.</summary>
    /// <remarks>
    /// A tap leads to where it began. If a resting finger has sent the character on a detour, the character completes
    /// the detour first. Otherwise, it could turn back again and again.
    /// </remarks>
    private void UpdateDestination(ICharacterNavigator navigator)
    {
        _usedPosition = _touchPosition;
        _usedRay = _camera!.ScreenRay(_touchPosition);
        bool isHeld = !IsTap;
        if (_hasSetDestination && !isHeld) return;
        if (HasMovedOn) FindPlace(hasLanded: _place is not null && !IsOnExit);
        else if (_hasSetDestination && IsOnDetour(navigator.Agent!)) return;
        _goal = _place ?? ExitAtStop ?? FindGround(_touchPosition, isHeld);
        if (_goal is { } point) MoveTarget(navigator, point, isHeld);
        else if (isHeld && navigator is CharacterNavigator { IsControllable: true } led) LeadTowardsFinger(led);
    }

    private Vector3? FindExit(Vector2 screenPosition) =>
        FindGround(screenPosition, isHeld: false) is { } goal ? ExitGate.FindAt(goal) : null;

    public void FingerEnd(TouchEvent touch)
    {
        if (!IsLeading(touch)) return;
        if (ActiveNavigator is { } navigator)
        {
            // A finger that is lifted on an exit sends the character there, like a tap.
            if (FindExitAtEnd() is { } exit) MoveTarget(navigator, exit, isMoving: false);
            else if (!IsLong)
            {
                // If there is a destination, keep it, because the view has moved since the finger was lifted.
                if (!_hasSetDestination) UpdateDestination(navigator);
                ReactIfUnreachable(navigator, touch.Position);
            }
            else if (navigator is CharacterNavigator { IsControllable: true } led) led.StopLeading();
        }
        EndTouch();
    }

    /// <summary>The player has not meant the ground, but for example an object that another finger has hit.</summary>
    public void FingerCancel(TouchEvent touch)
    {
        if (!IsLeading(touch)) return;
        // A cutscene may control the character.
        if (ActiveNavigator is { IsControllable: true } navigator) navigator.Stop();
        EndTouch();
    }

    /// <summary>Ends the touch, and hides the marker at the touched position.</summary>
    private void EndTouch()
    {
        if (_isTouchActive && ActiveNavigator?.Target is { } target)
        {
            target.SetVisible(false);
            target.IsMoving = false;
        }
        (_isTouchActive, _touchPosition, _touchStartTime) = (false, Vector2.Zero, 0);
    }

    /// <remarks>
    /// Moving the target makes the character walk to it. If the player touches the same point again, the target does
    /// not move. The destination is then set directly, because the character may have been stopped or moved since the
    /// last touch.
    /// </remarks>
    private void MoveTarget(ICharacterNavigator navigator, Vector3 point, bool isMoving)
    {
        if (navigator.Target is not { } target) return;
        // Friends step aside once. If they did so again and again, the player could not lead the character to them.
        // Anyone else stays, so the character stops before them.
        if (navigator is CharacterNavigator { IsControllable: true } walker)
            walker.ClearDestination(point, _movedFriends);
        point = navigator.Agent?.StopBefore(point) ?? point;
        var before = target.Position;
        target.IsMoving = isMoving;
        target.SetPosition(point);
        target.SetVisible(true);
        if (!_hasSetDestination)
            _hasSetDestination = target.Position != before || navigator.SetDestination(point, false);
    }

    /// <summary>
    /// Lets the character react if it cannot reach the touched position, so that no tap is without effect.
    /// </summary>
    /// <remarks>
    /// Has no effect on a sitting character, which gets up at any touch, or on a character that is controlled by a
    /// cutscene.
    /// </remarks>
    private void ReactIfUnreachable(ICharacterNavigator navigator, Vector2 touchedPoint)
    {
        if (navigator is not { IsControllable: true, IsOnAnchor: false, Agent.IsActiveAndEnabled: true }) return;
        if (FindTouchedPosition(touchedPoint) is not { } touchedPosition) return;
        navigator.SceneObject?.Get<UnreachableReaction>()?.Watch(_positionAtTouchStart, touchedPosition);
    }

    /// <summary>Returns where a touch sends the character. Null if a held touch is not on the ground.</summary>
    /// <remarks>
    /// A tap on ground that can be reached always leads there. A tap on anything else only leads into an exit if it is
    /// on the gate of this exit. Otherwise, the character stops before the exit.
    /// </remarks>
    /// <param name="isHeld">
    /// True while a touch is held to lead the character. Such a touch ignores objects such as barrels and gates,
    /// because the finger may only be passing over them.
    /// </param>
    private Vector3? FindGround(Vector2 screenPosition, bool isHeld)
    {
        if (_camera == null) return null;
        var ray = _camera.ScreenRay(screenPosition);
        if (isHeld) return FindReachable(FindGroundOn(ray), MaxMeshDistance);
        var touched = FindTouchedObject(_camera, ray);
        if (touched is { } hit && ExitGate.FindAt(hit.Point) is { } exit) return exit;
        var groundBelowObject = FindGroundBelow(touched, screenPosition);
        var touchedGround = groundBelowObject ?? (IsGround(touched) ? touched?.Point : FindGroundOn(ray));
        if (FindReachable(touchedGround, MaxMeshDistance) is { } reachable) return reachable;
        float distance = touched?.Distance ?? float.PositiveInfinity;
        if (groundBelowObject is null && ExitGate.FindTouched(ray, distance) is { } gate) return gate;
        var ground = FindGroundBefore(touchedGround)
            ?? FindReachable(touchedGround, MaxParapetDistance)
            ?? FindReachable(groundBelowObject ?? FindTouchedPosition(screenPosition), float.PositiveInfinity);
        if (ground is not { } found || ExitGate.FindAt(found) is null) return ground;
        return FindGroundBeforeExit(touchedGround ?? FindTouchedPosition(screenPosition));
    }

    /// <summary>Ignores objects that are transparent because they hide the character.</summary>
    private static Hit? FindTouchedObject(Camera camera, Ray ray)
    {
        if (!Physics.Raycast(ray, out var hit, float.PositiveInfinity, camera.CullingMask, TriggerMode.Ignore))
            return null;
        return camera.Get<KeepInSight>()?.IsCutAwayAt(hit) == true ? null : hit;
    }

    private Vector3? FindGroundOn(Ray ray) =>
        Physics.Raycast(ray, out var ground, float.PositiveInfinity, _layerMask, TriggerMode.Ignore)
            ? ground.Point
            : null;

    /// <summary>Returns where the character can stand near a position, which may be in the sea or on a roof.</summary>
    /// <remarks>Null if this is further away than the maximum distance.</remarks>
    private static Vector3? FindReachable(Vector3? position, float maxDistance)
    {
        if (position is not { } point) return null;
        if (!Navigation.Nearest(point, maxDistance, Navigation.AllAreas, out var ground)) return null;
        return KeepClear(point, ground.Point);
    }

    /// <summary>Keeps the character away from the edge of the ground, without moving it into an exit there.</summary>
    private static Vector3 KeepClear(Vector3 touched, Vector3 ground)
    {
        var goal = EdgeClearance.Apply(touched, ground);
        return ExitGate.FindAt(goal) is null || ExitGate.FindAt(ground) is not null ? goal : ground;
    }

    private bool IsGround(Hit? touched) => touched is { } hit && _layerMask.Has(hit.Collider.Object.Layer);

    /// <summary>Returns the ground below a touched object, or null if there is no object.</summary>
    /// <remarks>
    /// If the player touches a roof, the character walks to the ground below it. Without this method, it would walk to
    /// the lawn behind the house.
    /// </remarks>
    private Vector3? FindGroundBelow(Hit? touched, Vector2 screenPosition)
    {
        if (touched is not { } hit || IsGround(touched)) return null;
        // The colliders of props are larger than what the player sees of them.
        bool isVisible = hit.Collider is MeshCollider
            || TouchManager.Instance.FindFirst(screenPosition) is { } first && first != Object;
        return isVisible ? FindGroundOn(new(hit.Point, -Vector3.UnitY)) : null;
    }

    /// <summary>
    /// Returns the ground in front of a touched point that can't be reached, as seen from the camera.
    /// </summary>
    private Vector3? FindGroundBefore(Vector3? touchedGround)
    {
        if (touchedGround is not { } point) return null;
        var towardsCamera = -_camera!.Transform.Forward.WithY(0).Normalized();
        for (float distance = GroundSearchStep; distance <= GroundSearchDistance; distance += GroundSearchStep)
        {
            var position = point + towardsCamera * distance;
            if (Navigation.Nearest(position, GroundSearchStep, Navigation.AllAreas, out var ground))
                return KeepClear(point, ground.Point);
        }
        return null;
    }

    /// <summary>
    /// Returns where the character stops if the nearest ground is in an exit that the player has not touched.
    /// </summary>
    /// <remarks>This is the first ground outside all exits on the straight line to the character.</remarks>
    private static Vector3? FindGroundBeforeExit(Vector3? touchedPosition)
    {
        if (touchedPosition is not { } position) return null;
        if (ActiveNavigator?.SceneObject?.Transform.Position is not { } character) return null;
        position.Y = character.Y;                            // the touched position may be on a dune or below the sea
        for (; position != character; position = Maths.MoveTowards(position, character, GroundSearchStep))
        {
            if (!Navigation.Nearest(position, GroundSearchStep, Navigation.AllAreas, out var ground)) continue;
            if (ExitGate.FindAt(ground.Point) is null) return KeepClear(position, ground.Point);
        }
        return null;
    }

    /// <summary>
    /// Returns the touched position at the height of the character, no matter whether the character can walk there.
    /// </summary>
    private Vector3? FindTouchedPosition(Vector2 screenPosition)
    {
        if (_camera == null || ActiveNavigator?.SceneObject?.Transform.Position is not { } characterPosition)
            return null;
        var ray = _camera.ScreenRay(screenPosition);
        float height = characterPosition.Y - ray.Origin.Y;
        float distance = ray.Direction.Y < 0 ? height / ray.Direction.Y : float.PositiveInfinity;
        var touchedPosition = distance is >= 0 and < SkyDistance * 2
            ? ray.Origin + ray.Direction * distance
            : characterPosition + ray.Direction.WithY(0).Normalized() * SkyDistance;
        return touchedPosition.WithY(characterPosition.Y);
    }
}
