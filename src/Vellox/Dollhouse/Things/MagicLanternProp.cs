namespace Kestry.Vellox.Props;

/// <summary>
/// Projects pictures onto the walls, where they swim around the room as long as this component is enabled.
/// </summary>
public sealed class MagicLanternProp : Component
{
    private const float DegreesPerSecond = 14, MaxWallDistance = 12, OriginOffset = 2.5f, PictureOffset = 0.14f;

    private static readonly int s_walls = Layers.Mask(["PaintTarget"]);

    [Authored] private List<Transform> _pictures = [];

    private float _heading;

    protected override void OnDisabled()
    {
        foreach (var picture in _pictures) picture.Object.SetActive(false);
    }

    /// <remarks>
    /// The projected pictures appear where rays hit the walls. The rays start closer to the camera than the lantern.
    /// If they started at the lantern, a lantern near a wall would project all pictures onto the same spot.
    /// </remarks>
    protected override void Update()
    {
        _heading += DegreesPerSecond * Clock.Delta;
        for (int i = 0; i < _pictures.Count; i++)
        {
            float angle = (_heading + i * 360f / _pictures.Count) * Maths.ToRadians;
            var origin = Transform.Position.WithY(1) - new Vector3(0, 0, OriginOffset);
            var ray = new Ray(origin, new(MathF.Sin(angle), 0, MathF.Cos(angle)));
            bool isVisible = Physics.Raycast(ray, out var wall, MaxWallDistance, s_walls);
            _pictures[i].Object.SetActive(isVisible);
            if (!isVisible) continue;
            float height = 1.25f + i * 2 % 3 * 0.42f + 0.08f * MathF.Sin(_heading * 0.09f + i);
            _pictures[i].Position = wall.Point.WithY(height) + wall.Normal * PictureOffset;
            _pictures[i].LookAlong(wall.Normal);
        }
    }
}
