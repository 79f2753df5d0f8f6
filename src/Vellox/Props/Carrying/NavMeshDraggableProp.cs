using Kestry.TouchInput;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Props;

/// <summary>
/// A prop that is held a little above the surface under the finger, and can be put down on walkable ground.
/// </summary>
public class NavMeshDraggableProp : DraggableProp
{
    public const float MaxCastDistance = 500, MaxPlacementCheckRadius = 10;
    public const string WalkableAreaName = "Walkable", CharacterOnlyAreaName = "CharacterOnly";
    private const float MinGroundNormalY = 0.5f;
    /// <summary>How far a resting finger trembles, as a fraction of the screen's height.</summary>
    private const float MaxTremble = 0.02f;

    private protected static readonly LayerMask s_terrainMask = Layers.Mask("Terrain");
    private static readonly Hit[] s_hits = new Hit[64];

    [Authored] private string[] _ignoredLayers = ["TransparentFX", "Detection", "PropTouchInteraction", "Ignore Raycast", "PaintTarget"];
    private TouchEvent _lastMoveTouchEvent;
    private Vector3 _lastPosition;
    /// <summary>The last position on the screen to which the prop has followed the finger.</summary>
    private Vector2 _steadyPosition;
    private Hit _lastMovedRayHit;
    private bool _touchMovedThisFrame;

    /// <summary>Metres.</summary>
    /// <remarks>A position that is farther away from walkable ground does not count as being on the ground.</remarks>
    [Authored] public float MaxPlacementError { get; set; } = 0.05f;
    /// <summary>
    /// If true, the prop can also be put down in navigation areas called "CharacterOnly", and on objects of the layer
    /// "NonCharacterBlocking".
    /// </summary>
    [Authored] public bool PlaceOnCharacterOnlyAreas { get; set; }

    /// <summary>
    /// Layers of the objects that the prop can be put on, or that can be in its way when it is put down.
    /// </summary>
    protected int RaycastLayerMask { get; private set; } = Physics.DefaultMask;
    protected int NavMeshAreaMask { get; private set; } = 1;
    /// <summary>Distance between a held prop and the surface below it.</summary>
    public float DragHeight => 0.1f;
    /// <summary>The surface below the prop when it was picked up or last moved.</summary>
    public Hit LastMovedRayHit => _lastMovedRayHit;
    /// <summary>True over water or clouds. A prop that is released there falls in.</summary>
    public bool IsOverFallZone => _lastMovedRayHit is { Collider: null, Distance: > 0 };
    public bool HasValidPlacement { get; protected set; }
    /// <summary>
    /// The character or the side of an object at which the finger points. Null while the finger points at the ground or
    /// at the top of an object.
    /// </summary>
    protected Hit? Wall { get; private set; }

    protected override void OnWake()
    {
        base.OnWake();
        RaycastLayerMask = ~Layers.Mask(_ignoredLayers);
        NavMeshAreaMask = MaskOf(WalkableAreaName) | (PlaceOnCharacterOnlyAreas ? MaskOf(CharacterOnlyAreaName) : 0);

        static int MaskOf(string name) => Navigation.AreaIndex(name) is >= 0 and var index ? 1 << index : 0;
    }

    /// <summary>Lifts the prop a little. It follows the finger as soon as the touch moves.</summary>
    public override bool OnTouchBegan(TouchEvent touch)
    {
        _lastMoveTouchEvent = touch;
        HasValidPlacement = false;
        _lastPosition = Transform.Position += new Vector3(0, DragHeight, 0);
        _lastMovedRayHit = Nearest(new(_lastPosition, -Vector3.UnitY)) ?? default;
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
        // The camera may move while the touch does not. Keep the prop under the touch, until the finger is lifted.
        if (DragState == DragState.Dragged && !_touchMovedThisFrame && !Input.IsLifted(_lastMoveTouchEvent.FingerId))
        {
            DraggableComponent.SetPosition(new(_lastMoveTouchEvent.Position, 0));
            UpdateMovement();
        }
        _touchMovedThisFrame = false;
    }

    /// <summary>
    /// Moves the prop to the surface that the player sees under the finger. The prop already has the right screen
    /// position, but not the right depth.
    /// </summary>
    protected virtual void UpdateMovement()
    {
        if (DraggableComponent.AssignedCamera is { } camera
            && FindSteadySurface(camera, camera.WorldToScreen(Transform.Position).XY()) is { } surface)
        {
            _lastMovedRayHit = surface;
            _lastPosition = Confine(surface.Point + new Vector3(0, GetBottomOffset() + DragHeight, 0));
        }
        Transform.Position = _lastPosition;
        HasValidPlacement = _lastMovedRayHit.Collider != null && IsOnGround(_lastMovedRayHit.Point);
    }

    /// <summary>
    /// Returns the point on a plane that has the same screen position as <paramref name="position"/>.
    /// </summary>
    /// <param name="axis">The normal of the plane.</param>
    /// <param name="offset">
    /// Distance of the plane from the origin, as a multiple of the length of <paramref name="axis"/>.
    /// </param>
    /// <returns>The zero vector if the camera ray misses the plane.</returns>
    public virtual Vector3 GetPositionAtElevation(Vector3 position, Camera usedCamera, Vector3 axis, float offset)
    {
        ArgumentNullException.ThrowIfNull(usedCamera);
        var ray = usedCamera.ScreenRay(usedCamera.WorldToScreen(position).XY());
        var plane = new Plane(axis, -offset * axis.LengthSquared());
        return ray.Intersects(plane, out float distance) ? ray.At(distance) : Vector3.Zero;
    }

    /// <summary>Limits the position of a dragged prop, for example to its room.</summary>
    protected virtual Vector3 Confine(Vector3 position) => position;

    /// <summary>Puts the prop down where it was released. Derived classes look for a better position.</summary>
    protected virtual void UpdatePlacement() => Transform.Position = Lower(_lastPosition);

    /// <summary>Converts the position of a held prop to its position on the surface below.</summary>
    protected Vector3 Lower(Vector3 position) => position - new Vector3(0, DragHeight, 0);

    /// <summary>
    /// The smallest box in world space that contains all active colliders of the prop and the position of its
    /// transform.
    /// </summary>
    /// <remarks>
    /// Colliders are where the prop is drawn. The box is at the prop's own position, which differs while the prop
    /// glides or is held in front of a wall.
    /// </remarks>
    protected Box Body
    {
        get
        {
            var shown = Transform.VisualPosition;
            var body = new Box(shown, default);
            foreach (var collider in Colliders)
                if (collider != null && collider.IsActiveAndEnabled) body = body.Including(collider.Bounds);
            return new(body.Center + Transform.Position - shown, body.Size);
        }
    }

    protected Box BodyAt(Vector3 position) => new(Body.Center + position - Transform.Position, Body.Size);

    /// <summary>Distance from the bottom of the prop up to the position of its transform.</summary>
    protected float GetBottomOffset() => Transform.Position.Y - Body.Min.Y;

    protected bool IsOnGround(Vector3 point) =>
        Navigation.Nearest(point, MaxPlacementError, NavMeshAreaMask, out var ground)
        && ground.Distance < MaxPlacementError;

    // ---- Surface under the finger ----

    /// <summary>
    /// Returns the surface at a position on the screen. If the prop would jump up or back to reach it, the last surface
    /// counts until the finger has moved farther than it trembles.
    /// </summary>
    /// <remarks>Otherwise, the prop would jump up and down at the edge of a crate.</remarks>
    private Hit? FindSteadySurface(Camera camera, Vector2 position)
    {
        var surface = FindSurfaceAt(position);
        bool isTrembling = IsClose(position, _steadyPosition);
        if (isTrembling && surface is { } next && IsJump(next.Point)) return FindSurfaceAt(_steadyPosition);
        _steadyPosition = position;
        return surface;

        Hit? FindSurfaceAt(Vector2 point)
        {
            Wall = null;
            return FindSurface(camera.ScreenRay(point));
        }

        // False if the player pulls the prop down from a crate or in front of a wall. The prop then follows at once.
        bool IsJump(Vector3 point)
        {
            var last = _lastMovedRayHit.Point;
            if (Wall is not null || point.Y < last.Y - DragHeight) return false;
            return !IsClose(camera.WorldToScreen(point).XY(), camera.WorldToScreen(last).XY());
        }

        static bool IsClose(Vector2 from, Vector2 to) =>
            Vector2.Distance(from, to) < MaxTremble * Display.Main.RenderingSize.Y;
    }

    /// <summary>
    /// Returns the point to which the prop moves while the player holds it at a position on the screen, or null if
    /// there is none.
    /// </summary>
    /// <param name="ray">The line of sight through the lower end of the prop.</param>
    protected virtual Hit? FindSurface(Ray ray)
    {
        if (Nearest(ray, includesCharacters: true) is not { } hit) return null;
        // A prop stands in front of a character, never on its back, and never hidden behind it.
        bool isCharacter = hit.Collider is not null && IsCharacter(hit.Collider);
        if (hit.Normal.Y >= MinGroundNormalY && !isCharacter) return hit;
        // The edges of paving stones are ground, too.
        if (s_terrainMask.Has(hit.Collider!.Object.Layer) && IsOnGround(hit.Point)) return hit;
        Wall = hit;
        return FindGroundInFrontOf(hit);
    }

    /// <summary>
    /// Returns the point of the ground where the prop stands right in front of a wall or the side of an object.
    /// </summary>
    protected Hit? FindGroundInFrontOf(Hit wall)
    {
        var away = Vector3.Normalize(wall.Normal.WithY(0) + new Vector3(1e-6f));
        float distance = Vector3.Dot(Vector3.Abs(away), Body.Extents) + 0.05f;
        var start = wall.Point + away * distance + new Vector3(0, 0.1f, 0);
        return Nearest(new Ray(start, -Vector3.UnitY)) is { Normal.Y: >= MinGroundNormalY } ground ? ground : null;
    }

    /// <summary>
    /// Additional layers that are searched for a surface below the finger. The prop does not collide with objects on
    /// these layers, but must not disappear behind them.
    /// </summary>
    protected virtual int Scenery => 0;

    /// <summary>
    /// Returns the nearest solid surface, or the surface of the water if that is nearer, so that a held prop stays
    /// above the water.
    /// </summary>
    /// <param name="includesCharacters">Whether a character also counts as a surface.</param>
    protected Hit? Nearest(Ray ray, bool includesCharacters = false)
    {
        LayerMask mask = RaycastLayerMask | Scenery;
        // The player's characters are on the layer that rays usually ignore.
        int characterMask = includesCharacters ? ~Physics.DefaultMask : 0;
        int count = Physics.RaycastAll(ray, s_hits, MaxCastDistance, mask | characterMask, TriggerMode.Ignore);
        Hit? nearest = null;
        for (int i = 0; i < count && nearest is null; i++)
            if (IsSolid(s_hits[i].Collider) && !IsCutAwayAt(s_hits[i])) nearest = s_hits[i];
        // Hits that stay in this array would keep an unloaded stage in memory.
        Array.Clear(s_hits, 0, count);
        float distance = nearest?.Distance ?? MaxCastDistance;
        return FallZone.Find(ray) is { } surface && surface.Distance < distance ? surface : nearest;

        bool IsSolid(Collider collider) => IsCharacter(collider)
            ? includesCharacters
            : mask.Has(collider.Object.Layer) && CanSupport(collider);
    }

    private bool IsCutAwayAt(Hit hit) =>
        DraggableComponent.AssignedCamera?.Get<KeepInSight>()?.IsCutAwayAt(hit) == true;

    /// <summary>False for the prop itself, and for characters: the prop would climb onto their heads.</summary>
    protected virtual bool CanSupport(Collider collider) =>
        !collider.Transform.IsChildOf(Transform) && !Transform.IsChildOf(collider.Transform) && !IsCharacter(collider);

    private protected static bool IsCharacter(Collider collider) =>
        collider.Object.InParents<Navigator>() is not null
        || collider.Object.InParents<NonPlayableTrotling>() is not null;
}
