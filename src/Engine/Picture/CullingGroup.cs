namespace Engine;

public record struct BoundingSphere(Vector3 Center, float Radius);

/// <summary>Sorts spheres into bands by the distance of their surface from a reference point.</summary>
/// <remarks>
/// Band 0 ends at the first distance that was passed to <see cref="SetDistances"/>, band 1 at the second, and so on.
/// Spheres beyond the last distance belong to one more band.
/// </remarks>
public sealed class CullingGroup : IDisposable
{
    private static readonly List<CullingGroup> s_groupsWithCamera = [];

    private BoundingSphere[] _spheres = [];
    private float[] _distances = [];
    private int[] _bands = [];
    private Transform? _reference;

    static CullingGroup() => Statics.Resetting += s_groupsWithCamera.Clear;

    public bool Enabled { get; set; } = true;

    /// <summary><see cref="BandChanged"/> is only raised while a camera is set.</summary>
    public Camera? TargetCamera
    {
        get;
        set
        {
            field = value;
            s_groupsWithCamera.Remove(this);
            if (value is not null) s_groupsWithCamera.Add(this);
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
        _spheres = all;
        Count = Math.Min(count, all.Length);
    }

    public int Count { get; set; }

    /// <summary>Divides the distances from the reference point into bands.</summary>
    /// <remarks>Each value is the distance at which a band ends, in ascending order.</remarks>
    public void SetDistances(params float[] all) => _distances = all;

    public void SetReference(Transform transform) => _reference = transform;

    public int BandOf(int sphere)
    {
        var reference = _reference is { IsGone: false } ? _reference.Position : Vector3.Zero;
        float distance = Vector3.Distance(reference, _spheres[sphere].Center) - _spheres[sphere].Radius;
        int band = 0;
        while (band < _distances.Length && distance > _distances[band]) band++;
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
        s_groupsWithCamera.Remove(this);
        (_spheres, Count, Enabled) = ([], 0, false);
    }

    internal static void Step()
    {
        for (int i = 0; i < s_groupsWithCamera.Count; i++) s_groupsWithCamera[i].RaiseBandChanges();
    }

    private void RaiseBandChanges()
    {
        if (!Enabled || BandChanged is null) return;
        if (_bands.Length < Count)
        {
            int oldLength = _bands.Length;
            Array.Resize(ref _bands, Count);
            Array.Fill(_bands, -1, oldLength, Count - oldLength);
        }
        for (int i = 0; i < Count; i++)
        {
            int band = BandOf(i);
            if (band == _bands[i]) continue;
            _bands[i] = band;
            Guard.Raise(BandChanged, i, band);
        }
    }
}
