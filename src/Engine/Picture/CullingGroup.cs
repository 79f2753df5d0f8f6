namespace Engine;

public record struct BoundingSphere(Vector3 Center, float Radius);

/// <summary>
/// Sorts spheres into bands by how far their surface lies from a point: 0 within the first distance, and so on, the last one beyond all. The
/// owner goes on writing into the array that it gave.
/// </summary>
public sealed class CullingGroup : IDisposable
{
    private static readonly List<CullingGroup> watched = [];

    private BoundingSphere[] spheres = [];
    private float[] distances = [];
    private int[] bands = [];
    private Transform? reference;

    static CullingGroup() => Statics.Resetting += watched.Clear;

    public bool Enabled { get; set; } = true;

    /// <summary>With one, <see cref="BandChanged"/> is raised.</summary>
    public Camera? TargetCamera
    {
        get;
        set
        {
            field = value;
            watched.Remove(this);
            if (value is not null) watched.Add(this);
        }
    }

    /// <summary>A sphere's number and the band that it has come into.</summary>
    public event Action<int, int>? BandChanged;

    public void SetSpheres(BoundingSphere[] all, int count)
    {
        spheres = all;
        Count = Math.Min(count, all.Length);
    }

    public int Count { get; set; }

    /// <summary>In ascending order.</summary>
    public void SetDistances(params float[] all) => distances = all;

    public void SetReference(Transform moving) => reference = moving;

    public int BandOf(int sphere)
    {
        float far = Vector3.Distance(reference is { IsGone: false } ? reference.Position : Vector3.Zero, spheres[sphere].Center) - spheres[sphere].Radius;
        int band = 0;
        while (band < distances.Length && far > distances[band]) band++;
        return band;
    }

    /// <summary>Writes the numbers of the spheres in a band, from a place on, and tells how many there were.</summary>
    public int Indices(int band, int[] result, int first = 0)
    {
        if (!Enabled) return 0;
        int found = 0;
        for (int i = 0; i < Count && first + found < result.Length; i++)
            if (BandOf(i) == band) result[first + found++] = i;
        return found;
    }

    public void Dispose()
    {
        watched.Remove(this);
        (spheres, Count, Enabled) = ([], 0, false);
    }

    internal static void Step()
    {
        for (int i = 0; i < watched.Count; i++) watched[i].Tell();
    }

    private void Tell()
    {
        if (!Enabled || BandChanged is null) return;
        if (bands.Length < Count)
        {
            int known = bands.Length;
            Array.Resize(ref bands, Count);
            Array.Fill(bands, -1, known, Count - known);
        }
        for (int i = 0; i < Count; i++)
        {
            int band = BandOf(i);
            if (band == bands[i]) continue;
            bands[i] = band;
            Guard.Raise(BandChanged, i, band);
        }
    }
}
