using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Dollhouse.UI;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Props;

/// <summary>
/// A prop in a room that the player furnishes. Its position and state are saved by its <see cref="Proxy"/>.
/// </summary>
/// <remarks>
/// In edit mode, the prop turns when it is tapped, and can be dragged with everything that stands or sits on it. It is
/// tinted red where it can't be placed. When it is dropped into the chest, it returns to its tray.
/// <para>Outside edit mode, a tap only shakes the prop, and a drag opens the trays.</para>
/// </remarks>
public partial class EditModeProp : StageModeProp, IDraggable, IPaintable
{
    /// <summary>A longer press lifts the prop, so that it can also be moved by a few centimetres.</summary>
    /// <remarks>Shorter than <see cref="TapLimits.Duration"/>, because the player waits for this.</remarks>
    private const float MaxTapSeconds = 0.3f;
    /// <summary>Minimum length of a drag that continues when another hand begins to play.</summary>
    /// <remarks>As a fraction of the screen's height. A hand that only rests on the prop moves less.</remarks>
    private const float MinHoldDistance = 0.1f;

    /// <summary>If true, the prop can also be tapped and dragged outside edit mode.</summary>
    [Authored] private bool _isAlwaysDraggable = false;
    [Authored] private bool _tintRedOnInvalidSpot = true;
    [Authored] private bool _matchGroundNormal = false;
    /// <summary>Parent of the visible parts.</summary>
    /// <remarks>Animations such as shaking move only this object, not the prop itself.</remarks>
    [Authored] private Transform? _model = null;

    private readonly List<Renderer> _meshRenderers = [];
    private IDollhouseService? _editModeService;
    private bool _isEditMode, _isBlocked;
    private bool _isFromTray, _isReturningToTray;
    // Where a prop that can't be dragged has to stay, although DraggableComponent moves it.
    private Vector3 _refusedPosition;
    private Tween? _shake;
    private TouchEvent _press;
    private double _touchStart;

    public event Action? DragStarted;
    /// <summary>Raised when the prop is released. The argument is true if the prop could be placed there.</summary>
    public event Action<bool>? DragEnded;
    public event Action? OnEditModeTap;

    /// <summary>ID of the item in the inventory. It is the same as the name of the prop's template.</summary>
    public new string Id => field ??= Object.Name.Replace("(Clone)", "", StringComparison.Ordinal);
    public EditModePropProxy? Proxy { get; internal set; }
    public Transform? Model => _model.OrNull();
    public EditModeStackingSurface[] StackingSurfaces { get; private set; } = [];
    /// <summary>The seats of the prop, or null if it has none.</summary>
    public CharacterPropFurniture? CharacterPropFurniture { get; private set; }
    /// <summary>ID of the touch that is dragging the prop.</summary>
    public int? TouchId => IsHeld ? _press.FingerId : null;
    /// <summary>If true, the prop is never tinted red.</summary>
    /// <remarks>Set while the prop is held over the chest, or if it can only be put on a seat.</remarks>
    public bool IsPreventRedTint { get; set; }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        base.OnWake();
        (Model?.Object ?? Object).AllInChildren(_meshRenderers, inactive: true);
        foreach (var part in _meshRenderers.OfType<MeshRenderer>()) Sightline.Prepare(part);
        if (Model is { } model) _glide = new(model);
        StackingSurfaces = Object.AllInChildren<EditModeStackingSurface>();
        CharacterPropFurniture = Get<CharacterPropFurniture>();
        if (Proxy?.PaintTextureAssetReference is { } paint) SetPaintByAssetReference(paint, applyTexture: true);
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        _editModeService = CoreServices.Get<IDollhouseService>() ?? throw new NullReferenceException("Couldn't find the DollhouseService.");
        _editModeService.EditModeEntered += SetEditMode;
        SetEditMode(_editModeService.IsEnabled);
    }

    protected override void OnDisabled()
    {
        if (_editModeService is not null) _editModeService.EditModeEntered -= SetEditMode;
        base.OnDisabled();
    }

    private void SetEditMode(bool value)
    {
        _isEditMode = value || _isAlwaysDraggable;
        if (!value) PutDown();
    }

    /// <summary>If blocked, the prop can be neither tapped nor dragged, and only shakes when it is touched.</summary>
    public void SetDraggableTouchBlocked(bool blocked)
    {
        _isBlocked = blocked;
        if (blocked) PutDown();
    }

    private void Refuse()
    {
        _refusedPosition = Transform.Position;
        _editModeService?.Refuse();
        ShakeHead();
    }

    protected virtual void ShakeHead() => Shake(new(0, 20, 0));

    private void Shake(Vector3 euler)
    {
        if (Model is { } model && _shake is not { IsAlive: true })
            _shake = model.PunchRotation(euler, 0.7f, vibrato: 5);
    }

    // ---- Touch ----

    public override bool OnTouchBegan(TouchEvent touch)
    {
        // A second finger can't take over the prop.
        if (IsTouched || !_isFromTray && IsMeantForAnotherProp(touch)) return false;
        if (_isBlocked)
        {
            Refuse();
            return true;
        }
        Input.AllowSkips(touch.FingerId);
        ApplyLocalToProxy();
        (DragState, _press, _finger, _touchStart) = (DragState.Touched, touch, touch.Position, Clock.Time);
        Remember();
        foreach (var surface in StackingSurfaces) surface.OnEditModePropTouchBegin();
        return true;
    }

    /// <summary>
    /// True if a smaller prop or a character is visible under the finger. It takes precedence, since this prop can be
    /// touched elsewhere.
    /// </summary>
    /// <remarks>
    /// The collider of furniture is a box as high as its highest part. So a touch can hit the box although the finger
    /// is on a smaller prop behind the furniture, or on a character that sits on it.
    /// The collider of a character can also stick out of the chair that hides the character.
    /// </remarks>
    private bool IsMeantForAnotherProp(TouchEvent touch)
    {
        if (Camera.Main is not { } camera || TouchManager.IsInstanceNull) return false;
        if (!TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return false;
        var ray = camera.ScreenRay(touch.Position);
        return hits.Exists(hit =>
        {
            if (hit.ColliderTransform.Get<EditModeProp>() is not { } other) return false;
            return this is ICharacterFigure ? IsBehindBackOf(other, ray) : IsTouchedBehindThis(other, hit, ray);
        });
    }

    /// <summary>True if another prop is under the finger, and this one doesn't hide it there.</summary>
    private bool IsTouchedBehindThis(EditModeProp other, TouchHit hit, Ray ray)
    {
        Vector3? touched = ray.At(hit.Distance);
        if (other is ICharacterFigure)
        {
            if (other.IsBehindBackOf(this, ray)) return false;
        }
        else
        {
            if (other.Body.Size.Length() >= Body.Size.Length()) return false;
            touched = other.FindVisiblePoint(new(ray.Origin, ray.At(MaxCastDistance)));
        }
        return touched is { } point && FindVisiblePoint(new(ray.Origin, point)) is null;
    }

    /// <summary>True if this character looks away from the camera, and the back of its chair is touched.</summary>
    private bool IsBehindBackOf(EditModeProp chair, Ray ray)
    {
        bool isLookingAway = Vector3.Dot(Transform.Forward, ray.Direction) < -0.5f;          // models look backwards
        if (!isLookingAway || chair.CharacterPropFurniture is null) return false;
        var middle = ray.At(Vector3.Dot(Body.Center - ray.Origin, ray.Direction));
        return chair.FindVisiblePoint(new(ray.Origin, middle)) is not null;
    }

    /// <summary>Returns a point at which the visible mesh of the prop crosses the line of sight, or null.</summary>
    private Vector3? FindVisiblePoint(Sightline sight)
    {
        foreach (var part in _meshRenderers)
        {
            if (part is not MeshRenderer { IsActiveAndEnabled: true } renderer) continue;
            if (sight.IsBlockedBy(renderer, out var point)) return point;
        }
        return null;
    }

    public override void OnTouchMoved(TouchEvent touch)
    {
        if (!IsTouched)
        {
            Transform.Position = _refusedPosition;
            return;
        }
        _finger = touch.Position;
        float distance = Vector2.Distance(touch.Position, _press.Position) / Display.Main.RenderingSize.Y;
        if (IsHeld) base.OnTouchMoved(touch);
        else
        {
            Transform.LocalPosition = Vector3.Zero;          // undo the movement by the DraggableComponent
            if (distance >= TapLimits.Drift) BeginDrag();
        }
        // Another player may begin to play while this one stops to think. EditModeDragHandler holds the touches that
        // drag props out of the trays.
        if (IsHeld && !_isFromTray && distance >= MinHoldDistance) Input.Hold(touch.FingerId);
    }

    private void BeginDrag()
    {
        if (!_isEditMode) _editModeService?.AskForEditMode();
        if (!_isEditMode)
        {
            DragState = DragState.None;
            Refuse();
            return;
        }
        OnPickedUp();
        _others = Objects.FindActive<EditModeProp>();
        base.OnTouchBegan(_press);
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemDragged(Transform);
        _editModeService?.DragProp();
        if (CounterOf(Id) is { } counter) CoreServices.Get<TelemetryService>()?.IncrementIntValue(counter);
        Guard.Raise(DragStarted);
        // Redo the movement since the touch began.
        if (IsHeld && _finger != _press.Position)
            DraggableComponent.FingerMove(_press with { Position = _finger, Phase = TouchPhase.Moved });
    }

    private static string? CounterOf(string id) =>
        id.Contains("Furniture", StringComparison.OrdinalIgnoreCase) ? TelemetryService.TOTAL_NB_FURNITURE_PLACED
        : id.Contains("Decor", StringComparison.OrdinalIgnoreCase) ? TelemetryService.TOTAL_NB_DECORATION_PLACED : null;

    /// <summary>Called before the prop is lifted.</summary>
    protected virtual void OnPickedUp() { }

    // ---- Dragging ----

    protected override void LateUpdate()
    {
        // A touch that has drifted ends a moment after the finger was lifted. In this time, it may still become a tap.
        bool isLongPress = Clock.Time - _touchStart >= MaxTapSeconds && !Input.IsLifted(_press.FingerId);
        if (DragState == DragState.Touched && _isEditMode && isLongPress) BeginDrag();
        base.LateUpdate();
        _glide?.Update();
        if (IsHeld)
        {
            CarryAlong();
            SmoothJump();
        }
        if (IsTouched) Remember();
    }

    protected override void UpdateMovement()
    {
        base.UpdateMovement();
        HasValidPlacement = CheckForValidPlacement(HasValidPlacement);
        bool canBeRed = _tintRedOnInvalidSpot && !IsPreventRedTint && Clock.Time - _touchStart >= MaxTapSeconds;
        SetRedTintStatus(canBeRed && !HasValidPlacement);
    }

    /// <summary>Called when the furniture below the prop starts or stops moving.</summary>
    /// <remarks>While the furniture is moving, nothing collides with the prop.</remarks>
    internal void SetFollowingStackingSurface(bool isFollowing)
    {
        foreach (var collider in Colliders)
            if (collider != null) collider.IsTrigger = isFollowing;
        if (!isFollowing) ApplyLocalToProxy();
    }

    /// <summary>Moves everything that stands or sits on the prop along with it.</summary>
    private void CarryAlong()
    {
        foreach (var surface in StackingSurfaces) surface.CarryAlong();
        CharacterPropFurniture?.UpdateCharacterPlacement();
    }

    // ---- Release ----

    public override void OnTouchEnded(TouchEvent touch)
    {
        if (!IsTouched) return;
        if (IsHeld) EndDrag(touch);
        else
        {
            DragState = DragState.None;
            if (touch.Phase == TouchPhase.Ended) Tap();
        }
        foreach (var surface in StackingSurfaces) surface.OnEditModeTouchEnd();
        _isFromTray = false;
    }

    private void EndDrag(TouchEvent touch)
    {
        if (_isReturningToTray)
        {
            SetDragged(false);
            return;
        }
        base.OnTouchEnded(touch);
        SetRedTintStatus(false);
        if (_matchGroundNormal) UpdateRotationFromNormal();
        OnPutDown();
        CarryAlong();
        ApplyLocalToProxy();
        if (!IsAutoPlaced) GlideFrom(Camera.Main?.ScreenToWorld(_last.Position) ?? Transform.Position);
        IsAutoPlaced = false;
        bool isBack = HasReturnedToStartingPosition && !_isFromTray;
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(Transform, isBack);
        if (_isFromTray && !IsPlacementValid) ReturnToInventory();                               // the room is full
        else SaveData();
        Guard.Raise(DragEnded, HasValidPlacement);
        _editModeService?.OnDragEnded(HasValidPlacement);
    }

    public void UpdateRotationFromNormal() =>
        Transform.Rotation = Maths.FromTo(Transform.Up, GetNormalBelow()) * Transform.Rotation;

    /// <summary>Returns the normal of the ground below the prop. Ignores other props in between.</summary>
    public Vector3 GetNormalBelow()
    {
        var down = new Ray(Transform.Position + new Vector3(0, DragHeight, 0), -Vector3.UnitY);
        bool hasGround = Physics.Raycast(down, out var ground, MaxCastDistance, s_terrainMask, TriggerMode.Ignore);
        return hasGround ? ground.Normal : Vector3.UnitY;
    }

    /// <summary>
    /// Called when the prop has reached its final position after a drag, before this position is saved.
    /// </summary>
    protected virtual void OnPutDown() { }

    protected virtual bool IsPlacementValid => CanPlaceObjectAt(Transform.Position) || IsPlacementException();

    /// <summary>Turns the prop in edit mode. Outside of it, the prop only shakes.</summary>
    private void Tap()
    {
        if (!_isEditMode)
        {
            Refuse();
            return;
        }
        TapDebounce.Once(this, () =>
        {
            Guard.Raise(OnEditModeTap);
            RotateToNext();
            ApplyLocalToProxy();
        });
    }
}
