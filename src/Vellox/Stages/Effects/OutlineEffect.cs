using Kestry.Extensions;

namespace Kestry.Vellox.Rendering;

/// <summary>
/// One of the meshes around which an <see cref="OutlineEffect"/> draws an outline, and the component that renders this
/// mesh.
/// </summary>
[Known]
public sealed class OutlineRenderer
{
    [Authored] private MeshFilter? _meshFilter = null;
    [Authored] private MeshRenderer? _meshRenderer = null;

    public MeshFilter? MeshFilter { get => _meshFilter; set => _meshFilter = value; }
    public MeshRenderer? MeshRenderer { get => _meshRenderer; set => _meshRenderer = value; }

    /// <summary>Null if there is no mesh, or if it has been destroyed.</summary>
    internal Mesh? Mesh => _meshFilter.OrNull()?.SharedMesh.OrNull();
}

/// <summary>Draws an outline around an object.</summary>
/// <remarks>If there are several colours, the outline fades from one to the next in an endless loop.</remarks>
public sealed class OutlineEffect : Component
{
    [Authored] private List<OutlineRenderer> _renderers = [];
    [Authored] private Material? _outlineFillMaterial = null;
    [Authored] private Material? _outlineMaskMaterial = null;
    [Authored] private List<Color> _colors = [];
    /// <summary>Seconds from one colour to the next.</summary>
    [Authored] private float _colorShiftDuration = 1;

    private readonly HashSet<Mesh> _appliedOutlineMeshes = [];
    private Tween? _colorShift;
    private bool _isEnabled;

    private Material[] OutlineMaterials => [.. new[] { _outlineFillMaterial, _outlineMaskMaterial }.OfType<Material>()];

    protected override void OnStart()
    {
        // The shader of the outline reads from Uv4 in which direction each vertex has to be moved.
        foreach (var part in _renderers)
            if (part.Mesh is { } mesh && _appliedOutlineMeshes.Add(mesh) && mesh.Uv4.Length != mesh.VertexCount)
                mesh.Uv4 = CreateSmoothedNormals(mesh);
        if (_colors.Count > 0) return;
        _colors.Add(Color.White);
        SetFillColor(Color.White);
    }

    protected override void OnDestroyed() => _colorShift?.Kill();

    /// <summary>Shows or hides the outline.</summary>
    public void SetStatus(bool isEnabled)
    {
        if (_isEnabled == isEnabled) return;
        _isEnabled = isEnabled;
        foreach (var part in _renderers)
        {
            if (part.Mesh is null || part.MeshRenderer.OrNull() is not { } renderer) continue;
            if (isEnabled) renderer.AddSharedMaterials(OutlineMaterials);
            else if (renderer.SharedMaterials.Length > 1) renderer.RemoveSharedMaterials(OutlineMaterials);
        }
        _colorShift?.Kill();
        if (isEnabled) ShowColors();
    }

    public void SetColors(List<Color> colors)
    {
        if (colors is not { Count: > 0 })
            throw new ArgumentException("The list of colors can't be null or empty.", nameof(colors));
        _colorShift?.Kill();
        _colors = colors;
        if (colors.Count < 2 || _isEnabled) ShowColors();
    }

    private void ShowColors()
    {
        if (_colors.Count < 2) SetFillColor(_colors.Count == 0 ? Color.White : _colors[0]);
        else StartColorShift();
    }

    private void StartColorShift()
    {
        if (_outlineFillMaterial == null) return;
        SetFillColor(_colors[0]);
        var shift = new Sequence();
        for (int i = 1; i <= _colors.Count; i++)
            shift.Append(_outlineFillMaterial.ColorTo(_colors[i % _colors.Count], _colorShiftDuration));
        _colorShift = shift.Loops(-1);
    }

    private void SetFillColor(Color color)
    {
        if (_outlineFillMaterial != null) _outlineFillMaterial.Color = color;
    }

    /// <summary>
    /// Returns the directions in which the outline expands. All vertices at the same position share one direction,
    /// because the outline would have gaps at sharp edges otherwise.
    /// </summary>
    private static Vector3[] CreateSmoothedNormals(Mesh mesh)
    {
        var sums = new Dictionary<Vector3, (Vector3 Sum, int Count)>();
        for (int i = 0; i < mesh.VertexCount; i++)
        {
            var (sum, count) = sums.GetValueOrDefault(mesh.Vertices[i]);
            sums[mesh.Vertices[i]] = (sum + mesh.Normals[i], count + 1);
        }
        var smoothed = (Vector3[])mesh.Normals.Clone();
        for (int i = 0; i < smoothed.Length; i++)
            if (sums[mesh.Vertices[i]] is { Count: > 1, Sum: var sum }) smoothed[i] = sum.Normalized();
        return smoothed;
    }
}
