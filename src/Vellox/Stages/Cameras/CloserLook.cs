using Kestry.Core;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Cameras;

/// <summary>Who only watches for a while sees the friend from nearer by. With the next touch the whole view is there again.</summary>
public sealed class CloserLook : Component
{
    [Authored] private float _patience = 12;
    /// <summary>How much of the distance is left.</summary>
    [Authored] private float _nearest = 0.72f;
    /// <summary>Seconds on the way there, and back.</summary>
    [Authored] private float _thereDuration = 6, _backDuration = 0.9f;

    private CameraBrain? _brain;
    private Framing? _framing;
    private float _idle, _nearness;

    protected override void OnWake() => _brain = Get<CameraBrain>();
    protected override void OnDisabled() => LetGo();

    protected override void Update()
    {
        _idle = Input.TouchCount > 0 || Input.MouseHeld(0) ? 0 : _idle + Clock.Delta;
        // Who is being shown around needs the whole view: what to tap may lie at its edge.
        bool isWatching = _idle >= _patience && CoreServices.Get<IStageGuide>() is not { IsLeading: true };
        if (!isWatching && _nearness == 0) return;
        if (!ReferenceEquals(_brain?.Live?.Framing, _framing))
        {
            LetGo();
            _framing = _brain?.Live?.Framing;
        }
        _nearness = Math.Clamp(_nearness + Clock.Delta / (isWatching ? _thereDuration : -_backDuration), 0, 1);
        _framing?.Part = 1 + (_nearest - 1) * Ease.InOutSine.At(_nearness);
    }

    private void LetGo() => _framing?.Part = 1;
}
