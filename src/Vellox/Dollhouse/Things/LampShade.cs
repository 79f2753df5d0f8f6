namespace Kestry.Vellox.Props;

/// <summary>The glowing parts of a lamp.</summary>
/// <remarks>While this component is disabled, they look like paper without a light behind it.</remarks>
public sealed class LampShade : Component
{
    private const float Glowing = 4, Paper = 2;              // surface types in the second UV channel of the models

    private readonly List<(MeshFilter Part, Mesh Lit, Mesh Dark)> _glowingParts = [];

    protected override void OnEnabled()
    {
        foreach (var (part, lit, _) in _glowingParts) part.SharedMesh = lit;
    }

    protected override void OnDisabled()
    {
        if (!Object.ActiveInHierarchy) return;               // the lamp was hidden or removed, not switched off
        if (_glowingParts.Count == 0) FindParts();
        foreach (var (part, _, dark) in _glowingParts) part.SharedMesh = dark;
    }

    private void FindParts()
    {
        foreach (var part in Object.AllInChildren<MeshFilter>())
        {
            if (part.SharedMesh is not { } lit || !Array.Exists(lit.Uv2, static surface => surface.X == Glowing))
                continue;
            var dark = Objects.Copy(lit);
            dark.Uv2 = Array.ConvertAll(
                lit.Uv2,
                static surface => surface.X == Glowing ? surface with { X = Paper } : surface);
            _glowingParts.Add((part, lit, dark));
        }
    }

    protected override void OnDestroyed()
    {
        foreach (var (_, _, dark) in _glowingParts) Objects.Destroy(dark);
    }
}
