using Kestry.Extensions;

namespace Kestry.Utilities;

/// <summary>Draws a thing and all below it with another shader and colour, and sees to it that it stays so.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class ShaderSwitcher : Component
{
    [Authored] public string OriginalShaderName = "";
    [Authored] public string NewShaderName = "";
    [Authored] public Color MainColor = Color.White;
    private Renderer? _renderer;

    protected override void OnStart()
    {
        _renderer = Get<Renderer>();
        Switch();
    }

    protected override void LateUpdate()
    {
        if (_renderer != null && _renderer.Material is { } material && (material.Shader.Name != NewShaderName || material.Color != MainColor)) Switch();
    }

    private void Switch()
    {
        Object.ReplaceShader(Shader.Find(OriginalShaderName), Shader.Find(NewShaderName));
        Object.ChangeShaderMainColor(MainColor);
    }
}
