using Kestry.TouchInput;

namespace Kestry.Vellox.Props;

/// <summary>Moves when it is picked up, and when it is put down.</summary>
public class DragAnimationEditModeProp : EditModeProp
{
    [Authored] private Animator? _animator = null;
    [Authored] private string _pickUpTrigger = "", _dropTrigger = "";

    public Animator? Animator => _animator == null ? null : _animator;

    protected override void OnPickedUp() => SetAnimationTrigger(_pickUpTrigger);
    protected override void OnPutDown() => SetAnimationTrigger(_dropTrigger);

    /// <summary>What it was asked for before and has not done yet is forgotten.</summary>
    public void SetAnimationTrigger(string parameter)
    {
        if (Animator is not { } animator || parameter.Length == 0) return;
        foreach (var other in animator.Parameters)
            if (other.Kind == ParameterKind.Trigger) animator.ResetTrigger(other.Name);
        animator.SetTrigger(parameter);
    }
}

/// <summary>A friend as a figure in the room. Held over a free seat it sits down there, and stays if it is let go.</summary>
public sealed class FurniturePlacementAnimatedProp : DragAnimationEditModeProp, ICharacterFigure
{
    private const float SecondsToSeat = 0.3f;
    /// <summary>The finger may have it by its feet or by its body: both may point at a seat.</summary>
    private static readonly float[] grips = [0.05f, 0.5f];

    private static readonly Hit[] _under = new Hit[16];
    private static readonly int _standing = Layers.Find("Default"), _sitting = Layers.Find("PropTouchInteraction");

    /// <summary>The same for each figure of a friend: furniture remembers it.</summary>
    [Authored] public string FurniturePlacementID { get; set; } = "";

    private CharacterPropFurniture? _furniture;              // on which it sits, or over which it is held
    private Transform? _anchor;
    private bool _isRestored, _hasArrived;
    private float _share;                                    // of the way from the finger, or from the floor, to the seat
    private Vector3 _from;

    /// <summary>The child has put it on a seat.</summary>
    public event Action? Anchored;

    /// <summary>It may be put down on a seat only.</summary>
    public bool BlockNonAnchorPlacement { get; set; }
    public bool IsSeated { get; private set; }

    // ---- It is carried ----

    /// <summary>It looks at the child.</summary>
    protected override void OnPickedUp()
    {
        GetUp();
        if (Proxy is { } proxy) proxy.Transform.LocalRotation = Quaternion.Identity;
        SetOrientation(0);
        base.OnPickedUp();
    }

    private void GetUp()
    {
        if (!IsSeated) return;
        IsSeated = false;
        Object.Layer = _standing;
        _furniture!.RemoveCharacterFromFurniture(this, saveData: true);
        (_furniture, _anchor, _share) = (null, null, 0);
    }

    /// <summary>It is carried over furniture, not onto it.</summary>
    protected override bool Carries(Collider collider) => base.Carries(collider) && collider.Object.InParents<EditModeProp>() is null;

    protected override bool CheckForValidPlacement(bool isOnGround)
    {
        FindSeat();
        return _furniture is not null || !BlockNonAnchorPlacement && base.CheckForValidPlacement(isOnGround);
    }

    private void FindSeat()
    {
        var before = _furniture;
        (_furniture, _anchor) = LookForSeat() is var (furniture, slot) ? (furniture, slot.Anchor) : (null, _anchor);
        if (ReferenceEquals(before, _furniture)) return;
        if (before != null) before.EnableHighlightEffects(false);
        if (_furniture is null) base.OnPickedUp();
        else _furniture.CharacterHoveredOnFurniture(this);
    }

    private (CharacterPropFurniture Furniture, CharacterPropFurniture.CharacterSlot Slot)? LookForSeat()
    {
        if (DraggableComponent.AssignedCamera is not { } camera || camera == null) return null;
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
        _share = Math.Clamp(_share + (_furniture is null ? -1 : 1) * Clock.Delta / SecondsToSeat, 0, 1);
        _from = Transform.Position;
        if (_share > 0) StayOnSeat();
    }

    // ---- It sits ----

    public override bool CanPlaceObjectAt(Vector3 position) => IsHeldOverSeat || !BlockNonAnchorPlacement && base.CanPlaceObjectAt(position);

    private bool IsHeldOverSeat => !IsSeated && _furniture != null;

    protected override void OnPutDown()
    {
        if (!IsHeldOverSeat)
        {
            base.OnPutDown();
            return;
        }
        var furniture = _furniture!;
        furniture.EnableHighlightEffects(false);
        if (furniture.CharacterDroppedOnFurniture(_anchor!.Position, this, automaticDrop: false)) Anchored?.Invoke();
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
        _share = Math.Min(1, _share + Clock.Delta / SecondsToSeat);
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

    /// <summary>Who sits stays as the seat is turned, and sits down anew at a tap.</summary>
    protected override void RotateToNext()
    {
        if (!IsSeated)
        {
            base.RotateToNext();
            return;
        }
        var furniture = _furniture!;
        GetUp();
        if (furniture.CharacterDroppedOnFurniture(Transform.Position, this, automaticDrop: false)) Anchored?.Invoke();
    }

    protected override bool IsWellPlaced => IsSeated || base.IsWellPlaced;
}
