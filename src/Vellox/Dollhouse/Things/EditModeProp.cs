using Kestry.Characters;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.TouchInput;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Props;

/// <summary>
/// A thing in the child's room. Tapped it turns; held it is carried, red where it cannot stand, and takes along what stands and sits on it; over the
/// cancel area it goes back into its tray. While nobody furnishes it shakes its head at a tap, and a pull opens the trays. Its proxy stands where it
/// does and remembers it.
/// </summary>
public class EditModeProp : StageModeProp, IDraggable, IPaintable
{
    /// <summary>Friends are never taken out of their tray, and nobody becomes two.</summary>
    private const string FriendsCollection = "Character";

    private const float TapTime = 0.3f;
    /// <summary>How far a finger may slip while it taps, in heights of the screen.</summary>
    private const float Tremble = 0.015f;
    private const float Foot = 0.06f;                        // metres around its lowest point, where something has to bear it
    /// <summary>Of what is put anywhere, behind something else.</summary>
    private const float MostHidden = 0.3f;
    private const int SpotsInMetre = 3, SpotsAcross = 12 * SpotsInMetre;                       // from one end of the room to the other

    private static readonly Vector2[] spots =
    [
        .. from x in Enumerable.Range(-SpotsAcross, 2 * SpotsAcross + 1) from z in Enumerable.Range(-SpotsAcross, 2 * SpotsAcross + 1)
           orderby x * x + z * z select new Vector2(x, z) / SpotsInMetre
    ];
    /// <summary>Of the height and width, from the middle: where one looks whether something is before it.</summary>
    private static readonly Vector3[] looks = [.. from x in (float[])[-0.35f, 0, 0.35f] from y in (float[])[-0.35f, 0, 0.4f] select new Vector3(x, y, 0)];
    private static readonly PropertyBlock red = new(), pulse = new();
    private static readonly LayerMask _terrain = Layers.Mask("Terrain");
    private static readonly Hit[] _below = new Hit[16];

    /// <summary>Degrees, each a tap further.</summary>
    [Authored] private List<float> _possibleOrientations = [0, 90, 180, 270];
    /// <summary>A lamp may stand on a table.</summary>
    [Authored] private bool _canPlaceOnStackingSurfaces = false;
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
    private (Box Shape, bool IsFriend)[] _others = [];
    private Vector3 _pulledInVain;                           // where: there it stays, though the finger moves it first
    private Tween? _headShake;
    private TouchEvent _press;
    private double _touchStart;

    static EditModeProp()
    {
        red.Set("_Color", Color.Red);
        pulse.Set("_PulseEnabled", 1f);
    }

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
    public bool CanPlaceOnStackingSurfaces => _canPlaceOnStackingSurfaces;
    /// <summary>The one that carries it.</summary>
    public int? Finger => IsHeld ? _press.FingerId : null;
    /// <summary>Wherever it is held: something takes it there, or it is on its way.</summary>
    public bool IsPreventRedTint { get; set; }
    /// <summary>No finger says where it belongs, so it hides no friend, and is seen itself, if there is room for that.</summary>
    public bool IsPutAnywhere
    {
        get;
        set
        {
            field = value;
            _others = value ? [.. Objects.FindActive<EditModeProp>().Where(other => other != this).Select(static other => (other.Shape, other.Get<ICharacter>() is not null))] : [];
        }
    }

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
        if (!value) LetGo();
    }

    /// <summary>Nobody can take it, whatever else happens: it only shakes its head.</summary>
    public void SetDraggableTouchBlocked(bool blocked)
    {
        _isBlocked = blocked;
        if (blocked) LetGo();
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
        if (IsTouched || !_isFromTray && IsFriendMeant(touch)) return false;                           // the first finger keeps it
        if (_isBlocked)
        {
            Refuse();
            return true;
        }
        ApplyLocalToProxy();
        (Grip, _press, _touchStart) = (Grip.Touched, touch, Clock.Time);
        foreach (var surface in StackingSurfaces) surface.OnEditModePropTouchBegin();
        return true;
    }

    /// <summary>Furniture feels a finger on the whole box around it. Whoever sits in that, or looks out behind it, is meant wherever she is seen.</summary>
    private bool IsFriendMeant(TouchEvent touch)
    {
        if (this is ICharacterFigure || Camera.Main is not { } camera || TouchManager.IsInstanceNull || !TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return false;
        var ray = camera.ScreenRay(touch.Position);
        return hits.Exists(hit => hit.ColliderTransform.Get<EditModeProp>() is ICharacterFigure && !Hides(new(ray.Origin, ray.At(hit.Distance))));
    }

    private bool Hides(Sightline friend) => _meshRenderers.Exists(part => part is MeshRenderer { IsActiveAndEnabled: true } drawn && friend.IsCutBy(drawn, out _));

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
            Grip = Grip.None;
            Refuse();
            return;
        }
        OnPickedUp();
        base.OnTouchBegan(_press);
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemDragged(Transform);
        _editModeService?.DragProp();
        if (CounterOf(Id) is { } counter) CoreServices.Get<TelemetryService>()?.IncrementIntValue(counter);
        Guard.Tell(DragStarted);
    }

    private static string? CounterOf(string id) =>
        id.Contains("Furniture", StringComparison.OrdinalIgnoreCase) ? TelemetryService.TOTAL_NB_FURNITURE_PLACED
        : id.Contains("Decor", StringComparison.OrdinalIgnoreCase) ? TelemetryService.TOTAL_NB_DECORATION_PLACED : null;

    /// <summary>Before it is lifted.</summary>
    protected virtual void OnPickedUp() { }

    // ---- It is carried ----

    protected override void LateUpdate()
    {
        if (Grip == Grip.Touched && _isEditMode && Clock.Time - _touchStart >= TapTime) BeginDrag();
        base.LateUpdate();
        if (IsHeld) CarryAlong();
    }

    protected override void UpdateMovement()
    {
        base.UpdateMovement();
        HasValidPlacement = CheckForValidPlacement(HasValidPlacement);
        SetRedTintStatus(_tintRedOnInvalidSpot && !HasValidPlacement && !IsPreventRedTint && Clock.Time - _touchStart >= TapTime);
    }

    protected virtual bool CheckForValidPlacement(bool isOnGround) => (isOnGround || IsOverFloor || IsOverStackingSurface) && IsFree(Lower(Transform.Position));

    /// <summary>Also at its front edge, where nothing can stay: it is not refused there, but put down a little further in.</summary>
    private bool IsOverFloor => LastMovedRayHit.Collider is { } below && _terrain.Has(below.Object.Layer);

    private bool IsOverStackingSurface => _canPlaceOnStackingSurfaces && StackableNavMeshProp.IsOverStackingSurface(LastMovedRayHit);

    /// <remarks>What counts is where it is seen itself: the finger may have it by its top.</remarks>
    protected override Vector3 Confine(Vector3 place)
    {
        if (CoreServices.Get<IDollhousePropConfineService>() is not { } room || DraggableComponent.AssignedCamera is not { } camera) return place;
        place = room.ConfinePoint(place, camera.WorldToScreen(place).XY(), camera);
        return place + room.WayInside(BodyAt(place));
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
            Grip = Grip.None;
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
        IsPutAnywhere = false;
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(Transform, HasReturnedToStartingPosition && !_isFromTray);
        if (_isFromTray && !IsWellPlaced) ReturnToInventory();                               // the room is full
        else SaveData();
        Guard.Tell(DragEnded, HasValidPlacement);
        _editModeService?.OnDragEnded(HasValidPlacement);
    }

    public void UpdateRotationFromNormal() => Transform.Rotation = Maths.FromTo(Transform.Up, GetNormalBelow()) * Transform.Rotation;

    /// <summary>Of the ground, whatever else it stands on.</summary>
    public Vector3 GetNormalBelow() =>
        Physics.Raycast(new(Transform.Position + new Vector3(0, DragHeight, 0), -Vector3.UnitY), out var ground, MaxCastDistance, _terrain, TriggerMode.Ignore) ? ground.Normal : Vector3.UnitY;

    /// <summary>Once it stands again.</summary>
    protected virtual void OnPutDown() { }

    protected virtual bool IsWellPlaced => CanPlaceObjectAt(Transform.Position) || IsPlacementException();

    protected override bool IsPlacementException() => IsOverStackingSurface && IsFree(Transform.Position);

    protected override void UpdatePlacement()
    {
        // Only what was red goes back, unless it has come out of a tray or stands against a wall. All else stays as near as it can.
        CheckForNearestPlacement = HasValidPlacement || _isFromTray || DraggableComponent.AssignedCamera is { } camera && CoreServices.Get<IDollhousePropConfineService>()?.IsTouchingWall(Transform.Position, camera.WorldToScreen(Transform.Position).XY(), camera) == true;
        base.UpdatePlacement();
    }

    public override void ReturnToCachedPosition()
    {
        base.ReturnToCachedPosition();
        ComeDown();
    }

    /// <summary>What bore it may be gone, by another finger or in an old game: nothing stays in the air.</summary>
    public void ComeDown()
    {
        if (!IsBorne && FindValidPlacementInRadius(Transform.Position, MaxPlacementCheckRadius)) ApplyLocalToProxy();
    }

    /// <summary>By the floor, or by something that stays.</summary>
    protected virtual bool IsBorne
    {
        get
        {
            int count = Physics.BoxSweepAll(Body.Center with { Y = Body.Min.Y }, new(Foot), Quaternion.Identity, default, 0, RaycastLayerMask, _below);
            bool isBorne = false;
            for (int i = 0; i < count; i++) isBorne |= !_below[i].Collider.IsTrigger && !_below[i].Transform.IsChildOf(Transform);
            Array.Clear(_below, 0, count);                   // they would keep a room that is gone
            return isBorne;
        }
    }

    /// <summary>A room is small: all of it is looked at, the nearest spots first.</summary>
    protected override bool FindValidPlacementInRadius(Vector3 start, float maxRadius)
    {
        if (!Navigation.Nearest(start, maxRadius, NavMeshAreaMask, out var ground)) return false;
        var on = ground.Point + new Vector3(0, GetBottomOffset(), 0);
        foreach (var way in spots)
        {
            var place = on + new Vector3(way.X, 0, way.Y);
            if (!CanPlaceObjectAt(place)) continue;
            Transform.Position = place;
            return true;
        }
        if (!IsPutAnywhere) return false;
        IsPutAnywhere = false;                               // there is room in the second row only
        return FindValidPlacementInRadius(start, maxRadius);
    }

    /// <summary>The trays come back once it has been put down, and must not cover it: the child may want to take it again.</summary>
    protected override bool IsInSight(Vector3 position) =>
        !IsDragging || Camera.Main is not { } camera || BodyAt(position) is var body && looks.Count(look => IsInReach(camera, body.Center + look * body.Size)) > looks.Length / 3;

    private bool IsInReach(Camera camera, Vector3 part) => camera.WorldToScreen(part).XY() is var point && camera.PixelRect.Contains(point) && _editModeService?.Trays?.WillCover(point) != true;

    public override bool CanPlaceObjectAt(Vector3 position) => base.CanPlaceObjectAt(position) && (!IsPutAnywhere || LooksGoodAt(position));

    private bool LooksGoodAt(Vector3 position)
    {
        if (Camera.Main is not { } camera) return true;
        var eye = camera.Transform.Position;
        var shape = Shape with { Center = Shape.Center + position - Transform.Position };
        return !Array.Exists(_others, other => other.IsFriend && HiddenPart(other.Shape, shape, eye) > 0 || HiddenPart(shape, other.Shape, eye) > MostHidden);
    }

    private static float HiddenPart(Box seen, Box before, Vector3 eye) =>
        (float)looks.Count(look => seen.Center + look * seen.Size is var point && before.Meets(new(eye, point - eye), out float distance) && distance < Vector3.Distance(eye, point)) / looks.Length;

    /// <summary>In the world.</summary>
    private Box Shape
    {
        get
        {
            Box? all = null;
            foreach (var part in _meshRenderers)
                if (part != null && part.IsActiveAndEnabled) all = all?.Including(part.WorldBounds) ?? part.WorldBounds;
            return all ?? new(Transform.Position, Vector3.Zero);
        }
    }

    // ---- It turns ----

    private void Tap()
    {
        if (!_isEditMode)
        {
            Refuse();
            return;
        }
        SecondTap.Once(this, () =>
        {
            Guard.Tell(OnEditModeTap);
            RotateToNext();
            ApplyLocalToProxy();
        });
    }

    /// <summary>The one of its directions in which it stands; -1 without a proxy, which stores it.</summary>
    public int OrientationIndex
    {
        get => Proxy?.OrientationIndex ?? -1;
        set
        {
            if (Proxy is { } proxy) proxy.OrientationIndex = value;
        }
    }

    /// <summary>As it has room to.</summary>
    protected virtual void RotateToNext()
    {
        if (Proxy is null) return;
        int count = _possibleOrientations.Count, now = SanitizeIndex(OrientationIndex);
        for (int i = 1; i < count; i++)
            if (TryRotateTo((now + i) % count)) return;
    }

    /// <summary>False where it would stand in something.</summary>
    public bool TryRotateTo(int orientationIndex)
    {
        if (Proxy is null) return false;
        float way = AngleAt(orientationIndex) - AngleAt(OrientationIndex);
        if (!IsFree(Transform.Position, HeadingOf(way))) return false;
        SetOrientation(orientationIndex, clearNormalRotation: false);
        SaveData();
        return true;
    }

    /// <param name="clearNormalRotation">It stands upright, too, wherever it was.</param>
    public void SetOrientation(int index, bool clearNormalRotation)
    {
        if (Proxy is not { } proxy) return;
        proxy.OrientationIndex = SanitizeIndex(index);
        if (clearNormalRotation) proxy.Transform.LocalRotation = Quaternion.Identity;
        var up = Transform.Up;
        proxy.Transform.LocalRotation = HeadingOf(AngleAt(index));
        proxy.Transform.Rotation = Maths.FromTo(Transform.Up, up) * proxy.Transform.Rotation;
        CarryAlong();
    }

    private float AngleAt(int index) => _possibleOrientations.Count > 0 ? _possibleOrientations[SanitizeIndex(index)] : throw new NullReferenceException("The list of possible orientations was empty.");
    private int SanitizeIndex(int index) => index >= 0 && index < _possibleOrientations.Count ? index : 0;
    private static Quaternion HeadingOf(float degrees) => Maths.FromEuler(0, degrees, 0);

    // ---- How it looks ----

    public void SetPulse(bool isEnabled) => Show(isEnabled ? pulse : null);

    public void SetRedTintStatus(bool tinted)
    {
        Show(tinted ? red : null);
        foreach (var surface in StackingSurfaces)
            for (int i = 0; i < surface.ParentedProps.Count; i++) surface.ParentedProps[i].SetRedTintStatus(tinted);
    }

    private void Show(PropertyBlock? block)
    {
        foreach (var renderer in _meshRenderers)
            if (renderer != null) renderer.SetBlock(block);
    }

    // ---- Its cloth ----

    private PaintableTarget? Cloth => Object.InChildren<PaintableTarget>(inactive: true);

    public void AssignPaintTextureAssetReference(AssetReference? assetReference)
    {
        if (Proxy == null || Proxy.PaintTextureAssetReference?.AssetGUID == assetReference?.AssetGUID) return;
        Proxy.PaintTextureAssetReference = assetReference;
        SaveData();
    }

    public void SetPaintByAssetReference(AssetReference? assetReference, bool applyTexture)
    {
        AssignPaintTextureAssetReference(assetReference);
        if (applyTexture) Cloth?.Fetch(assetReference, OnPaintTextureLoaded);
    }

    public void OnPaintTextureLoaded(Handle<Texture> asyncOperationHandle)
    {
        if (asyncOperationHandle.Result is { } pattern) Cloth?.SetPattern(pattern, null);
        else Log.Warning($"{Id}: Pattern Texture load returned null.");
    }

    // ---- What is stored ----

    /// <summary>The proxy always stands where the thing does.</summary>
    private void ApplyLocalToProxy()
    {
        if (Proxy != null) Proxy.UpdateProxyPosition();
    }

    /// <summary>With what stands and sits on it. What is on its way out is not written any more.</summary>
    public void SaveData()
    {
        if (_isLeaving || Proxy == null) return;
        Proxy.SaveData();
        foreach (var surface in StackingSurfaces)
            foreach (var rider in surface.ParentedProps) rider.SaveData();
        foreach (var sitter in CharacterPropFurniture?.GetCharacterProps() ?? []) sitter.SaveData();
    }

    /// <summary>While it is held: whoever stands and sits on it, and itself.</summary>
    public IEnumerable<EditModeProp> WithAllOnIt() =>
        StackingSurfaces.SelectMany(static surface => surface.ParentedProps).Concat(CharacterPropFurniture?.GetCharacterProps() ?? []).SelectMany(static rider => rider.WithAllOnIt()).Append(this);

    // ---- Back into its tray ----

    public void OnDroppedInZone(IDropZone dropZone)
    {
        if (IsHeld) ReturnToInventory();
    }

    /// <summary>With all that stands and sits on it. What belongs into no tray stays.</summary>
    public void ReturnToInventory()
    {
        if (_isLeaving || CoreServices.Get<IDollhousePropService>() is not { } room || !AddToInventory()) return;
        _isLeaving = true;
        foreach (var surface in StackingSurfaces)
            foreach (var rider in surface.ParentedProps) rider.ReturnToInventory();
        foreach (var sitter in CharacterPropFurniture?.TakeAll() ?? []) sitter.ReturnToInventory();
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(Transform, useItemTransform: false);
        if (Proxy is { } proxy) room.RemoveProxy(proxy);
        else Objects.Destroy(Object);
    }

    /// <summary>One of its kind more lies in its tray. The thing itself stays as it is.</summary>
    public bool AddToInventory()
    {
        if (GetItemCollection() is not { } collection) return false;
        if (collection.ID == FriendsCollection) return true;
        if ((collection.Get(Id) ?? CoreServices.Get<IInventoryService>()!.CreateItem(Id, 1)) is not { } item) return false;
        collection.Add(item);
        Keep(collection);
        return true;
    }

    /// <summary>The other way round.</summary>
    public bool RemoveFromInventory()
    {
        if (GetItemCollection() is not { } collection) return false;
        if (collection.ID == FriendsCollection || collection.Get(Id) is not { } item) return true;
        collection.Remove(item);
        Keep(collection);
        return true;
    }

    private static void Keep(ItemCollection collection)
    {
        if (CoreServices.Get<IDollhousePropService>() is { CanSaveData: true }) ItemCollection.Save(collection);
    }

    /// <summary>To which tray an item belongs.</summary>
    public static string? FindCollectionID(string id) => (CoreServices.Get<IInventoryService>()?.GetDefinition(id) as VelloxItemDefinition<OrderedItem>)?.CollectionID;

    public ItemCollection? GetItemCollection()
    {
        if (CoreServices.Get<IInventoryService>() is not { } inventory) return null;
        if (FindCollectionID(Id) is { Length: > 0 } collectionId) return inventory.GetCollection(collectionId);
        Log.Warning($"No collectionID found for object ID {Id}");
        return null;
    }

    // ---- A finger that took it out of a tray ----

    /// <summary>It lies under the finger already.</summary>
    public void SimulateOnTouchBegan(TouchEvent touch)
    {
        LetGo();
        _isFromTray = true;                                  // it is meant, whoever stands there
        if (DraggableComponent.FingerBegin(touch) && IsTouched) BeginDrag();
        _isFromTray = IsHeld;
    }

    public void SimulateOnTouchMoved(TouchEvent touch)
    {
        if (_isFromTray) DraggableComponent.FingerMove(touch);
    }

    public void SimulateOnTouchEnded(TouchEvent touch)
    {
        if (_isFromTray) DraggableComponent.FingerEnd(touch);
    }
}
