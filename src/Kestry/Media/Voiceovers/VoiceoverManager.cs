using Kestry.Audio;
using Kestry.Patterns.Singleton;

namespace Kestry.Voiceovers;

/// <summary>
/// Decides who speaks when. A line waits for its delay; then it begins, waits its turn, cuts short what is being said, or is ignored. Whoever asked
/// for a line that was ignored still hears of a start and an end, so that nobody waits for ever; what was cancelled, stopped or cleared ends in
/// silence.
/// </summary>
[UnscaledTime]
public sealed class VoiceoverManager : SingletonComponent<VoiceoverManager>
{
    /// <summary>A line that nobody hears again for now, and the seconds left.</summary>
    private record struct DisableWindow(VoiceoverResource Resource, double Left);

    private static AudioSource? s_defaultAudioSource;

    private readonly List<ManagedVoiceover> _pendingVoiceovers = [], _queuedVoiceovers = [], _activeVoiceovers = [];
    private readonly List<DisableWindow> _disabledVoiceovers = [];

    /// <summary>They remember what they said last, until another scene comes.</summary>
    private readonly List<VoiceoverResourceCollection> _cachedCollections = [];

    private ManagedVoiceover? _currentVoiceover;
    private double _previousDspTime, _postPlaybackDelay;
    private bool _isQueueInUse;

    static VoiceoverManager() => Statics.Resetting += static () =>
    {
        s_defaultAudioSource = null;
        VoiceoverStarted = VoiceoverEnded = null;
    };

    public static event Action<ManagedVoiceover>? VoiceoverStarted;
    public static event Action<ManagedVoiceover>? VoiceoverEnded;

    /// <summary>The last line that had to wait its turn has been said.</summary>
    public event Action? OnQueueEmpty;

    /// <summary>While it is off, lines are over at once and nobody hears them.</summary>
    public bool IsEnabled { get; set; } = true;
    /// <summary>Somebody wants it, or the window is away.</summary>
    public bool IsPaused { get; private set; }
    public bool IsPlaying => _activeVoiceovers.Exists(static voiceover => voiceover.IsPlaying);

    /// <summary>Music makes room for whoever speaks: so much is left of it meanwhile, whichever piece plays.</summary>
    public float MusicVolume { get; set; } = 1;

    public override void Initialize()
    {
        base.Initialize();
        Object.Name = nameof(VoiceoverManager);
        Scene.WasLoaded += OnSceneLoaded;
        AudioPause.Changed += FollowPause;
        FollowPause();
        s_defaultAudioSource = AudioManager.Instance?.NarratorAudioSource;
    }

    public override void Clear()
    {
        base.Clear();
        Scene.WasLoaded -= OnSceneLoaded;
        AudioPause.Changed -= FollowPause;
    }

    private void OnSceneLoaded(Scene scene) => _cachedCollections.Clear();

    // ---- Ask for a line ----

    /// <param name="audioSource">Unless it is given, the narrator speaks.</param>
    /// <param name="localeOverride">A language that is tried first.</param>
    public void Play(VoiceoverResource? resource, Action<VoiceoverResource?>? onStart = null, Action<VoiceoverResource?>? onEnd = null, Action<VoiceoverResource?>? onPause = null,
        Action<VoiceoverResource?>? onResume = null, Action<VoiceoverResource?>? onInterrupt = null, Action<VoiceoverResource?>? onIgnore = null, AudioSource? audioSource = null,
        string? localeOverride = null)
    {
        if (resource == null) return;
        var pending = Find(_pendingVoiceovers, resource);
        if (pending is null)
        {
            pending = new ManagedVoiceover(Copy(resource, localeOverride), audioSource != null ? audioSource : s_defaultAudioSource);
            _pendingVoiceovers.Add(pending);
        }
        // It is said once, however many ask for it, and each of them hears of it.
        pending.OnStart += onStart;
        pending.OnEnd += onEnd;
        pending.OnPause += onPause;
        pending.OnResume += onResume;
        pending.OnInterrupt += onInterrupt;
        pending.OnIgnore += onIgnore;
    }

    /// <summary>It is being said, or still will be. May be asked in every frame.</summary>
    public bool IsPlayingOrQueued(VoiceoverResource resource)
    {
        return IsIn(_activeVoiceovers) || IsIn(_pendingVoiceovers) || IsIn(_queuedVoiceovers);

        bool IsIn(List<ManagedVoiceover> voiceovers)
        {
            foreach (var voiceover in voiceovers)
                if (voiceover.IsFor(resource)) return true;
            return false;
        }
    }

    /// <summary>It was said lately, and nobody would hear it.</summary>
    public bool IsOnCooldown(VoiceoverResource resource) => _disabledVoiceovers.Exists(window => window.Resource.Equals(resource));

    private VoiceoverResource Copy(VoiceoverResource resource, string? localeOverride)
    {
        if (_cachedCollections.Find(cached => cached.Equals(resource)) is { } known) return known;
        var copy = Objects.Copy(resource);
        copy.Name = resource.Name;
        copy.LocaleOverride = localeOverride ?? "";
        if (copy is VoiceoverResourceCollection collection) _cachedCollections.Add(collection);
        return copy;
    }

    // ---- Once a frame, on the loudspeaker's clock ----

    protected override void Update()
    {
        double now = AudioClock.Dsp, passed = now - _previousDspTime;
        _previousDspTime = now;
        if (App.IsFocused) LowerMusic(passed);               // or it would come back too loud
        if (IsPaused) return;
        EndWhatIsOver(passed);
        OpenWindows(passed);
        ServePending(passed);
    }

    private void EndWhatIsOver(double passed)
    {
        foreach (var voiceover in _activeVoiceovers) voiceover.PlaybackTime += passed;
        for (int i = 0; i < _activeVoiceovers.Count; i++)
            if (_activeVoiceovers[i] is var voiceover && (!IsEnabled || voiceover.PlaybackTime >= voiceover.PlaybackDuration)) End(voiceover, isStopped: false);
        if (_activeVoiceovers.Count == 0) PlayNextInQueue();                      // what they waited for may have been taken away
    }

    private void OpenWindows(double passed)
    {
        for (int i = _disabledVoiceovers.Count - 1; i >= 0; i--)
        {
            var window = _disabledVoiceovers[i];
            if (!IsEnabled || window.Left <= 0) _disabledVoiceovers.RemoveAt(i);
            else _disabledVoiceovers[i] = window with { Left = window.Left - passed };
        }
    }

    private void ServePending(double passed)
    {
        _postPlaybackDelay = Math.Max(0, _postPlaybackDelay - passed);
        if (_postPlaybackDelay > 0) return;
        foreach (var voiceover in _pendingVoiceovers)
        {
            voiceover.IsDue = !IsEnabled || voiceover.DelayTime >= voiceover.DelayDuration;
            voiceover.DelayTime += passed;
        }
        // Each may begin something that asks for further lines or takes others away.
        for (int i = 0; i < _pendingVoiceovers.Count;)
        {
            var voiceover = _pendingVoiceovers[i];
            if (!voiceover.IsDue)
            {
                i++;
                continue;
            }
            _pendingVoiceovers.RemoveAt(i);
            Decide(voiceover);
            i = 0;
        }
    }

    private void LowerMusic(double passed)
    {
        var music = AudioPause.GroupOf(Sounds.Music);
        music.Volume = Maths.MoveTowards(music.Volume, IsPlaying ? MusicVolume : 1, (float)passed);
    }

    private void Decide(ManagedVoiceover voiceover)
    {
        var resource = voiceover.Resource;
        if (IsOnCooldown(resource)) Ignore(voiceover);
        else if (_currentVoiceover is not { IsPlaying: true } current) Begin(voiceover);
        else if (current.IsFor(resource)) Ignore(voiceover);
        else if (resource.IsQueueable)
        {
            voiceover.WasQueued = _isQueueInUse = true;
            _queuedVoiceovers.Add(voiceover);
        }
        else if (resource.IsForced || resource.Priority > current.Resource.Priority) Begin(voiceover, interrupted: current);
        else Ignore(voiceover);
    }

    // ---- A line begins ----

    private void Begin(ManagedVoiceover voiceover, ManagedVoiceover? interrupted = null)
    {
        if (voiceover.Resource is RandomVoiceover random) _ = random.Next;
        if (!FindClip(voiceover.Resource))
        {
            Ignore(voiceover);
            return;
        }
        if (interrupted is not null)
        {
            Guard.Raise(interrupted.OnInterrupt, interrupted.Resource);
            interrupted.Stop();
            End(interrupted, isStopped: true, isInterrupted: true);
        }
        _currentVoiceover = voiceover;
        _activeVoiceovers.Add(voiceover);
        voiceover.PlaybackTime = 0;
        if (IsEnabled) voiceover.Play();
        // A sequence is disabled from its last line on.
        _disabledVoiceovers.RemoveAll(window => window.Resource.Equals(voiceover.Resource));
        TellStarted(voiceover);
    }

    /// <summary>A sequence leaves out lines that nobody can hear.</summary>
    private static bool FindClip(VoiceoverResource resource)
    {
        while (resource.AudioClip is null)
            if (resource is not VoiceoverSequence sequence || !sequence.Advance()) return false;
        return true;
    }

    private void Ignore(ManagedVoiceover voiceover)
    {
        Guard.Raise(voiceover.OnIgnore, voiceover.Resource);
        TellStarted(voiceover);
        TellEnded(voiceover);
        PlayNextInQueue();
    }

    private void TellStarted(ManagedVoiceover voiceover)
    {
        var resource = voiceover.Resource;
        Guard.Raise(VoiceoverStarted, voiceover);
        Guard.Raise(voiceover.OnStart, resource);
        resource.OnStarted();
        Disable(resource);
    }

    private void Disable(VoiceoverResource resource)
    {
        var disabled = resource is RandomVoiceover { DisableMode: DisableDurationMode.Individual } random ? random.Current : resource;
        float duration = disabled is { DisableDuration: > 0 } ? disabled.DisableDuration : resource.DisableDuration;
        if (disabled is null || duration <= 0 || _disabledVoiceovers.Exists(window => window.Resource.Equals(disabled))) return;
        _disabledVoiceovers.Add(new(disabled, resource.PlaybackDuration + duration));
    }

    // ---- A line ends ----

    /// <param name="isInterrupted">Those who wait their turn go on waiting: somebody else speaks already.</param>
    private void End(ManagedVoiceover voiceover, bool isStopped, bool isInterrupted = false)
    {
        _postPlaybackDelay = voiceover.PostPlaybackDelayDuration;
        _activeVoiceovers.Remove(voiceover);
        if (_currentVoiceover == voiceover) _currentVoiceover = null;
        if (!IsEnabled) voiceover.Stop();
        if (!isStopped && voiceover.Resource is VoiceoverSequence sequence && sequence.Advance() && FindClip(sequence))
        {
            Begin(voiceover);
            return;
        }
        TellEnded(voiceover);
        if (voiceover.Resource is VoiceoverSequence finished) finished.Reset();
        if (!isInterrupted) PlayNextInQueue();
    }

    private void TellEnded(ManagedVoiceover voiceover)
    {
        Guard.Raise(voiceover.OnEnd, voiceover.Resource);
        // Who was ignored may share a line with the random one or the sequence that speaks, and must not take its sound away.
        if (!_activeVoiceovers.Exists(active => ReferenceEquals(LineOf(active), LineOf(voiceover)))) voiceover.Resource.OnEnded();
        Guard.Raise(VoiceoverEnded, voiceover);
    }

    private static VoiceoverResource? LineOf(ManagedVoiceover voiceover) => voiceover.Resource is VoiceoverResourceCollection several ? several.Current : voiceover.Resource;

    private void PlayNextInQueue()
    {
        if (_queuedVoiceovers.Count > 0)
        {
            if (IsPlaying || IsPaused) return;
            var next = _queuedVoiceovers[0];
            _queuedVoiceovers.RemoveAt(0);
            Begin(next);
        }
        else if (_isQueueInUse && !_activeVoiceovers.Exists(static voiceover => voiceover.WasQueued))
        {
            _isQueueInUse = false;
            Guard.Raise(OnQueueEmpty);
        }
    }

    // ---- Take lines away ----

    /// <summary>All of them. Of a random line or a sequence that is being said the end is told.</summary>
    public void Stop()
    {
        var current = _currentVoiceover;
        foreach (var voiceover in _activeVoiceovers) voiceover.Stop();
        if (current is { Resource: VoiceoverResourceCollection }) _activeVoiceovers.Remove(current);
        Clear(_activeVoiceovers);
        ClearDelayed();
        ClearQueued();
        if (current is not null) End(current, isStopped: true);
    }

    public void Stop(VoiceoverResource? resource)
    {
        if (resource == null)
        {
            Log.Warning("Passed null resource into Stop()");
            return;
        }
        foreach (var voiceover in _activeVoiceovers)
            if (voiceover.IsFor(resource)) voiceover.Stop();
        Remove(_activeVoiceovers, resource);
        Cancel(resource);
    }

    /// <summary>As if nobody had asked for it: what was said of it doesn't count, and it may be said again at once, from its beginning.</summary>
    public void CancelAndForget(VoiceoverResource resource)
    {
        Stop(resource);
        ClearSpecificVOFromCache(resource);
        _disabledVoiceovers.RemoveAll(window => window.Resource.Equals(resource));
    }

    public void StopCurrent()
    {
        if (_currentVoiceover is not { } current) return;
        current.Stop();
        End(current, isStopped: true);
    }

    public void Cancel(VoiceoverResource resource)
    {
        CancelDelayed(resource);
        CancelQueued(resource);
    }

    public void CancelDelayed(VoiceoverResource resource) => Remove(_pendingVoiceovers, resource);
    public void CancelQueued(VoiceoverResource resource) => Remove(_queuedVoiceovers, resource);
    public void ClearDelayed() => Clear(_pendingVoiceovers);
    public void ClearQueued() => Clear(_queuedVoiceovers);

    /// <summary>Random lines and sequences begin anew.</summary>
    public void ClearCached() => _cachedCollections.Clear();
    public void ClearSpecificVOFromCache(VoiceoverResource voResource) => _cachedCollections.RemoveAll(cached => cached.Equals(voResource));

    /// <summary>Without a word to anybody.</summary>
    public void UnloadAllVoiceovers(bool unloadUnusedAssets = false)
    {
        _currentVoiceover?.Stop();
        _currentVoiceover = null;
        _isQueueInUse = false;
        Clear(_activeVoiceovers);
        ClearDelayed();
        ClearQueued();
        _disabledVoiceovers.Clear();
        _cachedCollections.Clear();
        if (unloadUnusedAssets) Resources.UnloadUnused();
    }

    private static void Remove(List<ManagedVoiceover> voiceovers, VoiceoverResource resource) => voiceovers.RemoveAll(voiceover =>
    {
        if (!voiceover.IsFor(resource)) return false;
        voiceover.Destroy();
        return true;
    });

    private static void Clear(List<ManagedVoiceover> voiceovers)
    {
        foreach (var voiceover in voiceovers) voiceover.Destroy();
        voiceovers.Clear();
    }

    // ---- Pause ----

    public void Pause() => AudioPause.Request(this, Sounds.Narrator);
    public void Resume() => AudioPause.Release(this);

    // A program that is paused has no focus either.
    protected override void OnFocused(bool focused) => FollowPause();

    private void FollowPause()
    {
        bool isPaused = AudioPause.IsPaused(Sounds.Narrator) || !App.IsFocused;
        if (isPaused == IsPaused) return;
        IsPaused = isPaused;
        foreach (var voiceover in _activeVoiceovers.FindAll(static one => one.AudioSource != null))
            if (isPaused) voiceover.Pause();
            else voiceover.Resume();
    }

    // ---- Listen to a line that somebody else asked for ----

    public void AddCallback(string clipName, Action<VoiceoverResource?>? onStart = null, Action<VoiceoverResource?>? onEnd = null, Action<VoiceoverResource?>? onPause = null,
        Action<VoiceoverResource?>? onResume = null, Action<VoiceoverResource?>? onInterrupt = null)
    {
        if (Find(clipName) is not { } voiceover)
        {
            Log.Warning($"The VO: {clipName} is not currently playing, pending, or queued. VO OnEnd fired immediately.");
            Guard.Raise(onEnd, null);
            return;
        }
        voiceover.OnStart += onStart;
        voiceover.OnEnd += onEnd;
        voiceover.OnPause += onPause;
        voiceover.OnResume += onResume;
        voiceover.OnInterrupt += onInterrupt;
    }

    public void RemoveCallback(string clipName, Action<VoiceoverResource?>? onStart = null, Action<VoiceoverResource?>? onEnd = null, Action<VoiceoverResource?>? onPause = null,
        Action<VoiceoverResource?>? onResume = null, Action<VoiceoverResource?>? onInterrupt = null)
    {
        if (Find(clipName) is not { } voiceover) return;
        voiceover.OnStart -= onStart;
        voiceover.OnEnd -= onEnd;
        voiceover.OnPause -= onPause;
        voiceover.OnResume -= onResume;
        voiceover.OnInterrupt -= onInterrupt;
    }

    public void ClearCallbacks(VoiceoverResource resource)
    {
        ArgumentNullException.ThrowIfNull(resource);
        if (resource is not VoiceoverResourceCollection collection) Find(resource.Name)?.ClearCallbacks();
        else
            foreach (var member in collection.Voiceovers)
                if (member is not null) Find(member.Name)?.ClearCallbacks();
    }

    private ManagedVoiceover? Find(string clipName) =>
        _activeVoiceovers.Concat(_pendingVoiceovers).Concat(_queuedVoiceovers).FirstOrDefault(voiceover => voiceover.Resource.AudioClip?.Name == clipName);

    private static ManagedVoiceover? Find(List<ManagedVoiceover> voiceovers, VoiceoverResource resource) => voiceovers.Find(voiceover => voiceover.IsFor(resource));
}
