using Kestry.Patterns.Observer;

namespace Kestry.Animations;

/// <summary>
/// Plays the animations of a thing by their names. Each begins at once or waits for its turn, idle ones fill the gaps, and observers hear what begins
/// and ends. The animator on this object or below it has a <see cref="Controller"/> that plays by name.
/// </summary>
public partial class KestryAnimator : Subject
{
    public const string RootName = "Root";
    public const string OnPlayAnimation = "ON_PLAY_ANIMATION";
    public const string OnAnimationEnded = "ON_ANIMATION_ENDED";
    public const string OnAnimationDestroyed = "ON_ANIMATION_DESTROYED";
    public const string SpeedParameterId = "__Speed__";
    /// <summary>What clips call on their way, at their beginning and at their end.</summary>
    public const string OnAnimationStartCallbackName = nameof(OnAnimationClipStart), OnAnimationEndCallbackName = nameof(OnAnimationClipEnd);

    /// <summary>Are played when there is nothing else to do.</summary>
    [Authored] private List<Clip?> _defaultAnimations = [];
    /// <summary>Otherwise one after the other.</summary>
    [Authored] private bool _playDefaultAtRandom = false;
    [Authored] private WrapMode _wrapMode = WrapMode.Default;
    [Authored] private Clip? _onEnableAnimation = null;
    /// <summary>Seconds.</summary>
    [Authored] private float _crossfadeDuration = 0.1f;
    [Authored] private float _speed = 1;

    private readonly Queue<(string Name, Dictionary<AnimationParameters, object?>? Parameters)> _queue = new();
    private readonly Dictionary<string, Action<string>?> _clipEndedCallbacks = [];
    private readonly Dictionary<AnimationParameters, object?> _defaultParameters = new() { [AnimationParameters.Queue] = true };
    [Authored] private List<string>? _defaultNames;          // as the clips say, unless others were named
    private int _defaultIndex;
    private Animator? _animator;
    private Dictionary<AnimationParameters, object?>? _lastParameters;
    private string _lastAnimationName = "";
    private bool _isInitialized, _isPlaying;
    private Transform? _root;

    /// <summary>It plays a default animation when it is enabled, and whenever nothing waits.</summary>
    [Authored] public bool PlayAutomatically { get; set; } = true;

    private List<string> DefaultNames => _defaultNames ??= [.. _defaultAnimations.Where(static clip => clip != null).Select(static clip => clip!.Name)];
    public List<Clip?> DefaultAnimations { get => _defaultAnimations; set => SetIdleAnimations(value); }
    /// <summary>Comes before the default ones, each time that the object is activated.</summary>
    public Clip? OnEnabledAnimation { get => _onEnableAnimation; set => _onEnableAnimation = value; }
    /// <summary>Of the present animation; the next one begins with that of the content again.</summary>
    public WrapMode CurrentWrapMode { get; set; }
    /// <summary>As the controller names it: a clip that was added while the game runs goes by the name of its place.</summary>
    public string CurrentAnimation => _lastAnimationName;

    /// <summary>Of the present animation and those after it.</summary>
    public float Speed
    {
        get => IsReady ? _animator!.GetFloat(SpeedParameterId) : _speed;
        set
        {
            _speed = value;
            PlayAt(value);
        }
    }

    private bool IsReady => _isInitialized && _animator != null;

    private void PlayAt(float speed)
    {
        if (IsReady) _animator!.SetFloat(SpeedParameterId, speed);
    }

    // ---- Life ----

    protected override void OnEnabled()
    {
        Initialize();
        if (_onEnableAnimation != null) PlayOnEnableAnimation();
        else if (PlayAutomatically) PlayDefaultAnimation();
    }

    protected override void OnDisabled()
    {
        if (_lastAnimationName.Length > 0) Tell(OnAnimationEnded, _lastAnimationName);
        Stop();
    }

    protected override void OnDestroyed()
    {
        if (_lastAnimationName.Length > 0) Tell(OnAnimationDestroyed, _lastAnimationName);
        base.OnDestroyed();
    }

    private void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        _animator = Object.InChildren<Animator>(inactive: true);
        if (IsRuntimeControllerNull) Log.Warning($"There are no AnimationControllers on {Name}", this);
        else if (_animator!.Controller is not OverrideController) _animator.Controller = _overrideController = new() { Name = _animator.Controller!.Name, Base = _animator.Controller };
        CurrentWrapMode = _wrapMode;
        PlayAt(_speed);
        if (FindRoot(Transform) is not { } root) Log.WarnOnce("Could not find root. KestryAnimators expecting root transform named Root");
        else _root = root;
    }

    // ---- Play ----

    /// <summary>What is played by that name takes the place of the present animation, unless it is to wait. A name that nothing has changes nothing.</summary>
    public void Play(string animationName, Dictionary<AnimationParameters, object?>? parameters = null)
    {
        Initialize();
        if (!FindsToPlay(animationName)) return;
        if (Option(parameters, AnimationParameters.Queue, false))
        {
            _queue.Enqueue((animationName, parameters));
            if (!_isPlaying || PlayAutomatically && (DefaultNames.Count == 0 || DefaultNames.Contains(_lastAnimationName))) PlayNext();
            return;
        }
        if (Option(parameters, AnimationParameters.ClearQueue, true)) _queue.Clear();
        var replaced = Interrupt();
        parameters ??= [];
        parameters[AnimationParameters.LastAnimationName] = replaced;
        Begin(animationName, parameters, replaced);
    }

    /// <summary>The name of the animation that has to go. It keeps its callback for the next time.</summary>
    private string Interrupt()
    {
        var replaced = Take();
        if (!_isPlaying || _clipEndedCallbacks.GetValueOrDefault(replaced) is not { } callback) return replaced;
        Guard.Run(callback, replaced, this);
        if (_lastAnimationName.Length == 0) return replaced;
        // It has begun another animation, whose time is over already.
        Tell(OnAnimationEnded, replaced);
        return Take();

        string Take()
        {
            var last = _lastAnimationName;
            _lastAnimationName = "";
            return last;
        }
    }

    /// <param name="replaced">Has ended, and is told to have; none when the same animation goes on.</param>
    private void Begin(string name, Dictionary<AnimationParameters, object?>? parameters, string replaced)
    {
        if (_animator == null) return;
        _isPlaying = true;
        CurrentWrapMode = Option(parameters, AnimationParameters.WrapMode, _wrapMode);
        Speed = Option(parameters, AnimationParameters.Speed, _speed);
        ResetTriggers();
        name = _runtimeTriggers.GetValueOrDefault(name, name);
        if (parameters is not null && parameters.TryGetValue(AnimationParameters.ClipEndedCallback, out var callback)) _clipEndedCallbacks[name] = (Action<string>?)callback;
        if (Option(parameters, AnimationParameters.Crossfade, false)) _animator.CrossFade(name, Option(parameters, AnimationParameters.CrossfadeDuration, _crossfadeDuration));
        else _animator.SetTrigger(name);
        bool isNew = _lastAnimationName != name;
        (_lastAnimationName, _lastParameters) = (name, parameters);

        // Who hears of it may begin something else at once.
        if (!isNew) return;
        if (replaced.Length > 0) Tell(OnAnimationEnded, replaced);
        if (_lastAnimationName == name) Tell(OnPlayAnimation, name);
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

    /// <summary>Waits for its turn, as all that waits.</summary>
    public void PlayDefaultAnimation()
    {
        Initialize();
        int count = DefaultNames.Count, first = count == 0 ? 0 : _playDefaultAtRandom ? Dice.Range(0, count) : _defaultIndex % count;
        for (int i = 0; i < count; i++)
        {
            var name = DefaultNames[(first + i) % count];
            if (!FindsToPlay(name)) continue;
            if (!_playDefaultAtRandom) _defaultIndex = (first + i + 1) % count;
            Play(name, _defaultParameters);
            return;
        }
    }

    public void PlayOnEnableAnimation()
    {
        if (_onEnableAnimation != null) Play(_onEnableAnimation.Name);
    }

    /// <summary>It stands still. Nobody is told.</summary>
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

    // ---- What its clips call ----

    public void OnAnimationClipStart()
    {
        // Back at its beginning, it goes forth again.
        if (CurrentWrapMode == WrapMode.PingPong && Speed < 0) _animator!.Play(_lastAnimationName);
        PlayAt(Option(_lastParameters, AnimationParameters.Speed, _speed));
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
                    if (Speed > 0) PlayAt(-Speed);          // later animations begin forwards
                    return;
            }
        _isPlaying = false;
        if (_clipEndedCallbacks.Remove(ended, out var callback) && callback is not null) Guard.Run(callback, ended, this);
        if (_isPlaying) return;                             // it has begun something of its own
        if (CurrentWrapMode != WrapMode.ClampForever) PlayNext();
        if (_isPlaying) return;
        if (loops && CurrentWrapMode != WrapMode.Default) _animator!.Stop();
        _lastAnimationName = "";
        Tell(OnAnimationEnded, ended);
    }

    /// <summary>Clips that blend out call, too, and so do those that are played until an animation has its turn.</summary>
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

    private void Tell(string key, string animationName)
    {
        if (HasBeenObserved) NotifyObservers(new Notification(key, [Object, animationName]));
    }

    private static T Option<T>(Dictionary<AnimationParameters, object?>? parameters, AnimationParameters key, T otherwise) =>
        parameters is not null && parameters.TryGetValue(key, out var value) ? (T)value! : otherwise;
}
