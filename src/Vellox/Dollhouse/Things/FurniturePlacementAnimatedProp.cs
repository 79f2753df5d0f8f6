using Kestry.Characters;
using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

/// <summary>A prop that plays an animation when it is picked up and when it is put down.</summary>
public class DragAnimationEditModeProp : EditModeProp
{
    [Authored] private Animator? _animator = null;
    [Authored] private string _dropTrigger = "", _pickUpTrigger = "";

    public Animator? Animator => _animator.OrNull();
    public string PickUpTrigger => _pickUpTrigger;

    protected override void OnWake()
    {
        base.OnWake();
        DragStarted += OnObjectPickedUp;
        DragEnded += OnObjectDropped;
    }

    public virtual void OnObjectPickedUp() => SetOnlyTrigger(_pickUpTrigger);
    public virtual void OnObjectDropped(bool placementSuccess) => SetOnlyTrigger(_dropTrigger);

    /// <summary>Sets a trigger, and resets all others that are still pending.</summary>
    protected void SetOnlyTrigger(string trigger)
    {
        if (Animator is not { } animator || trigger.Length == 0) return;
        ResetTriggers(animator);
        animator.SetTrigger(trigger);
    }

    public static void ResetTriggers(Animator animator)
    {
        if (IsMissing(animator)) throw new ArgumentNullException(nameof(animator));
        foreach (var parameter in animator.Parameters)
            if (parameter.Kind == ParameterKind.Trigger) animator.ResetTrigger(parameter.Name);
    }

    /// <summary>Returns the seconds until the current animation ends.</summary>
    /// <remarks>If the animation loops, returns the seconds until the end of the current loop.</remarks>
    public float GetCurrentStateRemainingTime(int layerIndex, int clipIndex)
    {
        if (Animator is not { } animator) return 0;
        if (animator.CurrentClips(layerIndex) is not { } clips || clipIndex >= clips.Length) return 0;
        return clips[clipIndex].Clip.Length * (1 - animator.Current(layerIndex).NormalizedTime % 1);
    }

    public bool IsStateName(string stateName, int layerIndex) => Animator?.Current(layerIndex).Is(stateName) == true;
}

/// <summary>A character that can be placed in the room like a prop.</summary>
/// <remarks>
/// While the player holds a character over a free seat, it already has the pose and the direction in which it will sit
/// there.
/// </remarks>
public sealed class FurniturePlacementAnimatedProp : DragAnimationEditModeProp, ICharacterFigure
{
    /// <summary>
    /// Metres. If a dragged character can't stand at its position, it sits down on a free seat within this distance.
    /// The longer distance is for characters that can only be put on a seat.
    /// </summary>
    private const float MaxSeatDistance = 1.1f, MaxRequiredSeatDistance = 1.6f;
    // A character that is pulled off a seat of 0.5 m reaches the floor a metre in front of it.
    private const float SlopeInFrontOfSeat = 0.5f;
    /// <summary>
    /// Heights above the feet of a held character, in metres. At each height, a ray from the camera through the
    /// character searches for a seat.
    /// </summary>
    /// <remarks>
    /// Several heights are checked, because the finger may hold the character by its feet or by its body.
    /// </remarks>
    private static readonly float[] s_gripHeights = [0.05f, 0.5f];

    private static readonly Hit[] s_hits = new Hit[16];
    private static readonly int s_standingLayer = Layers.Find("Default");
    private static readonly int s_seatedLayer = Layers.Find("PropTouchInteraction");

    /// <summary>Index of the rotation that the character has while it is being dragged.</summary>
    [Authored] private int _pickupOrientationIndex = 0;
    /// <summary>Animators of the accessories: what the character wears or holds.</summary>
    [Authored] private List<Animator> _accessoryAnimators = [];

    // The furniture on which the character sits, or over which it is held.
    private CharacterPropFurniture? _furniture;
    // The furniture on which the character sat when it was picked up.
    private CharacterPropFurniture? _previousFurniture;
    // The seat on _furniture, or null if there is no _furniture.
    private Transform? _anchor;
    // All furniture with seats that was in the room when the character was picked up.
    private CharacterPropFurniture[] _allFurniture = [];
    // True if the character can be put down on the floor where it is held.
    private bool _canStand;
    private bool _isRestored, _hasArrived;
    private double _arrivalTime;

    /// <summary>Identifies the character in the save data that tells who sits where.</summary>
    /// <remarks>All props of the same character have the same ID.</remarks>
    [Authored] public string FurniturePlacementID { get; set; } = "";

    /// <summary>Raised when the player has put the character on a seat.</summary>
    public event Action? Anchored;

    /// <summary>True if the character can only be put on a seat, for example during the tutorial.</summary>
    /// <remarks>It is then never tinted red while it is dragged.</remarks>
    public bool BlockNonAnchorPlacement { get; set => field = IsPreventRedTint = value; }
    public bool IsSeated { get; private set; }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        // The character was put into the chest, which covered a seat.
        if (!IsSeated && _furniture != null) _furniture.EnableHighlightEffects(false);
    }

    // ---- Dragging ----

    protected override void OnPickedUp()
    {
        (_previousFurniture, var seat) = IsSeated ? (_furniture, _anchor) : default;
        _allFurniture = Objects.FindActive<CharacterPropFurniture>();
        GetUp(saveData: true);
        ApplyPickupOrientation();
        // A character that was sitting is still held over its seat.
        (_furniture, _anchor) = (_previousFurniture, seat);
        _previousFurniture?.EnableHighlightEffects(true);
    }

    /// <summary>A character that was sitting only gets up when it leaves the furniture.</summary>
    public override void OnObjectPickedUp()
    {
        if (_anchor is { } seat) Transform.Rotation = seat.Rotation;
        else base.OnObjectPickedUp();
    }

    public void ApplyPickupOrientation()
    {
        Transform.LocalRotation = Quaternion.Identity;
        SetOrientation(_pickupOrientationIndex, clearNormalRotation: true);
    }

    internal void GetUp(bool saveData)
    {
        if (!IsSeated) return;
        IsSeated = false;
        Object.Layer = s_standingLayer;
        _furniture!.RemoveCharacterFromFurniture(this, saveData);
        (_furniture, _anchor) = (null, null);
    }

    protected override void UpdateMovement()
    {
        Transform.LocalRotation = Quaternion.Identity;
        var camera = DraggableComponent.AssignedCamera;
        var sight = camera?.ScreenRay(camera.WorldToScreen(Transform.Position).XY()) ?? default;
        base.UpdateMovement();
        if (_anchor is not { } seat) return;
        var position = Transform.Position;
        if (FindPointAbove(seat.Position, sight) is { } point) position = point + new Vector3(0, DragHeight, 0);
        Transform.Place(position, seat.Rotation);
    }

    /// <summary>
    /// Returns where to hold a character that the player moves over a seat. The floor under the finger is behind the
    /// furniture, where the character would be hidden.
    /// </summary>
    /// <remarks>
    /// The point is straight above the seat or its neighbours, or on a slope in front of them, which leads down to the
    /// floor. So the character stays under the finger, in whatever direction the player pulls it off its seat. Null if
    /// the character can be held over the floor.
    /// </remarks>
    private Vector3? FindPointAbove(Vector3 seat, Ray sight)
    {
        if (seat.Y < DragHeight) return null;                // a yoga mat hides nothing
        var away = sight.Direction.WithY(0).Normalized();
        if (FindPointOnPlane(away) is { } above && above.Y >= seat.Y) return above;
        if (FindPointOnPlane(Vector3.UnitY - away * SlopeInFrontOfSeat) is not { } point) return null;
        return point.Y > Transform.Position.Y - DragHeight ? point : null;

        Vector3? FindPointOnPlane(Vector3 normal)
        {
            var plane = new Plane(normal, -Vector3.Dot(normal, seat));
            return sight.Intersects(plane, out float distance) ? sight.At(distance) : null;
        }
    }

    /// <summary>
    /// Excludes furniture. A character that is dragged past furniture therefore stays at the height of the floor
    /// instead of climbing onto the furniture.
    /// </summary>
    protected override bool CanSupport(Collider collider) =>
        base.CanSupport(collider) && collider.Object.InParents<EditModeProp>() is null;

    protected override bool CheckForValidPlacement(bool isOnGround)
    {
        _canStand = !BlockNonAnchorPlacement && base.CheckForValidPlacement(isOnGround);
        return CheckForFurniturePlacement() || _canStand;
    }

    /// <summary>
    /// Returns whether the character is held over a free seat, or near one if it can't stand there. When that changes,
    /// starts or stops the animation for sitting down.
    /// </summary>
    public bool CheckForFurniturePlacement()
    {
        var previous = _furniture;
        var seat = FindSeat() ?? (_canStand ? null : FindSeatNearby());
        _furniture = seat?.Furniture;
        _anchor = seat?.Slot.Anchor;
        if (!ReferenceEquals(previous, _furniture))
        {
            if (previous is not null) OnExited(previous);
            _furniture?.CharacterHoveredOnFurniture(this);
        }
        return _furniture is not null;
    }

    private void OnExited(CharacterPropFurniture furniture)
    {
        if (furniture != null) furniture.EnableHighlightEffects(false);
        foreach (var accessory in _accessoryAnimators) ResetTriggers(accessory);
        SetAnimationTrigger(PickUpTrigger, isPropInteraction: false);
    }

    private (CharacterPropFurniture Furniture, CharacterPropFurniture.CharacterSlot Slot)? FindSeat()
    {
        if (DraggableComponent.AssignedCamera is not { } camera) return null;
        foreach (float height in s_gripHeights)
        {
            var ray = camera.ScreenRay(camera.WorldToScreen(Transform.Position + new Vector3(0, height, 0)).XY());
            int count = Physics.RaycastAll(ray, s_hits, MaxCastDistance, RaycastLayerMask, TriggerMode.Ignore);
            for (int i = 0; i < count; i++)
            {
                if (s_hits[i].Collider.Object.Get<CharacterPropFurniture>() is not { } furniture) continue;
                if (furniture.FindNearestAvailableSlot(s_hits[i].Point) is { } slot) return (furniture, slot);
            }
        }
        return null;
    }

    private (CharacterPropFurniture Furniture, CharacterPropFurniture.CharacterSlot Slot)? FindSeatNearby()
    {
        (CharacterPropFurniture, CharacterPropFurniture.CharacterSlot)? nearest = null;
        float nearestDistance = BlockNonAnchorPlacement ? MaxRequiredSeatDistance : MaxSeatDistance;
        foreach (var furniture in _allFurniture)
        {
            if (furniture == null || furniture.FindNearestAvailableSlot(Transform.Position) is not { } slot) continue;
            float distance = (slot.Anchor.Position - Transform.Position).WithY(0).Length();
            if (distance < nearestDistance) (nearest, nearestDistance) = ((furniture, slot), distance);
        }
        return nearest;
    }

    protected override void LateUpdate()
    {
        base.LateUpdate();
        if (!IsSeated || _hasArrived || Clock.Time < _arrivalTime) return;
        _hasArrived = true;
        _furniture!.OnArrived(this, _isRestored);
    }

    // ---- Sitting ----

    public override bool CanPlaceObjectAt(Vector3 position) =>
        IsHeldOverSeat || !BlockNonAnchorPlacement && base.CanPlaceObjectAt(position);

    private bool IsHeldOverSeat => !IsSeated && _furniture != null && _furniture.HasOpenSlot();

    protected override bool IsSupported =>
        IsSeated || IsHeldOverSeat || IsOnGround(Transform.Position - new Vector3(0, GetBottomOffset(), 0));

    /// <summary>If the character was picked up from a seat, makes it sit there again.</summary>
    /// <remarks>
    /// Restores the seat and not only the position. Otherwise, the character would hang in the air as soon as the
    /// furniture is moved.
    /// </remarks>
    public override void ReturnToCachedPosition()
    {
        if (_previousFurniture != null
            && _previousFurniture.FindNearestAvailableSlot(CachedStartingPosition) is { } slot)
        {
            if (!ReferenceEquals(_furniture, _previousFurniture)) _previousFurniture.CharacterHoveredOnFurniture(this);
            (_furniture, _anchor) = (_previousFurniture, slot.Anchor);
        }
        base.ReturnToCachedPosition();
    }

    protected override void OnPutDown()
    {
        if (!IsHeldOverSeat)
        {
            // The furniture may have been removed while the character was held over its seat.
            Transform.LocalRotation = Quaternion.Identity;
            return;
        }
        var furniture = _furniture!;
        furniture.EnableHighlightEffects(false);
        if (furniture.CharacterDroppedOnFurniture(_anchor!.Position, this, automaticDrop: false)) Guard.Raise(Anchored);
    }

    /// <summary>
    /// Does nothing if the character has sat down, because the animation for sitting down is already playing.
    /// </summary>
    public override void OnObjectDropped(bool placementSuccess)
    {
        if (!IsSeated) base.OnObjectDropped(placementSuccess);
    }

    internal void Sit(CharacterPropFurniture furniture, Transform anchor, bool isRestored)
    {
        (_furniture, _anchor, _isRestored, IsSeated, _hasArrived) = (furniture, anchor, isRestored, true, false);
        _arrivalTime = isRestored ? 0 : Clock.Time + furniture.PlacementDuration;
        Object.Layer = s_seatedLayer;
        if (isRestored) furniture.TriggerAnimation(this);
        StayOnSeat();
    }

    internal void StayOnSeat()
    {
        if (_anchor != null) Transform.Place(_anchor.Position, _anchor.Rotation);
    }

    /// <summary>Unlike other props, a character is not turned by a tap: it dances, or giggles while it sits.</summary>
    protected override void RotateToNext()
    {
        if (IsSeated)
        {
            Animator?.PlayGesture(IdleGesture.Giggle);
            return;
        }
        ApplyPickupOrientation();
        OnObjectDropped(true);                               // starts the dance, which is also played after a drag
    }

    protected override void ShakeHead() => Animator?.PlayGesture(IdleGesture.ShakeMane);

    protected override bool IsPlacementValid => IsSeated || base.IsPlacementValid;

    // ---- Animation ----

    /// <param name="isPropInteraction">
    /// True if the character uses furniture in this animation. In that case, the trigger is not set for the things that
    /// the character wears or holds.
    /// </param>
    public void SetAnimationTrigger(string parameter, bool isPropInteraction)
    {
        SetOnlyTrigger(parameter);
        if (isPropInteraction || parameter.Length == 0) return;
        foreach (var accessory in _accessoryAnimators) accessory.SetTrigger(parameter);
    }

    /// <summary>Makes the accessories play the same animation as the character, in sync with it.</summary>
    /// <remarks>Called by events in the animation.</remarks>
    public void PlayAccessoryPropInteraction(string animationState)
    {
        if (!IsStateName(animationState, 0)) return;
        foreach (var accessory in _accessoryAnimators)
            if (accessory.HasState(0, animationState))
                accessory.Play(animationState, 0, Animator!.Current(0).NormalizedTime);
    }
}
