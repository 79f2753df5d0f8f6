namespace Kestry.Vellox.Markers;

/// <summary>Behind a house, a stall or somebody, where a child does not find what she looks for.</summary>
internal static class Hideouts
{
    /// <summary>Metres from which the child looks at the place where her friend is, and to both sides of a thing, where that may also stand.</summary>
    private const float Distance = 13, Aside = 3;
    private const float Middle = 0.8f;                       // of its height and width, from corner to corner of what has to be seen

    /// <summary>The layer of what is as high as a house. One sees through it where the friend is.</summary>
    public static readonly int Scenery = Layers.Mask("Detection");

    private static readonly int s_ground = Layers.Mask("Terrain");
    private static readonly Hit[] s_met = new Hit[16];

    public static bool IsInPicture(Box thing) => Camera.Main is not { } viewer || viewer.WorldToViewport(thing.Center) is { X: > 0 and < 1, Y: > 0 and < 1 };

    /// <summary>As the child looks now.</summary>
    /// <param name="self">The thing does not hide itself, wherever it is yet.</param>
    public static bool IsCovered(Box thing, Transform self) => Camera.Main is { } viewer && IsCovered(thing, self, viewer.Transform.Position, viewer.CullingMask & Physics.DefaultMask & ~s_ground);

    /// <summary>She sees it from somewhere near. A bench or a crate may stand before it: one looks behind those.</summary>
    public static bool IsFound(Box thing, Transform self)
    {
        if (Camera.Main is not { } viewer) return true;
        Vector3 eye = thing.Center - viewer.Transform.Forward * Distance, aside = viewer.Transform.Right * Aside;
        return !IsCovered(thing, self, eye, Scenery) || !IsCovered(thing, self, eye - aside, Scenery) || !IsCovered(thing, self, eye + aside, Scenery);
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
