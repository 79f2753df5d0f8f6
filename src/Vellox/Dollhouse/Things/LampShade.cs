namespace Kestry.Vellox.Props;

/// <summary>What shines of a lamp. While this is off, it is paper with nothing behind it.</summary>
public sealed class LampShade : Component
{
    private const float Glowing = 4, Paper = 2;              // as the models name their surfaces

    private readonly List<(MeshFilter Part, Mesh Lit, Mesh Dark)> _shining = [];

    protected override void OnEnabled()
    {
        foreach (var (part, lit, _) in _shining) part.SharedMesh = lit;
    }

    protected override void OnDisabled()
    {
        if (!Object.ActiveInHierarchy) return;               // it is gone, and not off
        if (_shining.Count == 0) FindParts();
        foreach (var (part, _, dark) in _shining) part.SharedMesh = dark;
    }

    private void FindParts()
    {
        foreach (var part in Object.AllInChildren<MeshFilter>())
        {
            if (part.SharedMesh is not { } lit || !Array.Exists(lit.Uv2, static surface => surface.X == Glowing)) continue;
            var dark = Objects.Copy(lit);
            dark.Uv2 = Array.ConvertAll(lit.Uv2, static surface => surface.X == Glowing ? surface with { X = Paper } : surface);
            _shining.Add((part, lit, dark));
        }
    }

    protected override void OnDestroyed()
    {
        foreach (var (_, _, dark) in _shining) Objects.Destroy(dark);
    }
}
