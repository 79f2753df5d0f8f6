namespace Engine;

public record struct BoundingSphere(Vector3 Center, float Radius);

/// <summary>Sorts spheres into bands by the distance of their surface from a reference point.</summary>
/// <remarks>
/// Band 0 ends at the first distance that was passed to <see cref="SetDistances"/>, band 1 at the second, and so on.
/// Spheres beyond the last distance belong to one more band.
/// </remarks>
public sealed class CullingGroup : IDisposable
{
    private static readonly List<CullingGroup> groupsWithCamera = [];

    private BoundingSphere[] spheres = [];
    private float[] distances = [];
    private int[] bands = [];
    private Transform? reference;

    static CullingGroup() => Statics.Resetting += groupsWithCamera.Clear;

    public bool Enabled { get; set; } = true;

    /// <summary><see cref="BandChanged"/> is only raised while a camera is set.</summary>
    public Camera? TargetCamera
    {
        get;
        set
        {
            field = value;
            groupsWithCamera.Remove(this);
            if (value is not null) groupsWithCamera.Add(this);
        }
    }

    /// <summary>
    /// Raised when a sphere changes to another band (range of distances). Passes the index of the sphere and the index
    /// of the new band.
    /// </summary>
    /// <remarks>Also raised for each sphere when its band is determined for the first time.</remarks>
    public event Action<int, int>? BandChanged;

    /// <summary>Sets the spheres. The array is not copied, so the caller can update them at any time.</summary>
    public void SetSpheres(BoundingSphere[] all, int count)
    {
        spheres = all;
        Count = Math.Min(count, all.Length);
    }

    public int Count { get; set; }

    /// <summary>Divides the distances from the reference point into bands.</summary>
    /// <remarks>Each value is the distance at which a band ends, in ascending order.</remarks>
    public void SetDistances(params float[] all) => distances = all;

    public void SetReference(Transform transform) => reference = transform;

    public int BandOf(int sphere)
    {
        float distance = Vector3.Distance(reference is { IsGone: false } ? reference.Position : Vector3.Zero, spheres[sphere].Center) - spheres[sphere].Radius;
        int band = 0;
        while (band < distances.Length && distance > distances[band]) band++;
        return band;
    }

    /// <summary>
    /// Finds the spheres in a band (range of distances). Writes their indices to an array, beginning at
    /// <paramref name="first"/>, and returns their number.
    /// </summary>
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
        groupsWithCamera.Remove(this);
        (spheres, Count, Enabled) = ([], 0, false);
    }

    internal static void Step()
    {
        for (int i = 0; i < groupsWithCamera.Count; i++) groupsWithCamera[i].RaiseBandChanges();
    }

    private void RaiseBandChanges()
    {
        if (!Enabled || BandChanged is null) return;
        if (bands.Length < Count)
        {
            int oldLength = bands.Length;
            Array.Resize(ref bands, Count);
            Array.Fill(bands, -1, oldLength, Count - oldLength);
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
