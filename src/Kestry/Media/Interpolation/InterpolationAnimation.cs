using Kestry.Pausing;

namespace Kestry.Animations.Interpolation;

public delegate void InterpolationCompleteDelegate(SceneObject animatedObj);

/// <summary>
/// Moves an object or a camera from where it is to a place, a turn and a size. It is made, may be adjusted, is started, and ends itself. It rides on
/// an object of its own below the one that it moves.
/// </summary>
public sealed class InterpolationAnimation : Component
{
    private bool _isStarted, _isPaused;

    public InterpolationCompleteDelegate? InterpolationCompleted;
    public Vector3 NewPosition;
    /// <summary>Degrees.</summary>
    public Vector3 NewAngle;
    public Vector3 NewLocalScale;
    /// <summary>A camera's orthographic size, and its field of view.</summary>
    public float NewCameraSize;
    public float Duration;
    public InterpolationEaseInOutType EaseInOutType;
    /// <summary>Place and turn are meant as the parent sees them.</summary>
    public bool IsLocal = true;

    private SceneObject? _animatedObject;
    private Camera? _animatedCamera;
    private bool _canPause, _useUnscaledTime;
    private IEnumerator? _way;

    private float Delta => _useUnscaledTime ? Clock.UnscaledDelta : Clock.Delta;

    // ---- Making one ----

    /// <param name="canPause">It stands still while the game is paused.</param>
    public static InterpolationAnimation InterpolateObject(SceneObject animatedObj, Vector3 newPosition, Vector3 newAngle, Vector3 newScale, float duration,
        InterpolationEaseInOutType easeInOutType, InterpolationCompleteDelegate? interpolationCompleteDelegate, bool canPause, bool useUnscaleTime)
    {
        var made = New(animatedObj.Transform, newPosition, newAngle, duration, easeInOutType, interpolationCompleteDelegate, canPause);
        (made._animatedObject, made.NewLocalScale, made._useUnscaledTime) = (animatedObj, newScale, useUnscaleTime);
        return made;
    }

    public static InterpolationAnimation InterpolateCamera(Camera animatedCamera, Vector3 newPosition, Vector3 newAngle, float newSize, float duration,
        InterpolationEaseInOutType easeInOutType, InterpolationCompleteDelegate? interpolationCompleteDelegate, bool canPause)
    {
        var made = New(animatedCamera.Transform, newPosition, newAngle, duration, easeInOutType, interpolationCompleteDelegate, canPause);
        (made._animatedCamera, made.NewCameraSize) = (animatedCamera, newSize);
        return made;
    }

    private static InterpolationAnimation New(Transform animated, Vector3 position, Vector3 angle, float duration, InterpolationEaseInOutType ease, InterpolationCompleteDelegate? completed, bool canPause)
    {
        var made = Objects.New(animated.Name + "_interpolation", animated).KeepOutOfCopies().Add<InterpolationAnimation>();
        (made.NewPosition, made.NewAngle, made.Duration, made.EaseInOutType) = (position, angle, duration, ease);
        (made.InterpolationCompleted, made._canPause) = (completed, canPause);
        return made;
    }

    // ---- Its life ----

    protected override void OnWake()
    {
        if (Get<InterpolationAnimationPauseHandler>() is null) Object.Add<InterpolationAnimationPauseHandler>();
    }

    protected override void OnDestroyed() => Forget();

    /// <summary>The first time counts. On an inactive object nothing happens.</summary>
    public void StartAnimation()
    {
        if (_isStarted) return;
        _isStarted = true;
        if (!Object.ActiveInHierarchy) return;
        if (_animatedObject != null) _way = Move(_animatedObject.Transform, null);
        else if (_animatedCamera != null) _way = Move(_animatedCamera.Transform, _animatedCamera);
        _way?.MoveNext();
    }

    /// <summary>No task: what is hidden on its way goes on from there when it is seen again.</summary>
    protected override void Update() => _way?.MoveNext();

    /// <summary>What it moves stays where it is now.</summary>
    public void StopAnimation(bool callCompleteDelegate)
    {
        if (_isStarted) End(callCompleteDelegate);
    }

    public void Pause(bool paused) => _isPaused = paused && _canPause;

    private void End(bool isTold)
    {
        var (told, animated) = (InterpolationCompleted, _animatedObject ?? _animatedCamera?.Object);
        Forget();
        Objects.Destroy(Object);
        if (isTold && animated is not null) Guard.CallEach(told, listener => listener(animated));
    }

    private void Forget()
    {
        InterpolationCompleted = null;
        (_animatedObject, _animatedCamera, _way) = (null, null, null);
    }

    // ---- The way; it begins a frame later, so that its maker can still change where it leads ----

    /// <param name="camera">Its picture grows or shrinks in place of the object itself.</param>
    private IEnumerator Move(Transform moved, Camera? camera)
    {
        yield return null;
        var (position, angle, scale) = (IsLocal ? moved.LocalPosition : moved.Position, GetUniversalAngles(IsLocal ? moved.LocalEuler : moved.Euler, NewAngle), moved.LocalScale);
        var (size, view) = camera is null ? default : (camera.OrthographicSize, camera.FieldOfView);
        bool isThere = position.IsAbout(NewPosition) && angle.IsAbout(NewAngle) && (camera is null ? scale.IsAbout(NewLocalScale) : size == NewCameraSize && view == NewCameraSize);
        for (float passed = 0; _isPaused || passed < Duration && !isThere;)
        {
            if (!_isPaused)
            {
                passed += Delta;
                float ratio = GetInterpolationRatio(0, Duration, passed, EaseInOutType);
                Place(GetInterpolationVector3(position, NewPosition, ratio), GetInterpolationVector3(angle, NewAngle, ratio), GetInterpolationVector3(scale, NewLocalScale, ratio),
                    GetInterpolationFloat(size, NewCameraSize, ratio), GetInterpolationFloat(view, NewCameraSize, ratio));
            }
            yield return null;
        }
        Place(NewPosition, NewAngle, NewLocalScale, NewCameraSize, NewCameraSize);
        End(isTold: true);

        void Place(Vector3 position, Vector3 angle, Vector3 scale, float size, float view)
        {
            if (IsLocal) (moved.LocalPosition, moved.LocalEuler) = (position, angle);
            else (moved.Position, moved.Euler) = (position, angle);
            if (camera is null) moved.LocalScale = scale;
            else (camera.OrthographicSize, camera.FieldOfView) = (size, view);
        }
    }

    // ---- Sums ----

    /// <summary>How much of the way is done, 0 to 1.</summary>
    public static float GetInterpolationRatio(float start, float end, float current, InterpolationEaseInOutType ease)
    {
        float x = Math.Clamp((current - start) / (Math.Max(start, end) - start), 0, 1);
        return ease switch
        {
            InterpolationEaseInOutType.Quad => 0.5f - 0.5f * MathF.Cos(MathF.PI * x),
            InterpolationEaseInOutType.Expo => x * x,
            InterpolationEaseInOutType.Cubique => x * x * x,
            InterpolationEaseInOutType.QuadEaseOut => 2 * x - x * x,
            _ => x
        };
    }

    public static float GetInterpolationFloat(float oldValue, float newValue, float ratio) => Maths.Lerp(oldValue, newValue, ratio);
    public static Vector3 GetInterpolationVector3(Vector3 oldValue, Vector3 newValue, float ratio) => Maths.Lerp(oldValue, newValue, ratio);

    public static float GetUniversalAngle(float angle) => angle < 0 ? angle + 360 : angle > 360 ? angle - 360 : angle;
    public static Vector3 GetUniversalAngles(Vector3 angles) => new(GetUniversalAngle(angles.X), GetUniversalAngle(angles.Y), GetUniversalAngle(angles.Z));

    /// <summary>The same angle, written so that the way to the other one is the short one.</summary>
    public static float GetUniversalAngle(float angle, float other)
    {
        float folded = GetUniversalAngle(angle);
        return Math.Abs(folded - other) <= 180 ? folded : folded + 360 * MathF.Round((other - folded) / 360);
    }

    public static Vector3 GetUniversalAngles(Vector3 angles, Vector3 other) =>
        new(GetUniversalAngle(angles.X, other.X), GetUniversalAngle(angles.Y, other.Y), GetUniversalAngle(angles.Z, other.Z));
}

/// <summary>Has the interpolation beside it stand still while the game is paused.</summary>
public sealed class InterpolationAnimationPauseHandler : PausableBehaviour
{
    protected override void OnPaused() => Get<InterpolationAnimation>()?.Pause(true);
    protected override void OnResumed() => Get<InterpolationAnimation>()?.Pause(false);
}
