using Kestry.Characters;
using Kestry.Core;
using Kestry.Splines;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>Plays a sound along a spline, such as the surf along a beach.</summary>
/// <remarks>The source is always at the point nearest to the player character.</remarks>
public sealed class AudioSpline : Component
{
    [Authored] private SplineBehaviour? _spline = null;
    [Authored] private int _splinePointsCount = 20;
    /// <summary>If true, the source faces the next point of the spline, otherwise the opposite direction.</summary>
    [Authored] private bool _towardsNextPoint = false;
    [Authored] private AudioSource3DHandler? _source3DHandler = null;

    protected override void Update()
    {
        if (_spline == null || _source3DHandler == null) return;
        if (_spline.ControlPointCount == 0 || _splinePointsCount < 2) return;
        if (CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject is not { } character) return;
        int nearest = 0;
        float minDistance = float.MaxValue;
        for (int i = 0; i < _splinePointsCount; i++)
        {
            float distance = Vector3.DistanceSquared(PointAt(i), character.Transform.Position);
            if (distance < minDistance) (minDistance, nearest) = (distance, i);
        }
        var position = PointAt(nearest);
        var direction = PointAt(nearest + 1 < _splinePointsCount ? nearest + 1 : nearest - 1) - position;
        _source3DHandler.Transform.Position = position;
        if (direction != Vector3.Zero)
            _source3DHandler.Transform.LookAlong(_towardsNextPoint ? direction : direction * new Vector3(-1, 1, -1));
    }

    private Vector3 PointAt(int index) => _spline!.GetPoint((float)index / _splinePointsCount).Position;
}
