using Kestry.Extensions;

namespace Kestry.Utilities;

/// <summary>
/// Replaces the shader and colour of an object and its children. Does so again whenever the object's material has
/// changed.
/// </summary>
/// <remarks>Not used by this app.</remarks>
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
        if (_renderer == null || _renderer.Material is not { } material) return;
        if (material.Shader.Name != NewShaderName || material.Color != MainColor) Switch();
    }

    private void Switch()
    {
        Object.ReplaceShader(Shader.Find(OriginalShaderName), Shader.Find(NewShaderName));
        Object.ChangeShaderMainColor(MainColor);
    }
}
