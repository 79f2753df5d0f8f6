using System.Runtime.InteropServices;

namespace Engine;

/// <summary>How much of an object is drawn while it hides the target of a camera.</summary>
/// <param name="Opacity">Between 0 and 1.</param>
/// <param name="KeepsBase">Whether the lowest part of the object stays opaque, as for a building.</param>
public readonly record struct OccluderVisibility(float Opacity, bool KeepsBase)
{
    public static readonly OccluderVisibility Full = new(1, false);
}

/// <summary>
/// Keeps a target visible to the camera on the same object. Objects that hide the target fade out as a whole, and let
/// touches through.
/// </summary>
/// <remarks>
/// The lowest part of a building stays visible, so that the player still sees where the building is. Towers fade
/// entirely. Characters never fade, and neither do the <see cref="Seats"/> on which they are sitting.
/// </remarks>
public sealed class KeepInSight : Component
{
    // Seconds
    private const float FadeOutSeconds = 0.2f, FadeInSeconds = 0.4f;
    private const float HoldSeconds = 0.5f;                 // prevents flicker while the target walks past an object
    private const float WalkSeconds = 0.25f;                // for which objects fade in advance
    private const float MinTouchSeconds = 3;                // for which a touched object stays opaque

    // Metres
    private const float MaxTouchDistance = 0.5f;            // it stays opaque until the target has moved further
    private const float JumpDistance = 3;                   // after a longer step in one frame, objects fade at once
    private const float MinTargetDistance = 0.35f;          // a closer object is beside the target, not in front of it
    private const float MinSize = 0.7f;                     // smaller meshes hide too little of the target
    private const float MinTopOffset = 0.2f;                // above the target's centre; a bench hides only its legs
    private const float MinBuildingHeight = 2;
    private const float MinBuildingWidth = 1.6f;            // at the base, so a tree with a thin trunk is no building
    /// <summary>
    /// A separate object counts as a door if it is this deep inside the bounds of a building, which also include steps
    /// and eaves.
    /// </summary>
    private const float MinDoorDepth = 0.3f, MaxDoorDepth = 0.8f;
    /// <summary>Closer objects fade, too, because they would fill a large part of the image.</summary>
    /// <remarks>
    /// The larger distance applies while there are other targets: then the camera shows a close-up, whose narrow image
    /// is filled by objects farther away.
    /// </remarks>
    private const float MinEyeDistance = 2, MinCloseUpDistance = 3.5f;

    /// <summary>Height divided by width, above the base.</summary>
    /// <remarks>A tower fades entirely, because its base alone looks like a tree stump.</remarks>
    private const float MinTowerSlimness = 1.75f;
    private const int MinHiddenPoints = 2;                  // a fluttering flag or a leaf may hide a single one

    /// <summary>Height above the feet of the target up to which a building stays opaque, in metres.</summary>
    public const float BaseHeight = 0.4f;

    // The points of the target that are checked, as multiples of the radius. The columns are shifted in each frame, so
    // that a narrow post is found, too. No point is farther away than the radius, or a house beside the target would
    // fade.
    private static readonly float[] s_columns = [-0.9f, -0.45f, 0, 0.45f, 0.9f];
    private static readonly float[] s_rows = [-0.8f, 0, 0.8f];
    private static readonly float[] s_shifts = [0, 0.2f, 0.1f, -0.1f];

    private static readonly List<KeepInSight> s_all = [];
    private static readonly List<MeshRenderer> s_found = [];

    private readonly Dictionary<Renderer, Occluder> _occluders = [];
    private readonly List<Occluder> _fading = [];
    /// <summary>Center is that of the target when the object was touched.</summary>
    private readonly Dictionary<Transform, (double EndTime, Vector3 Center)> _touchedObjects = [];
    private readonly Vector3[] _points = new Vector3[s_columns.Length * s_rows.Length];
    private Vector3 _lastEye, _lastCenter;
    private Transform? _lastTarget;
    private int _checks;

    /// <summary>An object that hides the target, or has hidden it a moment ago.</summary>
    private sealed class Occluder(Transform root, bool keepsBase)
    {
        public float Strength;                              // from 0 if the object is opaque to 1 if it is invisible
        public float SecondsToHold;

        public Transform Root => root;
        public bool KeepsBase => keepsBase;
        public List<MeshRenderer> Renderers { get; } = [];
    }

    static KeepInSight()
    {
        Statics.Resetting += s_all.Clear;
        Statics.Resetting += Seats.Clear;
    }

    /// <summary>Objects on which characters are sitting.</summary>
    /// <remarks>They never fade, because the characters would seem to float.</remarks>
    public static HashSet<Transform> Seats { get; } = [];

    [Authored] public Transform? Target { get; set; }
    /// <summary>Further objects to keep visible, such as a character that speaks to the target.</summary>
    public List<Transform> OtherTargets { get; } = [];
    /// <summary>The centre of the area that must stay visible, in the target's local space.</summary>
    [Authored] public Vector3 Center { get; set; }
    /// <summary>Half of the width and height of the area that must stay visible, in metres.</summary>
    [Authored] public float Radius { get; set; } = 0.35f;
    /// <summary>Layers whose objects may fade. They should not include the ground.</summary>
    [Authored] public LayerMask Layers { get; set; } = LayerMask.All;

    /// <summary>Height in world space up to which buildings stay opaque.</summary>
    public float BaseTop => _lastCenter.Y - Center.Y + BaseHeight;

    private float ClearDistance => OtherTargets.Count > 0 ? MinCloseUpDistance : MinEyeDistance;

    protected internal override void OnEnabled() => s_all.Add(this);

    protected internal override void OnDisabled()
    {
        s_all.Remove(this);
        _occluders.Clear();
        _fading.Clear();
        _touchedObjects.Clear();
        _lastTarget = null;
    }

    public OccluderVisibility VisibilityOf(Renderer renderer)
    {
        if (_occluders.Count == 0) return OccluderVisibility.Full;
        if (!_occluders.TryGetValue(renderer, out var occluder)) return OccluderVisibility.Full;
        // The doors of a building fade entirely. They are no children of the building.
        bool keepsBase = occluder.KeepsBase && renderer.Transform.IsChildOf(occluder.Root);
        return new(1 - Ease.InOutSine.At(occluder.Strength), keepsBase);
    }

    /// <summary>
    /// Returns whether a renderer is transparent at a world position, so that the player can see and touch what is
    /// behind it.
    /// </summary>
    public bool IsCutAwayAt(Renderer renderer, Vector3 position)
    {
        var visibility = VisibilityOf(renderer);
        return visibility.Opacity < 0.5f && !(visibility.KeepsBase && position.Y < BaseTop);
    }

    /// <summary>Returns whether the object that a ray from the camera has hit is transparent at that point.</summary>
    public bool IsCutAwayAt(Hit hit)
    {
        if (_occluders.Count == 0) return false;
        bool isCutAway = false;
        hit.Collider.Object.AllInChildren(s_found);
        foreach (var renderer in s_found) isCutAway |= IsCutAwayAt(renderer, hit.Point);
        s_found.Clear();
        return isCutAway;
    }

    /// <summary>
    /// Keeps an object opaque for a while although it hides the target, because the player is playing with it.
    /// </summary>
    public void KeepOpaque(Transform touched)
    {
        _touchedObjects[touched] = (Clock.Time + MinTouchSeconds, _lastCenter);
        foreach (var occluder in _fading)
            if (occluder.Root.IsChildOf(touched)) occluder.SecondsToHold = 0;
    }

    private bool IsKeptOpaque(Transform part)
    {
        foreach (var seat in Seats)
            if (part.IsChildOf(seat)) return true;
        foreach (var touched in _touchedObjects.Keys)
            if (part.IsChildOf(touched)) return true;
        return false;
    }

    // ---- Fading ----

    /// <summary>Finds the objects that hide a target, and fades them.</summary>
    /// <remarks>Called in each frame after the cameras have moved.</remarks>
    internal static void StepAll()
    {
        for (int i = 0; i < s_all.Count; i++) s_all[i].Step();
    }

    private void Step()
    {
        var target = IsMissing(Target) ? null : Target;
        bool hasJumped = false;
        if (target is not null)
        {
            Vector3 eye = Transform.VisualPosition, center = target.ToWorld(Center);
            hasJumped = !ReferenceEquals(target, _lastTarget)
                || Vector3.Distance(eye, _lastEye) > JumpDistance
                || Vector3.Distance(center, _lastCenter) > JumpDistance;
            var walk = Vector3.Zero;
            if (!hasJumped && Clock.Delta > 0) walk = (center - _lastCenter) / Clock.Delta * WalkSeconds;
            _lastEye = eye;
            _lastCenter = center;
            if (hasJumped)
                foreach (var occluder in _fading) occluder.SecondsToHold = 0;
            ForgetTouchedObjects(center);
            // If the camera or the target has jumped, run all checks in this frame. Otherwise run one check per frame,
            // alternately for the current position of the target and for the position that it is walking to.
            for (int i = hasJumped ? s_shifts.Length * 2 : 1; i > 0; i--)
            {
                _checks++;
                float shift = s_shifts[_checks / 2 % s_shifts.Length];
                FindOccluders(target, center + (_checks % 2 == 0 ? walk : Vector3.Zero), shift);
                foreach (var other in OtherTargets)
                    if (!other.IsGone) FindOccluders(other, other.ToWorld(Center), shift);
            }
        }
        _lastTarget = target;
        for (int i = _fading.Count - 1; i >= 0; i--) Fade(_fading[i], hasJumped);
    }

    private void Fade(Occluder occluder, bool hasJumped)
    {
        bool isHiding = occluder.SecondsToHold > 0 && !IsKeptOpaque(occluder.Root);
        occluder.SecondsToHold -= Clock.Delta;
        float change = hasJumped ? 1 : Clock.Delta / (isHiding ? FadeOutSeconds : FadeInSeconds);
        occluder.Strength = Math.Clamp(occluder.Strength + (isHiding ? change : -change), 0, 1);
        if (occluder.Strength > 0 && !occluder.Root.IsGone) return;
        _fading.Remove(occluder);
        foreach (var renderer in occluder.Renderers) _occluders.Remove(renderer);
    }

    // ---- Search ----

    private void FindOccluders(Transform target, Vector3 center, float shift)
    {
        var sightline = center - _lastEye;
        var right = Vector3.Cross(Vector3.UnitY, sightline).Normalized() * Radius;
        for (int i = 0; i < _points.Length; i++)
        {
            float column = Math.Min(s_columns[i % s_columns.Length] + shift, 1);
            _points[i] = center + right * column + new Vector3(0, s_rows[i / s_columns.Length] * Radius, 0);
        }
        // Objects beyond this fraction of the way from the camera to the target don't hide it.
        float maxFraction = 1 - MinTargetDistance / sightline.Length();
        foreach (var renderer in CollectionsMarshal.AsSpan(Renderer.List))
        {
            if (!Layers.Has(renderer.Object.Layer) || renderer is not MeshRenderer part) continue;
            var bounds = part.WorldBounds;
            if (bounds.Max.Y < _lastCenter.Y + MinTopOffset) continue;
            if (!IsNearSightline(bounds, sightline, maxFraction) || MeasureSize(part) < MinSize) continue;
            if (part.SharedMaterial is not { IsTransparent: false }) continue;
            if (BelongsToTarget(part.Transform) || IsKeptOpaque(part.Transform)) continue;
            if (!_occluders.TryGetValue(part, out var known))
            {
                if (HidesTarget(part, maxFraction)) AddOccluder(part, target);
            }
            else if (known.SecondsToHold < HoldSeconds && HidesTarget(part, maxFraction))
            {
                known.SecondsToHold = HoldSeconds;
            }
        }
    }

    /// <summary>Returns the length of the longest side.</summary>
    /// <remarks>It doesn't change while the object turns, unlike the bounds in world space.</remarks>
    private static float MeasureSize(MeshRenderer renderer)
    {
        var size = Vector3.Abs((renderer.DrawnMesh?.Bounds.Size ?? default) * renderer.Transform.WorldScale);
        return Math.Max(size.X, Math.Max(size.Y, size.Z));
    }

    /// <summary>Forgets the objects that no longer have to stay opaque.</summary>
    private void ForgetTouchedObjects(Vector3 center)
    {
        foreach (var (touched, (endTime, centerAtTouch)) in _touchedObjects)
        {
            bool isOver = Clock.Time >= endTime && Vector3.Distance(center, centerAtTouch) > MaxTouchDistance;
            if (touched.IsGone || isOver) _touchedObjects.Remove(touched);
        }
    }

    /// <summary>
    /// Returns whether a box is near the camera, or whether the line from the camera to the target passes it at a
    /// distance of less than <see cref="Radius"/>.
    /// </summary>
    private bool IsNearSightline(in Box bounds, Vector3 sightline, float maxFraction)
    {
        float distanceSquared = Vector3.DistanceSquared(bounds.ClosestPoint(_lastEye), _lastEye);
        if (distanceSquared < ClearDistance * ClearDistance) return true;
        var half = bounds.Size / 2 + new Vector3(Radius);
        var a = (bounds.Center - half - _lastEye) / sightline;
        var b = (bounds.Center + half - _lastEye) / sightline;
        Vector3 first = Vector3.Min(a, b), last = Vector3.Max(a, b);
        float from = Math.Max(first.X, Math.Max(first.Y, first.Z));
        float to = Math.Min(last.X, Math.Min(last.Y, last.Z));
        return from < to && to > 0 && from < maxFraction;
    }

    private bool HidesTarget(MeshRenderer renderer, float maxFraction)
    {
        if (renderer.DrawnMesh is not { } mesh) return false;
        if (MeshShape.Of(mesh) is not { IsReady: true, Triangles: var triangles }) return false;
        // All of this is in the local space of the mesh.
        var toLocal = renderer.Transform.WorldToLocal;
        var eye = Vector3.Transform(_lastEye, toLocal);
        float clearDistance = ClearDistance / Math.Abs(renderer.Transform.WorldScale.X);
        if (triangles.Distance(eye, clearDistance) < clearDistance) return true;
        int hidden = 0;
        foreach (var point in _points)
        {
            var direction = Vector3.Transform(point, toLocal) - eye;
            bool isHidden = triangles.Intersects(eye, direction, out float fraction, out _) && fraction < maxFraction;
            if (isHidden) hidden++;
            if (hidden == MinHiddenPoints) return true;
        }
        return false;
    }

    private void AddOccluder(MeshRenderer renderer, Transform target)
    {
        if (IsCharacter(renderer)) return;
        var root = FindRoot(renderer.Transform, target);
        root.Object.AllInChildren(s_found);
        bool isBuilding = IsBuilding(root, s_found, out var bounds, out bool isTower);
        if (isBuilding) AddDoors(root, bounds, target);
        var occluder = new Occluder(root, isBuilding && !isTower) { SecondsToHold = HoldSeconds };
        foreach (var part in s_found)
            if (_occluders.TryAdd(part, occluder)) occluder.Renderers.Add(part);
        s_found.Clear();
        _fading.Add(occluder);
    }

    /// <summary>Returns whether an object is part of a target, or carried by one. Such objects stay visible.</summary>
    private bool BelongsToTarget(Transform part)
    {
        if (part.IsChildOf(Target!)) return true;
        foreach (var other in OtherTargets)
            if (part.IsChildOf(other)) return true;
        return false;
    }

    /// <summary>Returns whether a renderer is part of a character, or of something that it wears.</summary>
    private static bool IsCharacter(MeshRenderer renderer) =>
        renderer.Object.InParents<Collider>()?.Object.InChildren<SkinnedRenderer>() is not null;

    /// <summary>
    /// Returns the whole object that a renderer is a part of. For example, a lampshade belongs to the lamp.
    /// </summary>
    /// <remarks>
    /// If the target is inside the object, as on a carousel, only a part without the target is returned.
    /// </remarks>
    private static Transform FindRoot(Transform part, Transform target)
    {
        var root = part;
        for (var t = part; t is not null && !target.IsChildOf(t); t = t.Parent)
            if (t.Object.Get<Model>() is not null || t.Object.Get<Collider>() is { IsTrigger: false }) root = t;
        return root;
    }

    /// <param name="bounds">The bounds of the whole object, in its local space.</param>
    private bool IsBuilding(Transform root, List<MeshRenderer> parts, out Box bounds, out bool isTower)
    {
        Vector3 min = new(float.PositiveInfinity), max = -min;
        Vector3 baseMin = min, baseMax = max;
        Vector3 upperMin = min, upperMax = max;
        float baseTop = root.ToLocal(root.Position with { Y = BaseTop }).Y;
        foreach (var part in parts)
        {
            var toRoot = part.Transform.LocalToWorld * root.WorldToLocal;
            foreach (var vertex in part.DrawnMesh?.Vertices ?? [])
            {
                var position = Vector3.Transform(vertex, toRoot);
                min = Vector3.Min(min, position);
                max = Vector3.Max(max, position);
                if (position.Y < baseTop)
                {
                    baseMin = Vector3.Min(baseMin, position);
                    baseMax = Vector3.Max(baseMax, position);
                }
                else
                {
                    upperMin = Vector3.Min(upperMin, position);
                    upperMax = Vector3.Max(upperMax, position);
                }
            }
        }
        bounds = Box.Between(min, max);
        float upperHeight = max.Y - baseTop;
        float upperWidth = Math.Max(upperMax.X - upperMin.X, upperMax.Z - upperMin.Z);
        isTower = upperHeight > upperWidth * MinTowerSlimness;
        var baseSize = (baseMax - baseMin) * root.WorldScale;
        bool isHigh = upperHeight * root.WorldScale.Y > MinBuildingHeight - BaseHeight;
        return isHigh && Math.Min(baseSize.X, baseSize.Z) > MinBuildingWidth;
    }

    /// <summary>
    /// Adds the doors of a building, and other separate objects in its walls, to <see cref="s_found"/>.
    /// </summary>
    private void AddDoors(Transform building, in Box bounds, Transform target)
    {
        foreach (var renderer in CollectionsMarshal.AsSpan(Renderer.List))
        {
            if (renderer is not MeshRenderer part || !Layers.Has(part.Object.Layer)) continue;
            if (part.Transform.IsChildOf(building) || part.Transform.IsChildOf(target)) continue;
            var position = building.ToLocal(FindRoot(part.Transform, target).Position);
            var depth = bounds.Size / 2 - Vector3.Abs(position - bounds.Center);
            bool isInWall = Math.Min(depth.X, depth.Z) is > MinDoorDepth and < MaxDoorDepth;
            if (isInWall && !IsCharacter(part)) s_found.Add(part);
        }
    }
}
