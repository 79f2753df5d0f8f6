namespace Kestry.Colors;

/// <summary>
/// Sets a colour ramp on a copy of the renderer's material. Disabling the component restores the original material;
/// enabling it again does not bring the ramp back.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class DynamicColorRamp : Component
{
    [Authored] private ColorRampResource? _resource = null;
    [Authored] private string _texturePropertyName = "_RampTex";
    [Authored] private Renderer? _renderer = null;
    private Material? _newMaterial, _sourceMaterial;

    public ColorRampResource? Resource => _resource;
    public Texture? Texture => GetTexture(_resource);

    public static Texture? GetTexture(ColorRampResource? resource) => resource != null ? resource.GetTexture() : null;

    public void Initialize()
    {
        if (_renderer == null) _renderer = Get<Renderer>();
    }

    public void UpdateMaterial()
    {
        if (Enabled && _renderer != null && !string.IsNullOrEmpty(_texturePropertyName))
            SetMaterialTexture(_renderer, _texturePropertyName, Texture);
    }

    public void SetMaterialTexture(Renderer? targetRenderer, string propertyName, Texture? texture)
    {
        if (targetRenderer == null) return;
        if (_newMaterial == null)
        {
            _sourceMaterial = targetRenderer.Material;
            if (_sourceMaterial == null) return;
            targetRenderer.Material = _newMaterial = _sourceMaterial.Copy();
        }
        _newMaterial.Set(propertyName, texture);
    }

    protected override void OnWake()
    {
        Initialize();
        UpdateMaterial();
    }

    protected override void OnDisabled()
    {
        if (_renderer == null || _sourceMaterial == null || _renderer.Material == _sourceMaterial) return;
        _renderer.Material = _sourceMaterial;
        _sourceMaterial = _newMaterial = null;
    }
}
