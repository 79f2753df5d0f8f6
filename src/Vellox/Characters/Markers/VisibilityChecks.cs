namespace Kestry.Vellox.Markers;

/// <summary>Behind a house, a stall or somebody, where a child does not find what she looks for.</summary>
internal static class VisibilityChecks
{
    /// <summary>Metres from which the child looks at her friend, at that one's height.</summary>
    private const float Distance = 13, Height = 1;
    private const float Beside = 0.5f, Below = 2.5f;         // metres, from where the friend is to stand to where she can
    private const int Corners = 4;

    /// <summary>The layer of what is as high as a house. One sees through it where the friend is.</summary>
    public static readonly int Scenery = Layers.Mask("Detection");

    /// <summary>From a thing towards the viewer, and to both sides.</summary>
    private static readonly Vector3[] s_stands = [new(0, 0, -4), new(-3, 0, -3), new(3, 0, -3)];
    /// <summary>What has to be seen of a thing, in its sizes from the middle: its corners, and that.</summary>
    private static readonly Vector3[] s_points = [new(-0.4f, -0.4f, 0), new(0.4f, -0.4f, 0), new(-0.4f, 0.4f, 0), new(0.4f, 0.4f, 0), default];
    private static readonly LayerMask s_ground = Layers.Mask("Terrain");
    private static readonly Hit[] s_met = new Hit[16];

    // ---- As the child looks now ----

    public static bool IsInView(Box thing) => Camera.Main is not { } viewer || viewer.WorldToViewport(thing.Center) is { X: > 0 and < 1, Y: > 0 and < 1 };

    /// <summary>By something that one could bump into. One of its four corners may be behind a pole.</summary>
    /// <param name="self">The thing does not hide itself, wherever it is yet.</param>
    public static bool IsOccluded(Box thing, Transform self)
    {
        if (Camera.Main is not { } viewer) return false;
        int hidden = 0;
        for (int corner = 0; corner < Corners && hidden < 2; corner++)
            if (Meets(viewer, thing.Center + s_points[corner] * thing.Size, self)) hidden++;
        return hidden > 1;
    }

    /// <summary>Nor do flowers hide most of it.</summary>
    public static bool IsVisible(Box thing, Transform self) =>
        IsInView(thing) && !IsOccluded(thing, self) && (Camera.Main is not { } viewer || PointsSeen(thing, self, viewer.Transform.Position, viewer.Get<KeepInSight>()?.Cutout) > 2);

    private static bool Meets(Camera viewer, Vector3 corner, Transform self)
    {
        var eye = viewer.Transform.Position;
        int count = Physics.RaycastAll(new(eye, corner - eye), s_met, Vector3.Distance(eye, corner), viewer.CullingMask & Physics.DefaultMask & ~s_ground, TriggerMode.Ignore);
        bool isMet = false;
        for (int i = 0; i < count && !isMet; i++) isMet = !s_met[i].Transform.IsChildOf(self) && viewer.Get<KeepInSight>()?.IsCutAwayAt(s_met[i]) != true;
        Array.Clear(s_met, 0, count);                        // they would keep a place that is gone
        return isMet;
    }

    // ---- As she will look ----

    /// <summary>She will see more than a tip of it, from somewhere before it where her friend can stand.</summary>
    public static bool IsVisibleFromNearby(Box thing, Transform self)
    {
        if (Camera.Main is not { } viewer) return true;
        var foot = thing.Center with { Y = thing.Min.Y };
        bool hasGroundBefore = false;
        foreach (var stand in s_stands)
        {
            if (FindGround(foot + stand) is not { } friend) continue;
            if (IsSeenFrom(friend)) return true;
            hasGroundBefore = true;
        }
        return !hasGroundBefore && IsSeenFrom(foot);         // at the front edge of a place her friend comes right to it

        bool IsSeenFrom(Vector3 friend) => PointsSeen(thing, self, friend + new Vector3(0, Height, 0) - viewer.Transform.Forward * Distance, null) > 1;
    }

    /// <summary>Below there: the thing may lie on a crate.</summary>
    private static Vector3? FindGround(Vector3 stand) =>
        Navigation.Nearest(stand, Below, Navigation.AllAreas, out var ground) && (ground.Point - stand).WithY(0).Length() < Beside ? ground.Point : null;

    /// <summary>How many of its five points are seen past all that is drawn, wherever that has moved or swayed.</summary>
    /// <param name="hole">Through which one sees the friend.</param>
    private static int PointsSeen(Box thing, Transform self, Vector3 eye, SightCutout? hole)
    {
        uint seen = (1u << s_points.Length) - 1;             // a bit for each
        var between = thing.Including(eye);
        for (int i = 0; i < Renderer.All.Count && seen > 0; i++)
        {
            if (Renderer.All[i] is not MeshRenderer { SharedMaterial.IsTransparent: false } drawn || !between.Overlaps(drawn.WorldBounds) || !Stays(drawn, self)) continue;
            for (int point = 0; point < s_points.Length; point++)
                if (new Sightline(eye, thing.Center + s_points[point] * thing.Size).IsCutBy(drawn, out var at) && hole?.IsCutAwayAt(drawn, at) != true) seen &= ~(1u << point);
        }
        return BitOperations.PopCount(seen);
    }

    /// <summary>Nobody can push it away.</summary>
    private static bool Stays(MeshRenderer drawn, Transform self) =>
        !s_ground.Has(drawn.Object.Layer) && !drawn.Transform.IsChildOf(self) && drawn.Object.InParents<Rigidbody>() is null;
}
