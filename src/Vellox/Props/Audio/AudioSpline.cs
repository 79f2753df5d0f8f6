using Kestry.Characters;
using Kestry.Core;
using Kestry.Splines;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>A sound along a line, such as that of the surf: it comes from wherever the line is nearest to the friend.</summary>
public sealed class AudioSpline : Component
{
    [Authored] private SplineBehaviour? _spline = null;
    [Authored] private int _splinePointsCount = 20;
    /// <summary>Otherwise it faces the way back.</summary>
    [Authored] private bool _towardsNextPoint = false;
    [Authored] private AudioSource3DHandler? _source3DHandler = null;

    protected override void Update()
    {
        if (_spline == null || _source3DHandler == null || _spline.ControlPointCount == 0 || _splinePointsCount < 2) return;
        if (CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject is not { } friend) return;
        int nearest = 0;
        float least = float.MaxValue;
        for (int i = 0; i < _splinePointsCount; i++)
        {
            float distance = Vector3.DistanceSquared(At(i), friend.Transform.Position);
            if (distance < least) (least, nearest) = (distance, i);
        }
        var place = At(nearest);
        var way = At(nearest + 1 < _splinePointsCount ? nearest + 1 : nearest - 1) - place;
        _source3DHandler.Transform.Position = place;
        if (way != Vector3.Zero) _source3DHandler.Transform.LookAlong(_towardsNextPoint ? way : way * new Vector3(-1, 1, -1));
    }

    private Vector3 At(int index) => _spline!.GetPoint((float)index / _splinePointsCount).Position;
}
