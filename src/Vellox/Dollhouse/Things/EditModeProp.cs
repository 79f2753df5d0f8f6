using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Props;

/// <summary>
/// A thing in the child's room. Tapped it turns; held it is carried, red where it cannot stand, and takes along what stands and sits on it; over the
/// cancel area it goes back into its tray. While nobody furnishes it shakes its head at a tap, and a pull opens the trays. Its proxy stands where it
/// does and remembers it.
/// </summary>
public partial class EditModeProp : StageModeProp, IDraggable, IPaintable
{
    private const float TapTime = 0.3f;
    /// <summary>How far a finger may slip while it taps, in heights of the screen.</summary>
    private const float Tremble = 0.015f;

    private static readonly LayerMask _terrain = Layers.Mask("Terrain");

    /// <summary>It also answers while nobody furnishes.</summary>
    [Authored] private bool _isAlwaysDraggable = false;
    [Authored] private bool _tintRedOnInvalidSpot = true;
    [Authored] private bool _matchGroundNormal = false;
    /// <summary>What is seen of it.</summary>
    [Authored] private Transform? _model = null;

    private readonly List<Renderer> _meshRenderers = [];
    private IDollhouseService? _editModeService;
    private bool _isEditMode, _isBlocked;
    private bool _isFromTray, _isLeaving;
    private Vector3 _pulledInVain;                           // where: there it stays, though the finger moves it first
    private Tween? _headShake;
    private TouchEvent _press;
    private double _touchStart;

    public event Action? DragStarted;
    /// <summary>True when it could be put down where it was let go.</summary>
    public event Action<bool>? DragEnded;
    public event Action? OnEditModeTap;

    /// <summary>Of the item that it is.</summary>
    public new string Id => field ??= Object.Name.Replace("(Clone)", "", StringComparison.Ordinal);
    public EditModePropProxy? Proxy { get; internal set; }
    public Transform? Model => _model == null ? null : _model;
    public EditModeStackingSurface[] StackingSurfaces { get; private set; } = [];
    /// <summary>Its seats, if it has some.</summary>
    public CharacterPropFurniture? CharacterPropFurniture { get; private set; }
    /// <summary>The one that carries it.</summary>
    public int? TouchId => IsHeld ? _press.FingerId : null;
    /// <summary>Wherever it is held: something takes it there, or it is on its way.</summary>
    public bool IsPreventRedTint { get; set; }

    // ---- Life ----

    protected override void OnWake()
    {
        base.OnWake();
        (Model?.Object ?? Object).AllInChildren(_meshRenderers, inactive: true);
        foreach (var part in _meshRenderers.OfType<MeshRenderer>()) Sightline.Prepare(part);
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

    /// <summary>Nobody can take it, whatever else happens: it only shakes its head.</summary>
    public void SetDraggableTouchBlocked(bool blocked)
    {
        _isBlocked = blocked;
        if (blocked) PutDown();
    }

    private void Refuse()
    {
        _pulledInVain = Transform.Position;
        _editModeService?.Refuse();
        ShakeHead();
    }

    protected virtual void ShakeHead()
    {
        if (Model is { } model && _headShake is not { IsAlive: true }) _headShake = model.PunchRotation(new(0, 20, 0), 0.7f, vibrato: 5);
    }

    // ---- A finger comes ----

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (IsTouched || !_isFromTray && IsAnotherMeant(touch)) return false;                          // the first finger keeps it
        if (_isBlocked)
        {
            Refuse();
            return true;
        }
        ApplyLocalToProxy();
        (DragState, _press, _touchStart) = (DragState.Touched, touch, Clock.Time);
        foreach (var surface in StackingSurfaces) surface.OnEditModePropTouchBegin();
        return true;
    }

    /// <summary>
    /// Furniture feels a finger on the whole box around it, as high as its highest hump. A friend who sits in that, or looks out behind it, is meant
    /// wherever she is seen, and so is a smaller thing under the finger: the larger one can be had elsewhere, too.
    /// </summary>
    private bool IsAnotherMeant(TouchEvent touch)
    {
        if (this is ICharacterFigure || Camera.Main is not { } camera || TouchManager.IsInstanceNull || !TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return false;
        var ray = camera.ScreenRay(touch.Position);
        return hits.Exists(hit => hit.ColliderTransform.Get<EditModeProp>() is { } other && Meet(other, hit) is { } place && FindOn(new(ray.Origin, place)) is null);

        Vector3? Meet(EditModeProp other, TouchHit hit) =>
            other is ICharacterFigure ? ray.At(hit.Distance) : other.Body.Size.Length() < Body.Size.Length() ? other.FindOn(new(ray.Origin, ray.At(MaxCastDistance))) : null;
    }

    /// <summary>Where it is seen on the way from the eye to a point.</summary>
    private Vector3? FindOn(Sightline sight)
    {
        foreach (var part in _meshRenderers)
            if (part is MeshRenderer { IsActiveAndEnabled: true } drawn && sight.IsCutBy(drawn, out var place)) return place;
        return null;
    }

    public override void OnTouchMoved(TouchEvent touch)
    {
        if (!IsTouched)
        {
            Transform.Position = _pulledInVain;
            return;
        }
        if (!IsHeld)
        {
            Transform.LocalPosition = Vector3.Zero;          // the finger has moved it already
            if (Vector2.Distance(touch.Position, _press.Position) < Tremble * Display.Main.RenderingSize.Y) return;
            BeginDrag();
            if (!IsHeld) return;
        }
        base.OnTouchMoved(touch);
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
        base.OnTouchBegan(_press);
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemDragged(Transform);
        _editModeService?.DragProp();
        if (CounterOf(Id) is { } counter) CoreServices.Get<TelemetryService>()?.IncrementIntValue(counter);
        Guard.Raise(DragStarted);
    }

    private static string? CounterOf(string id) =>
        id.Contains("Furniture", StringComparison.OrdinalIgnoreCase) ? TelemetryService.TOTAL_NB_FURNITURE_PLACED
        : id.Contains("Decor", StringComparison.OrdinalIgnoreCase) ? TelemetryService.TOTAL_NB_DECORATION_PLACED : null;

    /// <summary>Before it is lifted.</summary>
    protected virtual void OnPickedUp() { }

    // ---- It is carried ----

    protected override void LateUpdate()
    {
        if (DragState == DragState.Touched && _isEditMode && Clock.Time - _touchStart >= TapTime) BeginDrag();
        base.LateUpdate();
        if (IsHeld) CarryAlong();
    }

    protected override void UpdateMovement()
    {
        base.UpdateMovement();
        HasValidPlacement = CheckForValidPlacement(HasValidPlacement);
        SetRedTintStatus(_tintRedOnInvalidSpot && !HasValidPlacement && !IsPreventRedTint && Clock.Time - _touchStart >= TapTime);
    }

    /// <summary>It stands on something that is carried: nothing bumps into it meanwhile.</summary>
    internal void SetFollowingStackingSurface(bool isFollowing)
    {
        foreach (var collider in Colliders)
            if (collider != null) collider.IsTrigger = isFollowing;
        if (!isFollowing) ApplyLocalToProxy();
    }

    /// <summary>What stands and sits on it stays there.</summary>
    private void CarryAlong()
    {
        foreach (var surface in StackingSurfaces) surface.CarryAlong();
        CharacterPropFurniture?.UpdateCharacterPlacement();
    }

    // ---- It is let go ----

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
        if (_isLeaving)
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
        IsAutoPlaced = false;
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(Transform, HasReturnedToStartingPosition && !_isFromTray);
        if (_isFromTray && !IsWellPlaced) ReturnToInventory();                               // the room is full
        else SaveData();
        Guard.Raise(DragEnded, HasValidPlacement);
        _editModeService?.OnDragEnded(HasValidPlacement);
    }

    public void UpdateRotationFromNormal() => Transform.Rotation = Maths.FromTo(Transform.Up, GetNormalBelow()) * Transform.Rotation;

    /// <summary>Of the ground, whatever else it stands on.</summary>
    public Vector3 GetNormalBelow() =>
        Physics.Raycast(new(Transform.Position + new Vector3(0, DragHeight, 0), -Vector3.UnitY), out var ground, MaxCastDistance, _terrain, TriggerMode.Ignore) ? ground.Normal : Vector3.UnitY;

    /// <summary>Once it stands again.</summary>
    protected virtual void OnPutDown() { }

    protected virtual bool IsWellPlaced => CanPlaceObjectAt(Transform.Position) || IsPlacementException();

    /// <summary>It turns.</summary>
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
