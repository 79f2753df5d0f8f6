namespace Kestry.Vellox.Markers;

/// <summary>Behind a house, a stall or somebody, where a child does not find what she looks for.</summary>
internal static class Hideouts
{
    /// <summary>Metres from which the child looks at her friend, at that one's height.</summary>
    private const float Distance = 13, Height = 1;
    private const float Beside = 0.5f;                       // metres, from where the friend is to stand to where she can
    private const float Middle = 0.8f;                       // of its height and width, from corner to corner of what has to be seen

    /// <summary>The layer of what is as high as a house. One sees through it where the friend is.</summary>
    public static readonly int Scenery = Layers.Mask("Detection");

    /// <summary>From a thing towards the viewer, and to both sides.</summary>
    private static readonly Vector3[] s_stands = [new(0, 0, -4), new(-3, 0, -3), new(3, 0, -3)];
    private static readonly int s_ground = Layers.Mask("Terrain");
    private static readonly Hit[] s_met = new Hit[16];

    public static bool IsInPicture(Box thing) => Camera.Main is not { } viewer || viewer.WorldToViewport(thing.Center) is { X: > 0 and < 1, Y: > 0 and < 1 };

    /// <summary>As the child looks now.</summary>
    /// <param name="self">The thing does not hide itself, wherever it is yet.</param>
    public static bool IsCovered(Box thing, Transform self) => Camera.Main is { } viewer && IsCovered(thing, self, viewer.Transform.Position, viewer.CullingMask & Physics.DefaultMask & ~s_ground);

    /// <summary>She will see it, from somewhere before it where her friend can stand. A bench or a crate may hide it then: one looks behind those.</summary>
    public static bool IsFound(Box thing, Transform self)
    {
        if (Camera.Main is not { } viewer) return true;
        foreach (var stand in s_stands)
            if (Navigation.Nearest(thing.Center with { Y = thing.Min.Y } + stand, Beside, Navigation.AllAreas, out var friend)
                && !IsCovered(thing, self, friend.Point + new Vector3(0, Height, 0) - viewer.Transform.Forward * Distance, Scenery)) return true;
        return false;
    }

    /// <summary>One of its four corners may be behind a pole.</summary>
    private static bool IsCovered(Box thing, Transform self, Vector3 eye, int hiding)
    {
        int hidden = 0;
        for (int corner = 0; corner < 4 && hidden < 2; corner++)
        {
            var way = thing.Center + new Vector3((corner & 1) - 0.5f, (corner >> 1) - 0.5f, 0) * thing.Size * Middle - eye;
            if (Meets(new(eye, way.Normalized()), way.Length(), self, hiding)) hidden++;
        }
        return hidden > 1;
    }

    private static bool Meets(Ray look, float far, Transform self, int hiding)
    {
        int count = Physics.RaycastAll(look, s_met, far, hiding, TriggerMode.Ignore);
        bool isMet = false;
        for (int i = 0; i < count && !isMet; i++) isMet = !s_met[i].Transform.IsChildOf(self) && Camera.Main?.Get<KeepInSight>()?.Opens(s_met[i]) != true;
        Array.Clear(s_met, 0, count);                        // they would keep a place that is gone
        return isMet;
    }
}
