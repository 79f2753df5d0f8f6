namespace Kestry.Vellox.Props;

/// <summary>While it is on, its pictures swim over the walls around it.</summary>
public sealed class MagicLanternProp : Component
{
    private const float DegreesPerSecond = 14, Farthest = 12, Before = 2.5f, Depth = 0.14f;

    private static readonly int _walls = Layers.Mask(["PaintTarget"]);

    [Authored] private List<Transform> _pictures = [];

    private float _heading;

    protected override void OnDisabled()
    {
        foreach (var picture in _pictures) picture.Object.SetActive(false);
    }

    /// <summary>As if it stood a little nearer to the viewer, or before a wall all of them would be in one place.</summary>
    protected override void Update()
    {
        _heading += DegreesPerSecond * Clock.Delta;
        for (int i = 0; i < _pictures.Count; i++)
        {
            float angle = (_heading + i * 360f / _pictures.Count) * Maths.ToRadians;
            var ray = new Ray(Transform.Position.WithY(1) - new Vector3(0, 0, Before), new(MathF.Sin(angle), 0, MathF.Cos(angle)));
            bool isSeen = Physics.Raycast(ray, out var wall, Farthest, _walls);
            _pictures[i].Object.SetActive(isSeen);
            if (!isSeen) continue;
            // Each has a height of its own, and bobs.
            _pictures[i].Position = wall.Point.WithY(1.25f + i * 2 % 3 * 0.42f + 0.08f * MathF.Sin(_heading * 0.09f + i)) + wall.Normal * Depth;
            _pictures[i].LookAlong(wall.Normal);
        }
    }
}
