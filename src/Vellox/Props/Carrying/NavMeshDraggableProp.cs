using Kestry.TouchInput;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Props;

/// <summary>Floats a little above whatever the finger points at, and is put down on ground where one can walk.</summary>
public class NavMeshDraggableProp : DraggableProp
{
    public const float MaxCastDistance = 500, MaxPlacementCheckRadius = 10;
    public const string WalkableAreaName = "Walkable", CharacterOnlyAreaName = "CharacterOnly";
    private const float Steep = 0.5f;

    private static readonly Hit[] _hits = new Hit[64];

    [Authored] private string[] _ignoredLayers = ["TransparentFX", "Detection", "PropTouchInteraction", "Ignore Raycast", "PaintTarget"];
    /// <summary>How far from the walkable ground still counts as on it.</summary>
    [Authored] public float MaxPlacementError { get; set; } = 0.05f;
    [Authored] public bool PlaceOnCharacterOnlyAreas { get; set; }

    private TouchEvent _lastMoveTouchEvent;
    private Vector3 _lastPlace;
    private Hit _lastMovedRayHit;
    private bool _touchMovedThisFrame;

    /// <summary>Layers that are met by what is carried.</summary>
    protected int RaycastLayerMask { get; private set; } = Physics.DefaultMask;
    protected int NavMeshAreaMask { get; private set; } = 1;
    /// <summary>Between a held thing and what lies under it.</summary>
    public float DragHeight => 0.1f;
    /// <summary>What lies under it since it was taken, or last moved.</summary>
    public Hit LastMovedRayHit => _lastMovedRayHit;
    /// <summary>Or over clouds: let go there, it falls in.</summary>
    public bool IsOverFallZone => _lastMovedRayHit is { Collider: null, Distance: > 0 };
    public bool HasValidPlacement { get; protected set; }

    protected override void OnWake()
    {
        base.OnWake();
        RaycastLayerMask = ~Layers.Mask(_ignoredLayers);
        NavMeshAreaMask = AreaOf(WalkableAreaName) | (PlaceOnCharacterOnlyAreas ? AreaOf(CharacterOnlyAreaName) : 0);

        static int AreaOf(string name) => Navigation.AreaIndex(name) is >= 0 and var index ? 1 << index : 0;
    }

    /// <summary>It is lifted where it lies.</summary>
    public override bool OnTouchBegan(TouchEvent touch)
    {
        _lastMoveTouchEvent = touch;
        HasValidPlacement = false;
        _lastPlace = Transform.Position += new Vector3(0, DragHeight, 0);
        _lastMovedRayHit = Nearest(new(_lastPlace, -Vector3.UnitY)) ?? default;
        return base.OnTouchBegan(touch);
    }

    public override void OnTouchMoved(TouchEvent touch)
    {
        _lastMoveTouchEvent = touch;
        _touchMovedThisFrame = true;
        DragState = DragState.Dragged;
        base.OnTouchMoved(touch);
        UpdateMovement();
    }

    public override void OnTouchEnded(TouchEvent touch)
    {
        base.OnTouchEnded(touch);
        UpdatePlacement();
        DragState = DragState.None;
    }

    protected override void LateUpdate()
    {
        // A held thing stays under a finger that rests while the picture moves.
        if (DragState == DragState.Dragged && !_touchMovedThisFrame)
        {
            DraggableComponent.SetPosition(new(_lastMoveTouchEvent.Position, 0));
            UpdateMovement();
        }
        _touchMovedThisFrame = false;
    }

    /// <summary>From where the finger has put it, onto what lies there as the child sees it.</summary>
    protected virtual void UpdateMovement()
    {
        if (DraggableComponent.AssignedCamera is { } camera && FindSurface(camera.ScreenRay(camera.WorldToScreen(Transform.Position).XY())) is { } surface)
        {
            _lastMovedRayHit = surface;
            _lastPlace = Confine(surface.Point + new Vector3(0, GetBottomOffset() + DragHeight, 0));
        }
        Transform.Position = _lastPlace;
        HasValidPlacement = _lastMovedRayHit.Collider != null && IsOnGround(_lastMovedRayHit.Point);
    }

    /// <summary>Where something seems to be when it lies on a plane that far along an axis; nowhere else than the origin when nobody sees that plane.</summary>
    public virtual Vector3 GetPositionAtElevation(Vector3 position, Camera usedCamera, Vector3 axis, float offset)
    {
        ArgumentNullException.ThrowIfNull(usedCamera);
        var ray = usedCamera.ScreenRay(usedCamera.WorldToScreen(position).XY());
        return ray.Intersects(new Plane(axis, -offset * axis.LengthSquared()), out float distance) ? ray.At(distance) : Vector3.Zero;
    }

    /// <summary>Keeps what is carried within its place.</summary>
    protected virtual Vector3 Confine(Vector3 place) => place;

    /// <summary>Where it was let go; derived ones know better places.</summary>
    protected virtual void UpdatePlacement() => Transform.Position = Lower(_lastPlace);

    /// <summary>Onto what lies under it.</summary>
    protected Vector3 Lower(Vector3 held) => held - new Vector3(0, DragHeight, 0);

    /// <summary>All of it that is solid, and its own point, in the world.</summary>
    protected Box Body
    {
        get
        {
            var body = new Box(Transform.Position, default);
            foreach (var collider in Colliders)
                if (collider != null && collider.IsActiveAndEnabled) body = body.Including(collider.Bounds);
            return body;
        }
    }

    protected Box BodyAt(Vector3 position) => new(Body.Center + position - Transform.Position, Body.Size);

    /// <summary>How far its foot lies below its own point.</summary>
    protected float GetBottomOffset() => Transform.Position.Y - Body.Min.Y;

    protected bool IsOnGround(Vector3 point) => Navigation.Nearest(point, MaxPlacementError, NavMeshAreaMask, out var ground) && ground.Distance < MaxPlacementError;

    // ---- What lies under the finger ----

    private Hit? FindSurface(Ray ray)
    {
        if (Nearest(ray) is not { } met) return null;
        if (met.Normal.Y >= Steep) return met;
        // A wall: what stands on the ground before it, or on top of it if that is where the finger points.
        var before = met.Point + Vector3.Normalize(met.Normal.WithY(0) + new Vector3(1e-6f)) * (Math.Max(Body.Extents.X, Body.Extents.Z) + 0.05f) + new Vector3(0, 0.1f, 0);
        return Nearest(new Ray(before, -Vector3.UnitY)) is { Normal.Y: >= Steep } ground ? ground : null;
    }

    /// <summary>Layers that it passes through, but not out of sight.</summary>
    protected virtual int Scenery => 0;

    /// <summary>Something solid, or the waves before it: what is held does not dive.</summary>
    private Hit? Nearest(Ray ray)
    {
        int count = Physics.RaycastAll(ray, _hits, MaxCastDistance, RaycastLayerMask | Scenery, TriggerMode.Ignore);
        Hit? nearest = null;
        for (int i = 0; i < count && nearest is null; i++)
            if (CanSupport(_hits[i].Collider) && DraggableComponent.AssignedCamera?.Get<KeepInSight>()?.IsCutAwayAt(_hits[i]) != true) nearest = _hits[i];
        Array.Clear(_hits, 0, count);                        // they would keep a place that is gone
        return FallZone.Find(ray) is { } surface && surface.Distance < (nearest?.Distance ?? MaxCastDistance) ? surface : nearest;
    }

    /// <summary>Neither itself nor somebody who walks about, onto whose head it would climb.</summary>
    protected virtual bool CanSupport(Collider collider) => !collider.Transform.IsChildOf(Transform) && !Transform.IsChildOf(collider.Transform) && !IsCharacter(collider);

    private protected static bool IsCharacter(Collider collider) => collider.Object.InParents<Navigator>() is not null || collider.Object.InParents<NonPlayableTrotling>() is not null;
}
