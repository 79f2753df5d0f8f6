namespace Engine;

/// <summary>Shows what the live <see cref="VirtualCamera"/> sees, and leads from one to the next.</summary>
public sealed class CameraBrain : Component
{
    private static readonly List<CameraBrain> all = [];

    private VirtualCamera? left;                            // where the blend comes from; it goes on following
    private View shown, away;                               // what is on the screen, and how far that was from the left one when the blend began
    private bool hasShown;
    private View origin;                                    // where the left one was last

    private readonly record struct View(Vector3 Position, Quaternion Rotation, float FieldOfView);

    static CameraBrain() => Statics.Resetting += all.Clear;

    /// <summary>Otherwise the camera beside it.</summary>
    [Authored] public Camera? Output { get; set; }
    [Authored] public CameraBlend DefaultBlend { get; set; } = new();

    public VirtualCamera? Live { get; private set; }
    public bool IsLive(VirtualCamera camera) => ReferenceEquals(Live, camera);

    /// <summary>The one under way; it begins within the frame in which the live camera changes.</summary>
    public CameraBlend? ActiveBlend { get; private set; }

    protected internal override void OnEnabled()
    {
        if (IsMissing(Output)) Output = Get<Camera>();
        all.Add(this);
    }

    /// <summary>Switched on again it cuts to the live camera.</summary>
    protected internal override void OnDisabled()
    {
        all.Remove(this);
        Live = left = null;
        hasShown = false;
        ActiveBlend = null;
    }

    internal static void StepAll()
    {
        for (int i = 0; i < all.Count; i++) all[i].Step();
    }

    private void Step()
    {
        if (IsMissing(Output)) return;
        var wanted = VirtualCamera.Highest();
        if (wanted is null)
        {
            // The picture stays, and the next camera takes over from it.
            Live = null;
            ActiveBlend = null;
            return;
        }
        if (!ReferenceEquals(wanted, Live)) Change(wanted);
        var view = Look(wanted);
        if (ActiveBlend is { } blend)
        {
            blend.Elapsed += Clock.Delta;
            if (blend.Elapsed >= blend.Duration) ActiveBlend = null;
            else view = Between(From(), view, blend.Ease.At(blend.Elapsed / blend.Duration));
        }
        shown = view;
        hasShown = true;
        Output.Transform.Place(view.Position, view.Rotation);
        Output.FieldOfView = view.FieldOfView;
    }

    private void Change(VirtualCamera to)
    {
        left = Live;
        Live = to;
        if (!hasShown || DefaultBlend.Duration <= 0)
        {
            ActiveBlend = null;
            return;
        }
        ActiveBlend = new() { Duration = DefaultBlend.Duration, Ease = DefaultBlend.Ease };
        origin = shown;
        if (IsMissing(left)) return;
        var old = Look(left);
        away = new(shown.Position - old.Position, Quaternion.Normalize(shown.Rotation * Quaternion.Conjugate(old.Rotation)), shown.FieldOfView - old.FieldOfView);
    }

    /// <summary>
    /// The picture that is left moves on with its camera, even if that was switched off with the change: otherwise everything would halt for a moment.
    /// </summary>
    private View From()
    {
        if (IsMissing(left)) return origin;
        if (!left.IsActiveAndEnabled) left.Step();
        var now = Look(left);
        return origin = new(now.Position + away.Position, Quaternion.Normalize(away.Rotation * now.Rotation), now.FieldOfView + away.FieldOfView);
    }

    private static View Look(VirtualCamera camera) => new(camera.Transform.VisualPosition, camera.Transform.VisualRotation, camera.FieldOfView);

    private static View Between(View a, View b, float part) =>
        new(Vector3.Lerp(a.Position, b.Position, part), Quaternion.Slerp(a.Rotation, b.Rotation, part), a.FieldOfView + (b.FieldOfView - a.FieldOfView) * part);
}

/// <summary>How long the way from one camera to the next takes, and its shape.</summary>
public sealed class CameraBlend
{
    [Authored] public float Duration { get; set; } = 1;
    [Authored] public Ease Ease { get; set; } = Ease.InOutSine;
    /// <summary>Seconds since it began.</summary>
    public float Elapsed { get; internal set; }
}
