using Kestry.Pausing;

namespace Kestry.Sprites;

/// <summary>A sprite that plays frame-by-frame animations, like a flip book.</summary>
/// <remarks>Not used by this app.</remarks>
public class KestryAnimatedSprite : KestrySprite
{
    [Authored] private KestrySpriteAnimationData? _animationData;
    [Authored] private int _clipId;
    [Authored] private bool _playAutomaticallyOnStart;
    [Authored] private bool _playReverseOnStart;

    private KestrySpriteAnimationBehaviour? _currentBehaviour;

    public event Action<KestryAnimatedSprite, int>? AnimationStarted;
    public event Action<KestryAnimatedSprite, KestrySpriteAnimationClip, KestrySpriteAnimationFrame, int>?
        AnimationEvent;
    public event Action<KestryAnimatedSprite, int>? AnimationComplete;

    public KestrySpriteAnimationData? AnimationData
    {
        get => _animationData;
        set
        {
            if (_animationData == value) return;
            _animationData = value;
            ClipId = 0;
        }
    }

    /// <summary>Setting the ID shows the first frame of the clip.</summary>
    public int ClipId
    {
        get => _clipId;
        set
        {
            _clipId = value;
            if (FindClip(value) is not { } clip) return;
            SwitchCollection(clip.ClipFrames[0].SpriteAtlas);
            SpriteId = clip.ClipFrames[0].SpriteId;
        }
    }

    public bool PlayAutomaticallyOnStart { get => _playAutomaticallyOnStart; set => _playAutomaticallyOnStart = value; }
    public bool PlayReverseOnStart { get => _playReverseOnStart; set => _playReverseOnStart = value; }
    public KestrySpriteAnimationClip? CurrentClip { get; private set; }
    public KestrySpriteAnimationWrapMode AnimationWrapMode =>
        CurrentClip?.CurrentWrapMode ?? KestrySpriteAnimationWrapMode.Once;
    public bool IsPlaying => CurrentClip is not null && _currentBehaviour is { IsPaused: false, CurrentClip: not null };
    public bool IsReverse => CurrentClip is not null && _currentBehaviour is { IsReversed: true };
    public bool IsUsingCustomBehaviour { get; private set; }
    /// <summary>In frames.</summary>
    public float ClipTime => _currentBehaviour?.ClipTime ?? 0;

    protected override void OnWake()
    {
        base.OnWake();
        if (Get<KestryAnimatedSpritePauseHandler>() is null) Object.Add<KestryAnimatedSpritePauseHandler>();
    }

    protected override void OnStart()
    {
        if (_playAutomaticallyOnStart) Play(ClipId, 0, _playReverseOnStart);
    }

    protected override void Update() => _currentBehaviour?.Update();

    // ---- Playing ----

    public void Play(int clipId, bool playInReverse = false) => Play(clipId, 0, playInReverse);
    public void Play(string name, bool playInReverse = false) =>
        Play(_animationData?.GetClipIdByName(name) ?? -1, 0, playInReverse);
    public void PlayFromFrame(int clipId, int frame, bool playInReverse = false) => Play(clipId, frame, playInReverse);
    public void PlayFromFrame(string name, int frame, bool playInReverse = false) =>
        Play(_animationData?.GetClipIdByName(name) ?? -1, frame, playInReverse);

    /// <summary>
    /// If there is no such clip, the events for its start and end are raised anyway, so that no code waits for them
    /// forever.
    /// </summary>
    public void Play(int clipId, int frame, bool playInReverse)
    {
        ClipId = clipId;
        Guard.Raise(AnimationStarted, this, clipId);
        if (_clipId != clipId) return;                       // a handler has started another clip
        if (FindClip(clipId) is { } clip)
        {
            CurrentClip = clip;
            CreateBehaviour();
            _currentBehaviour!.Play(frame, playInReverse);
        }
        else
        {
            Stop();
            OnAnimationCompleted();
        }
    }

    /// <summary>Returns null if there is no such clip, or if it has no frames.</summary>
    private KestrySpriteAnimationClip? FindClip(int id)
    {
        if (_animationData?.AnimationClips is not { } clips || id < 0 || id >= clips.Count) return null;
        return clips[id].ClipFrames.Count > 0 ? clips[id] : null;
    }

    public void Pause()
    {
        if (_currentBehaviour is not null) _currentBehaviour.IsPaused = true;
    }

    public void Resume()
    {
        if (_currentBehaviour is not null) _currentBehaviour.IsPaused = false;
    }

    public void Stop() => _currentBehaviour?.Stop();

    /// <summary>Jumps to a position in the clip, from 0 (start) to 1 (end).</summary>
    public void SetRatio(float ratio)
    {
        if (_currentBehaviour is not null && CurrentClip is not null)
            _currentBehaviour.ClipTime = Math.Clamp(ratio, 0, 1) * CurrentClip.ClipFrames.Count;
    }

    public void TriggerFrameEvent(int frameIndex)
    {
        if (CurrentClip is { } clip)
            Guard.CallEach(AnimationEvent, handler => handler(this, clip, clip.ClipFrames[frameIndex], frameIndex));
    }

    public void OnAnimationCompleted()
    {
        // Cleared first, because a handler may play the next clip.
        CurrentClip = null;
        Guard.Raise(AnimationComplete, this, _clipId);
    }

    // ---- Wrap modes and custom behaviours ----

    public void SetCustomBehaviourForAllAnimations(KestrySpriteAnimationBehaviour behaviour)
    {
        _currentBehaviour = behaviour;
        _currentBehaviour.AnimatedSprite = this;
        IsUsingCustomBehaviour = true;
    }

    public void RemoveCustomBehaviour()
    {
        if (!IsUsingCustomBehaviour) return;
        _currentBehaviour = null;
        IsUsingCustomBehaviour = false;
    }

    public bool IsCurrentBehaviourDifferentThen(string name) => _currentBehaviour?.BehaviourName != name;

    protected virtual KestrySpriteAnimationBehaviour GetBehaviour(KestrySpriteAnimationWrapMode wrapMode) =>
        wrapMode switch
    {
        KestrySpriteAnimationWrapMode.Once => new KestrySpriteAnimationBehaviourPlayOnce(),
        KestrySpriteAnimationWrapMode.PingPong => new KestrySpriteAnimationBehaviourPingPong(looping: true),
        KestrySpriteAnimationWrapMode.PingPongOnce => new KestrySpriteAnimationBehaviourPingPong(looping: false),
        KestrySpriteAnimationWrapMode.Single => new KestrySpriteAnimationBehaviourSingleFrame(),
        _ => new KestrySpriteAnimationBehaviourPlayLoop()
    };

    private void CreateBehaviour()
    {
        if (IsUsingCustomBehaviour || !IsCurrentBehaviourDifferentThen(CurrentClip!.CurrentWrapMode.ToString())) return;
        // If an event handler has called this method, the previous behaviour is in the middle of an update. Stop() also
        // cancels the rest of this update.
        Stop();
        _currentBehaviour = GetBehaviour(CurrentClip.CurrentWrapMode);
        _currentBehaviour.AnimatedSprite = this;
    }
}

/// <summary>Pauses an animated sprite together with the game.</summary>
public sealed class KestryAnimatedSpritePauseHandler : PausableBehaviour
{
    private KestryAnimatedSprite? _sprite;
    private bool _isPaused;

    protected override void OnWake() => _sprite = Get<KestryAnimatedSprite>();

    protected override void OnPaused()
    {
        if (_sprite is not { IsPlaying: true }) return;
        _sprite.Pause();
        _isPaused = true;
    }

    protected override void OnResumed()
    {
        if (_isPaused) _sprite?.Resume();
        _isPaused = false;
    }
}
