namespace Engine;

/// <summary>Moves a camera to the live <see cref="VirtualCamera"/>.</summary>
/// <remarks>When another virtual camera becomes live, blends between their views.</remarks>
public sealed class CameraBrain : Component
{
    private const float CoastTime = 0.5f;                   // seconds in which an interrupted blend comes to a stop

    private static readonly List<CameraBrain> s_all = [];

    private View _shown;                                    // the current view
    private bool _hasShown;
    private View _lastLiveView;                             // of the live camera in the last frame, without the blend

    // The current blend
    /// <summary>The camera that the blend starts from. It keeps following its target.</summary>
    private VirtualCamera? _outgoing;
    /// <summary>Moves with the outgoing camera until that is destroyed.</summary>
    private View _blendStart;

    // The blend that the current one has interrupted
    /// <summary>How much its start differed from the view of the outgoing camera.</summary>
    private View _interruptedOffset;
    private float _interruptedProgress;                     // when it was interrupted
    private float _interruptedSpeed;                        // by which its progress was increasing per second

    private readonly record struct View(Vector3 Position, Quaternion Rotation, float FieldOfView);

    static CameraBrain() => Statics.Resetting += s_all.Clear;

    /// <summary>The camera to move. By default the one on the same object.</summary>
    [Authored] public Camera? Output { get; set; }
    [Authored] public CameraBlend DefaultBlend { get; set; } = new();

    public VirtualCamera? Live { get; private set; }
    public bool IsLive(VirtualCamera camera) => ReferenceEquals(Live, camera);

    /// <summary>The blend in progress, or null. It begins in the same frame in which the live camera changes.</summary>
    public CameraBlend? ActiveBlend { get; private set; }

    protected internal override void OnEnabled()
    {
        if (IsMissing(Output)) Output = Get<Camera>();
        s_all.Add(this);
    }

    /// <summary>
    /// Forgets the current view, so that enabling this component again cuts to the live camera without a blend.
    /// </summary>
    protected internal override void OnDisabled()
    {
        s_all.Remove(this);
        Live = _outgoing = null;
        _hasShown = false;
        ActiveBlend = null;
    }

    internal static void StepAll()
    {
        for (int i = 0; i < s_all.Count; i++) s_all[i].Step();
    }

    private void Step()
    {
        if (IsMissing(Output)) return;
        var wanted = VirtualCamera.Highest();
        if (wanted is null)
        {
            // The last view stays on the screen. The blend to the next camera starts from it.
            Live = null;
            ActiveBlend = null;
            return;
        }
        if (!ReferenceEquals(wanted, Live)) SwitchTo(wanted);
        var view = _lastLiveView = ViewOf(wanted);
        if (ActiveBlend is { } blend)
        {
            blend.Elapsed += Clock.Delta;
            if (blend.Elapsed >= blend.Duration) ActiveBlend = null;
            else view = Interpolate(GetBlendStart(), view, blend.Progress);
        }
        _shown = view;
        _hasShown = true;
        Output.Transform.Place(view.Position, view.Rotation);
        Output.FieldOfView = view.FieldOfView;
    }

    private void SwitchTo(VirtualCamera to)
    {
        _outgoing = Live;
        Live = to;
        if (!_hasShown || DefaultBlend.Duration <= 0)
        {
            ActiveBlend = null;
            return;
        }
        _interruptedOffset = new(default, Quaternion.Identity, 0);
        _interruptedProgress = _interruptedSpeed = 0;
        if (ActiveBlend is { } interrupted)
        {
            // The outgoing camera has already moved in this frame. Measured from its new view, the offset would undo
            // this, and the picture would stand still for a frame.
            var old = _lastLiveView;
            _interruptedOffset = new(
                _blendStart.Position - old.Position,
                Quaternion.Normalize(_blendStart.Rotation * Quaternion.Conjugate(old.Rotation)),
                _blendStart.FieldOfView - old.FieldOfView);
            _interruptedProgress = interrupted.Progress;
            _interruptedSpeed = interrupted.Speed;
        }
        ActiveBlend = new() { Duration = DefaultBlend.Duration, Ease = DefaultBlend.Ease };
        _blendStart = _shown;
    }

    /// <summary>
    /// Returns the view from which the blend starts. It keeps moving with the outgoing camera. If the blend has
    /// interrupted another one, that one coasts to a stop, so that the picture does not stop abruptly.
    /// </summary>
    private View GetBlendStart()
    {
        if (IsMissing(_outgoing)) return _blendStart;
        // A disabled camera no longer moves by itself. Without this step, the picture would stop abruptly at the start
        // of the blend.
        if (!_outgoing.IsActiveAndEnabled) _outgoing.Step();
        var now = ViewOf(_outgoing);
        float time = ActiveBlend!.Elapsed;
        float speedFactor = Math.Max(0, 1 - time / CoastTime);
        float left = 1 - _interruptedProgress - _interruptedSpeed * time * speedFactor * speedFactor;
        var turn = Quaternion.Slerp(Quaternion.Identity, _interruptedOffset.Rotation, left);
        _blendStart = new(
            now.Position + _interruptedOffset.Position * left,
            Quaternion.Normalize(turn * now.Rotation),
            now.FieldOfView + _interruptedOffset.FieldOfView * left);
        return _blendStart;
    }

    private static View ViewOf(VirtualCamera camera) =>
        new(camera.Transform.VisualPosition, camera.Transform.VisualRotation, camera.FieldOfView);

    private static View Interpolate(View a, View b, float fraction) => new(
        Vector3.Lerp(a.Position, b.Position, fraction),
        Quaternion.Slerp(a.Rotation, b.Rotation, fraction),
        a.FieldOfView + (b.FieldOfView - a.FieldOfView) * fraction);
}

/// <summary>Duration in seconds and easing of the blend from one camera to the next.</summary>
public sealed class CameraBlend
{
    [Authored] public float Duration { get; set; } = 1;
    [Authored] public Ease Ease { get; set; } = Ease.InOutSine;
    /// <summary>Seconds since the blend began.</summary>
    public float Elapsed { get; internal set; }

    /// <summary>From 0 to 1, with the easing applied.</summary>
    internal float Progress => ProgressAt(Elapsed);
    /// <summary>By how much the progress increases per second at the moment.</summary>
    internal float Speed => (ProgressAt(Elapsed + 0.01f) - Progress) / 0.01f;

    private float ProgressAt(float seconds) => Ease.At(Math.Min(1, seconds / Duration));
}
