using Kestry.Characters;
using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

/// <summary>Moves when it is picked up, and when it is put down.</summary>
public class DragAnimationEditModeProp : EditModeProp
{
    [Authored] private Animator? _animator = null;
    [Authored] private string _dropTrigger = "", _pickUpTrigger = "";

    public Animator? Animator => _animator == null ? null : _animator;
    public string PickUpTrigger => _pickUpTrigger;

    protected override void OnWake()
    {
        base.OnWake();
        DragStarted += OnObjectPickedUp;
        DragEnded += OnObjectDropped;
    }

    public virtual void OnObjectPickedUp() => Ask(_pickUpTrigger);
    public virtual void OnObjectDropped(bool placementSuccess) => Ask(_dropTrigger);

    /// <summary>What it was asked for before and has not done yet is forgotten.</summary>
    protected void Ask(string trigger)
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

    /// <summary>Seconds, of the round under way.</summary>
    public float GetCurrentStateRemainingTime(int layerIndex, int clipIndex)
    {
        if (Animator is not { } animator || animator.CurrentClips(layerIndex) is not { } clips || clipIndex >= clips.Length) return 0;
        return clips[clipIndex].Clip.Length * (1 - animator.Current(layerIndex).NormalizedTime % 1);
    }

    public bool IsStateName(string stateName, int layerIndex) => Animator?.Current(layerIndex).Is(stateName) == true;
}

/// <summary>A friend as a figure in the room. Held over a free seat it sits down there, and stays if it is let go.</summary>
public sealed class FurniturePlacementAnimatedProp : DragAnimationEditModeProp, ICharacterFigure
{
    private const float ExitRotationTweenDuration = 0.3f;
    /// <summary>The finger may have it by its feet or by its body: both may point at a seat.</summary>
    private static readonly float[] grips = [0.05f, 0.5f];

    private static readonly Hit[] _under = new Hit[16];
    private static readonly int _standing = Layers.Find("Default"), _sitting = Layers.Find("PropTouchInteraction");

    /// <summary>The same for each figure of a friend: furniture remembers it.</summary>
    [Authored] public string FurniturePlacementID { get; set; } = "";
    /// <summary>Which way it looks while it is carried.</summary>
    [Authored] private int _pickupOrientationIndex = 0;
    /// <summary>Of what it wears or holds.</summary>
    [Authored] private List<Animator> _accessoryAnimators = [];

    private CharacterPropFurniture? _furniture;              // on which it sits, or over which it is held
    private CharacterPropFurniture? _left;                   // from which the finger has taken it
    private Transform? _anchor;
    private bool _isRestored, _hasArrived;
    private float _share;                                    // of the way from the finger, or from the floor, to the seat
    private Vector3 _from;

    /// <summary>The child has put it on a seat.</summary>
    public event Action? Anchored;

    /// <summary>It may be put down on a seat only. On the way there it is not red: the child does as it was told.</summary>
    public bool BlockNonAnchorPlacement { get; set => field = IsPreventRedTint = value; }
    public bool IsSeated { get; private set; }

    // ---- It is carried ----

    protected override void OnPickedUp()
    {
        _left = IsSeated ? _furniture : null;
        GetUp(saveData: true);
        ApplyPickupOrientation();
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
        Object.Layer = _standing;
        _furniture!.RemoveCharacterFromFurniture(this, saveData);
        (_furniture, _anchor, _share) = (null, null, 0);
    }

    /// <summary>It is carried over furniture, not onto it.</summary>
    protected override bool CanSupport(Collider collider) => base.CanSupport(collider) && collider.Object.InParents<EditModeProp>() is null;

    protected override bool CheckForValidPlacement(bool isOnGround) => CheckForFurniturePlacement() || !BlockNonAnchorPlacement && base.CheckForValidPlacement(isOnGround);

    /// <summary>Whether it could sit down where it is held. It gets ready to, or not to any more.</summary>
    public bool CheckForFurniturePlacement()
    {
        var before = _furniture;
        (_furniture, _anchor) = LookForSeat() is var (furniture, slot) ? (furniture, slot.Anchor) : (null, _anchor);
        if (!ReferenceEquals(before, _furniture))
        {
            if (before is not null) OnExited(before);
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

    private (CharacterPropFurniture Furniture, CharacterPropFurniture.CharacterSlot Slot)? LookForSeat()
    {
        if (DraggableComponent.AssignedCamera is not { } camera) return null;
        foreach (float grip in grips)
        {
            var ray = camera.ScreenRay(camera.WorldToScreen(Transform.Position + new Vector3(0, grip, 0)).XY());
            int count = Physics.RaycastAll(ray, _under, MaxCastDistance, RaycastLayerMask, TriggerMode.Ignore);
            for (int i = 0; i < count; i++)
                if (_under[i].Collider.Object.Get<CharacterPropFurniture>() is { } furniture && furniture.FindNearestAvailableSlot(_under[i].Point) is { } slot) return (furniture, slot);
        }
        return null;
    }

    protected override void LateUpdate()
    {
        if (IsHeld) Transform.LocalRotation = Quaternion.Identity;
        base.LateUpdate();
        if (IsHeld) Hover();
        else if (IsSeated && !_hasArrived) Settle();
    }

    private void Hover()
    {
        _share = _furniture is null ? Math.Max(0, _share - Clock.Delta / ExitRotationTweenDuration) : NearerTo(_furniture);
        _from = Transform.Position;
        if (_share > 0) StayOnSeat();
    }

    private float NearerTo(CharacterPropFurniture furniture) => furniture.PlacementDuration > 0 ? Math.Min(1, _share + Clock.Delta / furniture.PlacementDuration) : 1;

    // ---- It sits ----

    public override bool CanPlaceObjectAt(Vector3 position) => IsHeldOverSeat || !BlockNonAnchorPlacement && base.CanPlaceObjectAt(position);

    private bool IsHeldOverSeat => !IsSeated && _furniture != null;

    protected override bool IsSupported => IsSeated || IsHeldOverSeat || IsOnGround(Transform.Position - new Vector3(0, GetBottomOffset(), 0));

    /// <summary>Onto its seat, if it had one: that would be carried away from under it.</summary>
    public override void ReturnToCachedPosition()
    {
        if (_left != null && _left.FindNearestAvailableSlot(CachedStartingPosition) is { } slot)
        {
            (_furniture, _anchor) = (_left, slot.Anchor);
            _left.CharacterHoveredOnFurniture(this);
        }
        base.ReturnToCachedPosition();
    }

    protected override void OnPutDown()
    {
        if (!IsHeldOverSeat) return;
        var furniture = _furniture!;
        furniture.EnableHighlightEffects(false);
        if (furniture.CharacterDroppedOnFurniture(_anchor!.Position, this, automaticDrop: false)) Guard.Raise(Anchored);
    }

    /// <summary>Who sits down does that already.</summary>
    public override void OnObjectDropped(bool placementSuccess)
    {
        if (!IsSeated) base.OnObjectDropped(placementSuccess);
    }

    internal void Sit(CharacterPropFurniture furniture, Transform anchor, bool isRestored)
    {
        (_furniture, _anchor, _isRestored, IsSeated, _hasArrived) = (furniture, anchor, isRestored, true, false);
        Object.Layer = _sitting;
        _from = Transform.Position;
        if (isRestored)
        {
            _share = 1;
            furniture.TriggerAnimation(this);
        }
        StayOnSeat();
    }

    private void Settle()
    {
        _share = NearerTo(_furniture!);
        StayOnSeat();
        if (_share < 1) return;
        _hasArrived = true;
        _furniture!.OnArrived(this, _isRestored);
    }

    /// <summary>Where the seat is now, or on the way there.</summary>
    internal void StayOnSeat()
    {
        if (_anchor == null || Proxy is not { } proxy) return;
        float share = _share * _share * (3 - 2 * _share);
        Transform.Place(Vector3.Lerp(_from, _anchor.Position, share), Quaternion.Slerp(proxy.Transform.Rotation, _anchor.Rotation, share));
    }

    /// <summary>A tap means the friend, not a thing that is to be turned: it dances for the child, and who sits laughs there.</summary>
    protected override void RotateToNext()
    {
        if (IsSeated)
        {
            Animator?.PlayGesture(IdleGesture.Giggle);
            return;
        }
        ApplyPickupOrientation();
        OnObjectDropped(true);
    }

    protected override void ShakeHead() => Animator?.PlayGesture(IdleGesture.ShakeMane);

    protected override bool IsWellPlaced => IsSeated || base.IsWellPlaced;

    // ---- How it moves ----

    /// <param name="isPropInteraction">It is about the furniture: what it wears knows nothing of that.</param>
    public void SetAnimationTrigger(string parameter, bool isPropInteraction)
    {
        Ask(parameter);
        if (isPropInteraction || parameter.Length == 0) return;
        foreach (var accessory in _accessoryAnimators) accessory.SetTrigger(parameter);
    }

    /// <summary>What it wears goes along from wherever it is in that movement. For its clips to call.</summary>
    public void PlayAccessoryPropInteraction(string animationState)
    {
        if (!IsStateName(animationState, 0)) return;
        foreach (var accessory in _accessoryAnimators)
            if (accessory.HasState(0, animationState)) accessory.Play(animationState, 0, Animator!.Current(0).NormalizedTime);
    }
}
