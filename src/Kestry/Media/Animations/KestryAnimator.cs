using Kestry.Patterns.Observer;

namespace Kestry.Animations;

/// <summary>
/// Plays the animations of an object by name, immediately or from a queue. Plays idle animations when there are no
/// others.
/// </summary>
/// <remarks>
/// This object or a child needs an animator. Its controller must have <see cref="Controller.PlaysByName"/> set.
/// </remarks>
public partial class KestryAnimator : Subject
{
    public const string RootName = "Root";
    public const string OnPlayAnimation = "ON_PLAY_ANIMATION";
    public const string OnAnimationEnded = "ON_ANIMATION_ENDED";
    public const string OnAnimationDestroyed = "ON_ANIMATION_DESTROYED";
    public const string SpeedParameterId = "__Speed__";
    /// <summary>The names of the methods that clips call at their start and at their end.</summary>
    public const string OnAnimationStartCallbackName = nameof(OnAnimationClipStart);
    public const string OnAnimationEndCallbackName = nameof(OnAnimationClipEnd);

    /// <summary>Idle animations, which are played when there is nothing else to play.</summary>
    [Authored] private List<Clip?> _defaultAnimations = [];
    /// <summary>Plays the idle animations in random order, instead of one after the other.</summary>
    [Authored] private bool _playDefaultAtRandom = false;
    [Authored] private WrapMode _wrapMode = WrapMode.Default;
    [Authored] private Clip? _onEnableAnimation = null;
    /// <summary>In seconds.</summary>
    [Authored] private float _crossfadeDuration = 0.1f;
    [Authored] private float _speed = 1;

    private readonly Queue<(string Name, Dictionary<AnimationParameters, object?>? Parameters)> _queue = new();
    private readonly Dictionary<string, Action<string>?> _clipEndedCallbacks = [];
    private readonly Dictionary<AnimationParameters, object?> _defaultParameters = new()
    {
        [AnimationParameters.Queue] = true
    };
    // Names of the idle animations; null until they are read from _defaultAnimations.
    [Authored] private List<string>? _defaultNames;
    private int _defaultIndex;
    private Animator? _animator;
    private Dictionary<AnimationParameters, object?>? _lastParameters;
    private string _lastAnimationName = "";
    private bool _isInitialized, _isPlaying;
    private Transform? _root;

    /// <summary>Plays an idle animation when the component is enabled, and whenever the queue is empty.</summary>
    [Authored] public bool PlayAutomatically { get; set; } = true;

    private List<string> DefaultNames =>
        _defaultNames ??= [.. _defaultAnimations.Where(static clip => clip != null).Select(static clip => clip!.Name)];
    private bool IsIdle => DefaultNames.Count == 0 || DefaultNames.Contains(_lastAnimationName);
    public List<Clip?> DefaultAnimations { get => _defaultAnimations; set => SetIdleAnimations(value); }
    /// <summary>Played before the idle animations, each time the object is activated.</summary>
    public Clip? OnEnabledAnimation { get => _onEnableAnimation; set => _onEnableAnimation = value; }
    /// <summary>Applies to the current animation only.</summary>
    /// <remarks>The next one starts with the wrap mode that is set in the content.</remarks>
    public WrapMode CurrentWrapMode { get; set; }
    /// <summary>
    /// The name that the current animation has in the animator's controller. If its clip was added at runtime, this is
    /// the name of the placeholder that the clip replaces.
    /// </summary>
    public string CurrentAnimation => _lastAnimationName;

    /// <summary>Applies to the current animation and to all that follow.</summary>
    public float Speed
    {
        get => IsReady ? _animator!.GetFloat(SpeedParameterId) : _speed;
        set
        {
            _speed = value;
            SetPlaybackSpeed(value);
        }
    }

    private bool IsReady => _isInitialized && _animator != null;

    private void SetPlaybackSpeed(float speed)
    {
        if (IsReady) _animator!.SetFloat(SpeedParameterId, speed);
    }

    // ---- Lifecycle ----

    protected override void OnEnabled()
    {
        Initialize();
        if (_onEnableAnimation != null) PlayOnEnableAnimation();
        else if (PlayAutomatically) PlayDefaultAnimation();
    }

    protected override void OnDisabled()
    {
        if (_lastAnimationName.Length > 0) Notify(OnAnimationEnded, _lastAnimationName);
        Stop();
    }

    protected override void OnDestroyed()
    {
        if (_lastAnimationName.Length > 0) Notify(OnAnimationDestroyed, _lastAnimationName);
        base.OnDestroyed();
    }

    private void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        _animator = Object.InChildren<Animator>(inactive: true);
        if (IsRuntimeControllerNull) Log.Warning($"There are no AnimationControllers on {Name}", this);
        else if (_animator!.Controller is not OverrideController)
        {
            _overrideController = new() { Name = _animator.Controller!.Name, Base = _animator.Controller };
            _animator.Controller = _overrideController;
        }
        CurrentWrapMode = _wrapMode;
        SetPlaybackSpeed(_speed);
        if (Root is null) Log.WarnOnce("Could not find root. KestryAnimators expecting root transform named Root");
    }

    // ---- Play ----

    /// <summary>
    /// Replaces the current animation, or waits for its end if <see cref="AnimationParameters.Queue"/> is set. Unknown
    /// names are ignored.
    /// </summary>
    public void Play(string animationName, Dictionary<AnimationParameters, object?>? parameters = null)
    {
        Initialize();
        if (!CheckCanPlay(animationName)) return;
        if (Option(parameters, AnimationParameters.Queue, false))
        {
            _queue.Enqueue((animationName, parameters));
            if (!_isPlaying || PlayAutomatically && IsIdle) PlayNext();
            return;
        }
        if (Option(parameters, AnimationParameters.ClearQueue, true)) _queue.Clear();
        var replaced = Interrupt();
        parameters ??= [];
        parameters[AnimationParameters.LastAnimationName] = replaced;
        Begin(animationName, parameters, replaced);
    }

    /// <summary>
    /// Calls the callback of the current animation, which is about to be replaced, and returns the name of that
    /// animation.
    /// </summary>
    /// <remarks>
    /// The callback of an animation stays registered after this call. It is called again when the same animation ends
    /// the next time.
    /// </remarks>
    private string Interrupt()
    {
        var replaced = TakeLastName();
        if (!_isPlaying || _clipEndedCallbacks.GetValueOrDefault(replaced) is not { } callback) return replaced;
        Guard.Run(callback, replaced, this);
        if (_lastAnimationName.Length == 0) return replaced;
        // The callback has started another animation, which is replaced immediately. Report the end of the interrupted
        // animation here.
        Notify(OnAnimationEnded, replaced);
        // The caller reports the end of the animation that the callback has started.
        return TakeLastName();

        string TakeLastName()
        {
            var last = _lastAnimationName;
            _lastAnimationName = "";
            return last;
        }
    }

    /// <param name="replaced">
    /// The previous animation, whose end is reported to observers. Empty if there is none, or if the same animation is
    /// repeated.
    /// </param>
    private void Begin(string name, Dictionary<AnimationParameters, object?>? parameters, string replaced)
    {
        if (_animator == null) return;
        _isPlaying = true;
        CurrentWrapMode = Option(parameters, AnimationParameters.WrapMode, _wrapMode);
        Speed = Option(parameters, AnimationParameters.Speed, _speed);
        ResetTriggers();
        name = _runtimeTriggers.GetValueOrDefault(name, name);
        if (parameters is not null && parameters.TryGetValue(AnimationParameters.ClipEndedCallback, out var callback))
            _clipEndedCallbacks[name] = (Action<string>?)callback;
        if (Option(parameters, AnimationParameters.Crossfade, false))
            _animator.CrossFade(name, Option(parameters, AnimationParameters.CrossfadeDuration, _crossfadeDuration));
        else
            _animator.SetTrigger(name);
        bool isNew = _lastAnimationName != name;
        (_lastAnimationName, _lastParameters) = (name, parameters);

        if (!isNew) return;
        if (replaced.Length > 0) Notify(OnAnimationEnded, replaced);
        // Don't report the start of this animation if an observer has already replaced it with another one.
        if (_lastAnimationName == name) Notify(OnPlayAnimation, name);
    }

    private void PlayNext()
    {
        while (_queue.TryDequeue(out var next))
            if (CanPlay(next.Name))
            {
                Begin(next.Name, next.Parameters, _lastAnimationName);
                return;
            }
        _isPlaying = false;
        if (PlayAutomatically) PlayDefaultAnimation();
    }

    /// <summary>Queues an idle animation: the next one in the list, or a random one.</summary>
    public void PlayDefaultAnimation()
    {
        Initialize();
        int count = DefaultNames.Count;
        if (count == 0) return;
        int first = _playDefaultAtRandom ? Dice.Range(0, count) : _defaultIndex % count;
        for (int i = 0; i < count; i++)
        {
            var name = DefaultNames[(first + i) % count];
            if (!CheckCanPlay(name)) continue;
            if (!_playDefaultAtRandom) _defaultIndex = (first + i + 1) % count;
            Play(name, _defaultParameters);
            return;
        }
    }

    public void PlayOnEnableAnimation()
    {
        if (_onEnableAnimation != null) Play(_onEnableAnimation.Name);
    }

    /// <summary>Freezes the current pose. Observers are not notified.</summary>
    public void Stop(Dictionary<AnimationParameters, object?>? parameters = null)
    {
        if (!_isInitialized) return;
        _isPlaying = false;
        if (Option(parameters, AnimationParameters.ClearQueue, true))
        {
            _queue.Clear();
            _clipEndedCallbacks.Clear();
        }
        if (_animator != null) _animator.Stop();
    }

    public void PauseAnimation() => Pause(true);
    public void ResumeAnimation() => Pause(false);

    private void Pause(bool isPaused)
    {
        Initialize();
        if (_animator != null) _animator.Enabled = !isPaused;
    }

    // ---- Called by the clips ----

    public void OnAnimationClipStart()
    {
        // WrapMode.PingPong plays a clip forwards and backwards in turn. If it has just been played backwards, play it
        // forwards now.
        if (CurrentWrapMode == WrapMode.PingPong && Speed < 0) _animator!.Play(_lastAnimationName);
        SetPlaybackSpeed(Option(_lastParameters, AnimationParameters.Speed, _speed));
    }

    public void OnAnimationClipEnd()
    {
        if (!IsAtEnd(_lastAnimationName, out bool loops)) return;
        var (ended, parameters) = (_lastAnimationName, _lastParameters);
        if (_queue.Count == 0)
            switch (CurrentWrapMode)
            {
                case WrapMode.Loop:
                    Begin(ended, parameters, "");
                    return;
                case WrapMode.PingPong:
                    // Changes only the speed of the animator, not _speed, so the next animation plays forwards.
                    if (Speed > 0) SetPlaybackSpeed(-Speed);
                    return;
            }
        _isPlaying = false;
        if (_clipEndedCallbacks.Remove(ended, out var callback) && callback is not null)
            Guard.Run(callback, ended, this);
        if (_isPlaying) return;                             // the callback has started another animation
        if (CurrentWrapMode != WrapMode.ClampForever) PlayNext();
        if (_isPlaying) return;
        // The clip itself loops, so it would start again.
        if (loops && CurrentWrapMode != WrapMode.Default) _animator!.Stop();
        _lastAnimationName = "";
        Notify(OnAnimationEnded, ended);
    }

    /// <summary>Returns whether the current animation has reached its end.</summary>
    /// <remarks>
    /// The end event of a clip is not enough to know this: during a transition, it can also come from the previous
    /// clip.
    /// </remarks>
    private bool IsAtEnd(string name, out bool loops)
    {
        loops = false;
        for (int layer = 0; name.Length > 0 && layer < _animator!.LayerCount; layer++)
        {
            bool isNew = _animator.InTransition(layer);
            var state = isNew ? _animator.Next(layer) : _animator.Current(layer);
            loops = state.Loops;
            if (state.Is(name)) return state.NormalizedTime > (isNew ? 0.99f : 0.5f);
        }
        return false;
    }

    // ---- Helpers ----

    private void Notify(string key, string animationName)
    {
        if (HasBeenObserved) NotifyObservers(new Notification(key, [Object, animationName]));
    }

    private static T Option<T>(
        Dictionary<AnimationParameters, object?>? parameters, AnimationParameters key, T defaultValue) =>
        parameters is not null && parameters.TryGetValue(key, out var value) ? (T)value! : defaultValue;
}
