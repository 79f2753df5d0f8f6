namespace Kestry.Vellox.WorldMap;

/// <summary>Scales its object down if the screen is too narrow for it.</summary>
public sealed class FitsWidth : Component
{
    /// <summary>The width that the object needs at its normal scale, in UI units.</summary>
    [Authored] private float _width = 1;

    protected override void OnEnabled() => Fit();
    protected override void OnRectChanged() => Fit();

    private void Fit()
    {
        float scale = Math.Min(1, ((LayoutRect)Transform).Size.X / _width);
        Transform.LocalScale = new(scale, scale, 1);
    }
}
