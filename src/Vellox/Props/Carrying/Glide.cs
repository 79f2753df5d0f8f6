namespace Kestry.Vellox.Props;

/// <summary>
/// Lets the visible parts of a prop follow smoothly when the prop itself jumps, for example from the floor onto a
/// table.
/// </summary>
/// <remarks>
/// Only the model glides. The prop is at its new position immediately, so code that checks or saves positions is not
/// affected. Unlike <see cref="TransformTweens.GlideFrom"/>, this also turns the model, and the colliders don't glide.
/// </remarks>
internal sealed class Glide(Transform model)
{
    private const float Speed = 5, TurnSpeed = 600;          // metres and degrees per second
    private const float MinSeconds = 0.12f, MaxSeconds = 0.5f;

    private readonly Vector3 _position = model.LocalPosition;
    private readonly Quaternion _rotation = model.LocalRotation;
    // Where the model is drawn, relative to the prop: when the glide started, and now. The offsets are in world space.
    private Vector3 _startOffset, _offset;
    private Quaternion _startTurn, _turn = Quaternion.Identity;
    private double _startTime, _endTime;

    /// <summary>Where the model is drawn, relative to the end of the glide, in world space.</summary>
    public Vector3 Offset => _offset;

    /// <summary>Returns how long an object should glide, in seconds.</summary>
    /// <param name="angle">In degrees, if the object also turns.</param>
    public static float GetDuration(float distance, float angle = 0) =>
        Math.Clamp(Math.Max(distance / Speed, angle / TurnSpeed), MinSeconds, MaxSeconds);

    /// <summary>Call this after a jump.</summary>
    /// <param name="back">From the new position of the prop to the previous one.</param>
    /// <param name="turnBack">From the new rotation of the prop to the previous one.</param>
    public void Start(Vector3 back, Quaternion turnBack)
    {
        (_startOffset, _startTurn, _startTime) = (_offset + back, turnBack * _turn, Clock.Time);
        _endTime = _startTime + GetDuration(_startOffset.Length(), Maths.Angle(_startTurn, Quaternion.Identity));
        Update();
    }

    /// <remarks>
    /// The result depends on the time only. So a lamp stays on a gliding table, whichever of them is updated first.
    /// </remarks>
    public void Update()
    {
        if (_endTime == 0) return;
        float progress = Ease.OutQuad.At((float)((Clock.Time - _startTime) / (_endTime - _startTime)));
        (_offset, _turn) = (_startOffset * (1 - progress), Quaternion.Slerp(_startTurn, Quaternion.Identity, progress));
        model.LocalPosition = _position + model.Parent!.DirectionToLocal(_offset);
        model.LocalRotation = _turn * _rotation;
        if (progress == 1) _endTime = 0;
    }
}
