using Kestry.Cameras;
using Kestry.TouchInput;
using Kestry.Vellox.Characters;

namespace Kestry.Characters;

/// <summary>
/// Sends the child's character to where a finger touches the ground. Its collider lies right before the camera, where every finger meets it, and
/// it is asked last, so that only those come that nobody else wants.
/// </summary>
public sealed class CameraTouchHandler : Component, ITouchHandler
{
    private const float MeshReach = 0.25f;
    /// <summary>Who touches a barrel or a house means the ground before it. So far it is looked for, in steps of that length.</summary>
    private const float BeforeThings = 4, Step = 0.4f;
    /// <summary>Metres before the last goal at which somebody must know where to go on.</summary>
    private const float Foresight = 1;
    /// <summary>How far away the sky is, for somebody who is sent there.</summary>
    private const float Horizon = 40;

    [Authored] private Camera? _camera = null;
    [Authored] private BoxCollider? _collider = null;
    /// <summary>What counts as ground.</summary>
    [Authored] private LayerMask _layerMask = LayerMask.None;
    /// <summary>Seconds. Who holds longer drags the character along, and stops it by letting go.</summary>
    [Authored] private float _maxTapDuration = 0.15f;
    [Authored] private TouchHandler _touchHandler = new();

    private bool _isTouchActive, _hasSent;
    private Vector2 _touchPosition;
    private double _touchStartTime;
    private Vector3 _stoodAt;
    private Vector3 _fittedTo;
    private string _cameraName = "";                        // with the camera's end its own is gone

    public SceneObject? Owner => IsMissing(this) ? null : Object;

    private static ICharacterNavigator? ActiveNavigator => CharacterUtilities.ActiveNavigator;
    private bool IsHold => _isTouchActive && Clock.Time - _touchStartTime >= _maxTapDuration;

    // ---- Life ----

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
        if (!CameraManager.IsInstanceNull) CameraManager.Instance.RegisterCamera(_cameraName, _camera, applyAspect: true);
        if (TouchManager.IsInstanceNull) return;
        TouchManager.Instance.AddCamera(_camera);
        TouchManager.Instance.AddTouchHandler(_touchHandler);
    }

    protected override void OnDisabled()
    {
        Forget();
        if (_camera is not null && !CameraManager.IsInstanceNull) CameraManager.Instance.UnregisterCamera(_cameraName, _camera);
        if (TouchManager.IsInstanceNull) return;
        if (_camera is not null) TouchManager.Instance.RemoveCamera(_camera);
        TouchManager.Instance.RemoveTouchHandler(_touchHandler);
    }

    // ---- The collider ----

    /// <summary>The camera sees another part of the world now.</summary>
    public void RefreshCollider()
    {
        if (_camera == null || _collider == null) return;
        _fittedTo = NearPlane;
        _collider.Transform.LocalPosition = Vector3.Zero;
        _collider.Center = new(0, 0, _camera.Near + 0.00001f);
        _collider.Size = _fittedTo.WithZ(0);
    }

    /// <summary>Its width, height and distance.</summary>
    private Vector3 NearPlane => new(new Vector2(_camera!.Aspect, 1) * 2 * _camera.HalfHeight(_camera.Near), _camera.Near);

    // ---- A finger ----

    public bool FingerBegin(TouchEvent touch)
    {
        (_isTouchActive, _hasSent, _touchPosition, _touchStartTime) = (true, false, touch.Position, Clock.Time);
        if (ActiveNavigator is not { } navigator) return true;
        _stoodAt = navigator.SceneObject?.Transform.Position ?? default;
        navigator.Target?.SetVisible(true);
        return true;
    }

    public void FingerMove(TouchEvent touch) => _touchPosition = touch.Position;

    protected override void Update()
    {
        if (_camera == null) return;
        if (_fittedTo != NearPlane) RefreshCollider();
        if (_isTouchActive && ActiveNavigator is { Agent: not null } navigator && FindGround(_touchPosition, IsHold) is { } point) MoveTarget(navigator, point, IsHold);
    }

    public void FingerEnd(TouchEvent touch)
    {
        if (ActiveNavigator is { } navigator)
        {
            if (IsHold)
            {
                if (navigator.IsControllable) navigator.Stop();            // else a story leads, and goes on
            }
            else
            {
                if (FindGround(touch.Position, isHeld: false) is { } point) MoveTarget(navigator, point, isMoving: false);
                Answer(navigator, touch.Position);
            }
        }
        Forget();
    }

    /// <summary>She goes on to where it was.</summary>
    public void FingerCancel(TouchEvent touch) => Forget();

    /// <summary>The mark under the finger goes with it.</summary>
    private void Forget()
    {
        if (_isTouchActive && ActiveNavigator?.Target is { } target)
        {
            target.SetVisible(false);
            target.IsMoving = false;
        }
        (_isTouchActive, _touchPosition, _touchStartTime) = (false, Vector2.Zero, 0);
    }

    /// <remarks>The target tells only when it moves, but the character may have been held meanwhile, or taken elsewhere: each finger sends it once.</remarks>
    private void MoveTarget(ICharacterNavigator navigator, Vector3 point, bool isMoving)
    {
        if (navigator.Target is not { } target) return;
        point = navigator.Agent?.StopBefore(point) ?? point;
        var before = target.Position;
        target.IsMoving = isMoving;
        target.SetPosition(point);
        target.SetVisible(true);
        if (!_hasSent) _hasSent = target.Position != before || navigator.SetDestination(point, false);
    }

    /// <summary>No tap is in vain. Whoever sits gets up at any touch, and whoever is held by a story has no ears for it.</summary>
    private void Answer(ICharacterNavigator navigator, Vector2 touched)
    {
        if (navigator is { IsControllable: true, IsOnAnchor: false, Agent.IsActiveAndEnabled: true, SceneObject: { } character } && FindWish(touched) is { } wish)
            character.Get<UnreachableReaction>()?.Watch(_stoodAt, wish);
    }

    /// <param name="isHeld">
    /// A finger that glides over a barrel is on its way to somewhere else; but one that stays where nobody can walk leads along the edge, or the
    /// friend would stand still beside the way home.
    /// </param>
    private Vector3? FindGround(Vector2 at, bool isHeld)
    {
        if (_camera == null) return null;
        var ray = _camera.ScreenRay(at);
        Hit hit = default;
        var foot = isHeld ? null : FindFoot(ray);
        if (foot is null && !Physics.Raycast(ray, out hit, float.PositiveInfinity, _layerMask, TriggerMode.Ignore)) return isHeld ? null : FindNearest(FindWish(at));
        var touched = foot ?? hit.Point;
        if (Navigation.Nearest(touched, MeshReach, Navigation.AllAreas, out var ground)) return EdgeClearance.Apply(touched, ground.Point);
        if (isHeld) return ActiveNavigator?.Agent is { RemainingDistance: < Foresight } && Navigation.Nearest(touched, BeforeThings, Navigation.AllAreas, out ground) ? EdgeClearance.Apply(touched, ground.Point) : null;
        var towardsViewer = -_camera.Transform.Forward.WithY(0).Normalized();
        for (float far = Step; far <= BeforeThings; far += Step)
            if (Navigation.Nearest(touched + towardsViewer * far, Step, Navigation.AllAreas, out ground)) return EdgeClearance.Apply(touched, ground.Point);
        return FindNearest(foot ?? FindWish(at));
    }

    /// <summary>Who touches a roof means the house, not the lawn behind it: the ground below what was met. Through what is open before the friend, fingers reach as far as eyes.</summary>
    private Vector3? FindFoot(Ray ray) =>
        Physics.Raycast(ray, out var hit, float.PositiveInfinity, _camera!.CullingMask, TriggerMode.Ignore) && hit.Collider is MeshCollider && !_layerMask.Has(hit.Collider.Object.Layer)
        && _camera.Get<KeepInSight>()?.IsCutAwayAt(hit) != true && Physics.Raycast(new(hit.Point, -Vector3.UnitY), out var ground, float.PositiveInfinity, _layerMask, TriggerMode.Ignore) ? ground.Point : null;

    /// <summary>As far as one can go towards the sea, a roof or the sky.</summary>
    private static Vector3? FindNearest(Vector3? wish) =>
        wish is { } far && Navigation.Nearest(far, float.PositiveInfinity, Navigation.AllAreas, out var ground) ? EdgeClearance.Apply(far, ground.Point) : null;

    /// <summary>Where a finger points to, walkable or not, at the height on which the character stands.</summary>
    private Vector3? FindWish(Vector2 at)
    {
        if (_camera == null || ActiveNavigator?.SceneObject?.Transform.Position is not { } place) return null;
        var ray = _camera.ScreenRay(at);
        float far = ray.Direction.Y < 0 ? (place.Y - ray.Origin.Y) / ray.Direction.Y : float.PositiveInfinity;
        var wish = far is >= 0 and < Horizon * 2 ? ray.Origin + ray.Direction * far : place + ray.Direction.WithY(0).Normalized() * Horizon;
        return wish.WithY(place.Y);
    }
}
