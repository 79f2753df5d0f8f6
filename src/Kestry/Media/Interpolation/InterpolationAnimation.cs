using Kestry.Pausing;

namespace Kestry.Animations.Interpolation;

public delegate void InterpolationCompleteDelegate(SceneObject animatedObj);

/// <summary>
/// Moves an object or a camera to a new position, rotation and size. The fields can be changed until
/// <see cref="StartAnimation"/> is called.
/// </summary>
/// <remarks>
/// Each animation creates a temporary child of the animated object for this component, and destroys the child at the
/// end.
/// </remarks>
public sealed class InterpolationAnimation : Component
{
    private bool _isStarted, _isPaused;

    public InterpolationCompleteDelegate? InterpolationCompleted;
    public Vector3 NewPosition;
    /// <summary>In degrees.</summary>
    public Vector3 NewAngle;
    public Vector3 NewLocalScale;
    /// <summary>For a camera: the new value of both its orthographic size and its field of view.</summary>
    public float NewCameraSize;
    public float Duration;
    public InterpolationEaseInOutType EaseInOutType;
    /// <summary>True if position and rotation are relative to the parent; false if they are in world space.</summary>
    public bool IsLocal = true;

    private SceneObject? _animatedObject;
    private Camera? _animatedCamera;
    private bool _canPause, _useUnscaledTime;
    private IEnumerator? _movement;

    private float Delta => _useUnscaledTime ? Clock.UnscaledDelta : Clock.Delta;

    // ---- Creation ----

    /// <param name="canPause">Pauses the animation together with the game.</param>
    public static InterpolationAnimation InterpolateObject(
        SceneObject animatedObj,
        Vector3 newPosition,
        Vector3 newAngle,
        Vector3 newScale,
        float duration,
        InterpolationEaseInOutType easeInOutType,
        InterpolationCompleteDelegate? interpolationCompleteDelegate,
        bool canPause,
        bool useUnscaleTime)
    {
        var animation = New(
            animatedObj.Transform,
            newPosition,
            newAngle,
            duration,
            easeInOutType,
            interpolationCompleteDelegate,
            canPause);
        animation._animatedObject = animatedObj;
        animation.NewLocalScale = newScale;
        animation._useUnscaledTime = useUnscaleTime;
        return animation;
    }

    public static InterpolationAnimation InterpolateCamera(
        Camera animatedCamera,
        Vector3 newPosition,
        Vector3 newAngle,
        float newSize,
        float duration,
        InterpolationEaseInOutType easeInOutType,
        InterpolationCompleteDelegate? interpolationCompleteDelegate,
        bool canPause)
    {
        var animation = New(
            animatedCamera.Transform,
            newPosition,
            newAngle,
            duration,
            easeInOutType,
            interpolationCompleteDelegate,
            canPause);
        animation._animatedCamera = animatedCamera;
        animation.NewCameraSize = newSize;
        return animation;
    }

    private static InterpolationAnimation New(
        Transform animated,
        Vector3 position,
        Vector3 angle,
        float duration,
        InterpolationEaseInOutType ease,
        InterpolationCompleteDelegate? completed,
        bool canPause)
    {
        var holder = Objects.New(animated.Name + "_interpolation", animated).KeepOutOfCopies();
        var animation = holder.Add<InterpolationAnimation>();
        animation.NewPosition = position;
        animation.NewAngle = angle;
        animation.Duration = duration;
        animation.EaseInOutType = ease;
        animation.InterpolationCompleted = completed;
        animation._canPause = canPause;
        return animation;
    }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        if (Get<InterpolationAnimationPauseHandler>() is null) Object.Add<InterpolationAnimationPauseHandler>();
    }

    protected override void OnDestroyed() => ClearReferences();

    /// <summary>
    /// Only the first call has an effect. If the object is inactive during the first call, the animation is not
    /// started, and later calls don't start it either.
    /// </summary>
    public void StartAnimation()
    {
        if (_isStarted) return;
        _isStarted = true;
        if (!Object.ActiveInHierarchy) return;
        if (_animatedObject != null) _movement = Move(_animatedObject.Transform, null);
        else if (_animatedCamera != null) _movement = Move(_animatedCamera.Transform, _animatedCamera);
        _movement?.MoveNext();
    }

    /// <summary>Not a coroutine: that would end when the object is deactivated.</summary>
    /// <remarks>The animation continues as soon as the object is active again.</remarks>
    protected override void Update() => _movement?.MoveNext();

    /// <summary>Leaves the animated object where it is now.</summary>
    public void StopAnimation(bool callCompleteDelegate)
    {
        if (_isStarted) End(callCompleteDelegate);
    }

    public void Pause(bool paused) => _isPaused = paused && _canPause;

    private void End(bool callCompleted)
    {
        var (completed, animated) = (InterpolationCompleted, _animatedObject ?? _animatedCamera?.Object);
        ClearReferences();
        Objects.Destroy(Object);
        if (callCompleted && animated is not null) Guard.CallEach(completed, handler => handler(animated));
    }

    private void ClearReferences()
    {
        InterpolationCompleted = null;
        (_animatedObject, _animatedCamera, _movement) = (null, null, null);
    }

    // ---- Movement: it starts one frame later, so that the target can still be changed ----

    /// <param name="camera">
    /// If this is set, the size of the camera's view changes instead of the scale of the object.
    /// </param>
    private IEnumerator Move(Transform moved, Camera? camera)
    {
        yield return null;
        var position = IsLocal ? moved.LocalPosition : moved.Position;
        var angle = GetUniversalAngles(IsLocal ? moved.LocalEuler : moved.Euler, NewAngle);
        var scale = moved.LocalScale;
        var (size, fieldOfView) = camera is null ? default : (camera.OrthographicSize, camera.FieldOfView);
        bool hasTargetSize = camera is null
            ? scale.IsAbout(NewLocalScale)
            : size == NewCameraSize && fieldOfView == NewCameraSize;
        bool isAtTarget = position.IsAbout(NewPosition) && angle.IsAbout(NewAngle) && hasTargetSize;
        for (float elapsed = 0; _isPaused || elapsed < Duration && !isAtTarget;)
        {
            if (!_isPaused)
            {
                elapsed += Delta;
                float ratio = GetInterpolationRatio(0, Duration, elapsed, EaseInOutType);
                Place(
                    GetInterpolationVector3(position, NewPosition, ratio),
                    GetInterpolationVector3(angle, NewAngle, ratio),
                    GetInterpolationVector3(scale, NewLocalScale, ratio),
                    GetInterpolationFloat(size, NewCameraSize, ratio),
                    GetInterpolationFloat(fieldOfView, NewCameraSize, ratio));
            }
            yield return null;
        }
        Place(NewPosition, NewAngle, NewLocalScale, NewCameraSize, NewCameraSize);
        End(callCompleted: true);

        void Place(Vector3 position, Vector3 angle, Vector3 scale, float size, float fieldOfView)
        {
            if (IsLocal) (moved.LocalPosition, moved.LocalEuler) = (position, angle);
            else (moved.Position, moved.Euler) = (position, angle);
            if (camera is null) moved.LocalScale = scale;
            else (camera.OrthographicSize, camera.FieldOfView) = (size, fieldOfView);
        }
    }

    // ---- Calculations ----

    /// <summary>The progress with easing, from 0 to 1.</summary>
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

    public static float GetInterpolationFloat(float oldValue, float newValue, float ratio) =>
        Maths.Lerp(oldValue, newValue, ratio);

    public static Vector3 GetInterpolationVector3(Vector3 oldValue, Vector3 newValue, float ratio) =>
        Maths.Lerp(oldValue, newValue, ratio);

    /// <summary>Adds or subtracts 360 degrees if the angle is not between 0 and 360.</summary>
    public static float GetUniversalAngle(float angle) => angle < 0 ? angle + 360 : angle > 360 ? angle - 360 : angle;
    public static Vector3 GetUniversalAngles(Vector3 angles) =>
        new(GetUniversalAngle(angles.X), GetUniversalAngle(angles.Y), GetUniversalAngle(angles.Z));

    /// <summary>
    /// Adds full turns to an angle, so that it differs from the other one by at most 180 degrees. A rotation between
    /// the two then takes the shorter path.
    /// </summary>
    public static float GetUniversalAngle(float angle, float other)
    {
        float normalized = GetUniversalAngle(angle);
        if (Math.Abs(normalized - other) <= 180) return normalized;
        return normalized + 360 * MathF.Round((other - normalized) / 360);
    }

    public static Vector3 GetUniversalAngles(Vector3 angles, Vector3 other) => new(
        GetUniversalAngle(angles.X, other.X),
        GetUniversalAngle(angles.Y, other.Y),
        GetUniversalAngle(angles.Z, other.Z));
}

/// <summary>Pauses the <see cref="InterpolationAnimation"/> of its object together with the game.</summary>
public sealed class InterpolationAnimationPauseHandler : PausableBehaviour
{
    protected override void OnPaused() => Get<InterpolationAnimation>()?.Pause(true);
    protected override void OnResumed() => Get<InterpolationAnimation>()?.Pause(false);
}
