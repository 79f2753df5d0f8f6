namespace Kestry.Vellox.Markers;

/// <summary>Checks whether the player can see an object, or whether a house, a stall or a character hides it.</summary>
internal static class VisibilityChecks
{
    // Metres
    private const float CameraDistance = 13;                // about as far as the camera is from the player character
    private const float TargetHeight = 1;                   // from the ground to the point at which the camera looks
    private const float MaxHorizontalOffset = 0.5f;         // between a position and the ground found for it
    private const float MaxVerticalOffset = 2.5f;
    private const float MaxPostWidth = 0.7f;

    private const int Corners = 4;
    private const float MaxCloseUpFieldOfView = 25;         // degrees; the usual cameras of the stages see more

    /// <summary>The layer of high objects such as houses.</summary>
    /// <remarks>They become transparent when they hide the player character.</remarks>
    public static readonly int Scenery = Layers.Mask("Detection");

    /// <summary>Where the player character may stand in front of an object: straight ahead and to both sides.</summary>
    /// <remarks>In metres, relative to the object.</remarks>
    private static readonly Vector3[] s_standingOffsets = [new(0, 0, -4), new(-3, 0, -3), new(3, 0, -3)];
    /// <summary>
    /// The five points of an object that are checked to find out whether it is visible: four near its corners, and its
    /// centre.
    /// </summary>
    /// <remarks>Each point is relative to the centre of the object, as a fraction of the object's size.</remarks>
    private static readonly Vector3[] s_points =
    [
        new(-0.4f, -0.4f, 0),
        new(0.4f, -0.4f, 0),
        new(-0.4f, 0.4f, 0),
        new(0.4f, 0.4f, 0),
        default
    ];
    private static readonly LayerMask s_ground = Layers.Mask("Terrain");
    private static readonly Hit[] s_hits = new Hit[16];

    /// <summary>Returns whether a cutscene shows faces from nearby. Markers could hide them.</summary>
    public static bool IsCloseUp(Camera camera) => camera.FieldOfView < MaxCloseUpFieldOfView;

    /// <summary>Returns whether an object is so slim, such as a lamp post, that it hides nothing behind it.</summary>
    public static bool IsPost(Collider collider)
    {
        var size = collider.Bounds.Size;
        float width = Math.Max(size.X, size.Z);
        return width < MaxPostWidth && width < size.Y / 2;
    }

    // ---- From the current camera position ----

    public static bool IsInView(Box bounds) =>
        Camera.Main is not { } camera || camera.WorldToViewport(bounds.Center) is { X: > 0 and < 1, Y: > 0 and < 1 };

    /// <summary>Returns whether colliders hide at least two of the four corners of an object.</summary>
    /// <param name="self">
    /// The object itself. Its own colliders are ignored, even if the object is no longer at <paramref name="bounds"/>.
    /// </param>
    public static bool IsOccluded(Box bounds, Transform self)
    {
        if (Camera.Main is not { } camera) return false;
        int hidden = 0;
        for (int corner = 0; corner < Corners && hidden < 2; corner++)
            if (IsHidden(camera, bounds.Center + s_points[corner] * bounds.Size, self)) hidden++;
        return hidden > 1;
    }

    /// <summary>Returns whether an object is in view and nothing hides most of it.</summary>
    /// <remarks>
    /// Colliders may hide at most one corner of the object, and meshes at most two of its five points. The meshes are
    /// checked because flowers, for example, have no collider but can hide most of an object.
    /// </remarks>
    public static bool IsVisible(Box bounds, Transform self)
    {
        if (!IsInView(bounds) || IsOccluded(bounds, self)) return false;
        if (Camera.Main is not { } camera) return true;
        return CountVisiblePoints(bounds, self, camera.Transform.Position, camera.Get<KeepInSight>()) > 2;
    }

    private static bool IsHidden(Camera camera, Vector3 point, Transform self)
    {
        var cameraPosition = camera.Transform.Position;
        var ray = new Ray(cameraPosition, point - cameraPosition);
        float distance = Vector3.Distance(cameraPosition, point);
        int mask = camera.CullingMask & Physics.DefaultMask & ~s_ground;
        int count = Physics.RaycastAll(ray, s_hits, distance, mask, TriggerMode.Ignore);
        var sight = camera.Get<KeepInSight>();
        bool isHidden = false;
        for (int i = 0; i < count && !isHidden; i++)
        {
            bool canHide = !s_hits[i].Transform.IsChildOf(self) && !IsPost(s_hits[i].Collider);
            isHidden = canHide && sight?.IsCutAwayAt(s_hits[i]) != true;
        }
        // The buffer is static, so its references would keep an unloaded stage in memory.
        Array.Clear(s_hits, 0, count);
        return isHidden;
    }

    // ---- From other camera positions ----

    /// <summary>
    /// Returns whether the player will see enough of an object when the player character stands in front of it.
    /// </summary>
    /// <remarks>
    /// At least two of five points of the object have to be visible: its four corners and its centre.
    /// </remarks>
    public static bool IsVisibleFromNearby(Box bounds, Transform self)
    {
        if (Camera.Main is not { } camera) return true;
        var foot = bounds.Center with { Y = bounds.Min.Y };
        bool hasGroundInFront = false;
        foreach (var offset in s_standingOffsets)
        {
            if (FindGround(foot + offset) is not { } ground) continue;
            if (IsVisibleFrom(ground)) return true;
            hasGroundInFront = true;
        }
        // If there is no ground in front of the object, as at the edge of a stage, check the view from the object's own
        // position.
        return !hasGroundInFront && IsVisibleFrom(foot);

        bool IsVisibleFrom(Vector3 ground)
        {
            var target = ground + new Vector3(0, TargetHeight, 0);
            return CountVisiblePoints(bounds, self, target - camera.Transform.Forward * CameraDistance, null) > 1;
        }
    }

    /// <summary>
    /// Returns the ground near a position, or null if there is none. The ground may be lower than the position, because
    /// an object can stand on a crate.
    /// </summary>
    private static Vector3? FindGround(Vector3 position)
    {
        if (!Navigation.Nearest(position, MaxVerticalOffset, Navigation.AllAreas, out var ground)) return null;
        bool isNear = (ground.Point - position).WithY(0).Length() < MaxHorizontalOffset;
        return isNear ? ground.Point : null;
    }

    /// <summary>
    /// Returns how many of five points of an object are visible: its centre, and the four corners of an upright
    /// rectangle around the centre.
    /// </summary>
    /// <remarks>
    /// Checks the rendered meshes instead of the colliders, because meshes that have moved or are swaying can hide a
    /// point where there is no collider.
    /// </remarks>
    /// <param name="sight">
    /// Makes houses and other objects transparent where they hide the player character. Null if no object is
    /// transparent.
    /// </param>
    private static int CountVisiblePoints(Box bounds, Transform self, Vector3 cameraPosition, KeepInSight? sight)
    {
        uint visible = (1u << s_points.Length) - 1;         // one bit for each point
        var area = bounds.Including(cameraPosition);
        for (int i = 0; i < Renderer.All.Count && visible > 0; i++)
        {
            if (Renderer.All[i] is not MeshRenderer { SharedMaterial.IsTransparent: false } renderer) continue;
            if (!area.Overlaps(renderer.WorldBounds) || !CanHideObjects(renderer, self)) continue;
            for (int point = 0; point < s_points.Length; point++)
            {
                var sightline = new Sightline(cameraPosition, bounds.Center + s_points[point] * bounds.Size);
                if (!sightline.IsBlockedBy(renderer, out var hitPoint)) continue;
                if (sight?.IsCutAwayAt(renderer, hitPoint) != true) visible &= ~(1u << point);
            }
        }
        return BitOperations.PopCount(visible);
    }

    /// <summary>
    /// Returns false for the ground, for the object itself, and for objects with a rigidbody, which the player can push
    /// away.
    /// </summary>
    private static bool CanHideObjects(MeshRenderer renderer, Transform self) =>
        !s_ground.Has(renderer.Object.Layer)
        && !renderer.Transform.IsChildOf(self)
        && renderer.Object.InParents<Rigidbody>() is null;
}
