namespace Kestry.UI.Components.Scaling;

/// <summary>Gives a flat mesh the aspect ratio of its texture by shrinking one of its sides.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ScaleToRatio : Component
{
    protected override void OnStart()
    {
        if (Get<Renderer>() is not { SharedMaterial.MainTexture: { } texture } || texture == null) return;
        var scale = Transform.LocalScale;
        if (texture.Height < texture.Width && scale.Z >= scale.X)
            scale.Z = scale.X * texture.Height / texture.Width;
        else if (texture.Width < texture.Height && scale.X >= scale.Z)
            scale.X = scale.Z * texture.Width / texture.Height;
        Transform.LocalScale = scale;
    }
}
