using Kestry.Audio;
using Kestry.Patterns.Singleton;

namespace Kestry.Voiceovers;

/// <summary>
/// Decides when voiceovers are played. After its delay, a voiceover is started, queued or ignored, or it interrupts the
/// current one.
/// </summary>
/// <remarks>
/// Callers may wait for the start and end callbacks of a voiceover. So both are also called if it is ignored, but not
/// if it is cancelled.
/// </remarks>
[UnscaledTime]
public sealed class VoiceoverManager : SingletonComponent<VoiceoverManager>
{
    /// <summary>A voiceover that can't be repeated yet.</summary>
    private record struct Cooldown(VoiceoverResource Resource, double SecondsLeft);

    private sealed record SuspendedVoiceovers(
        List<ManagedVoiceover> Pending,
        List<ManagedVoiceover> Queued,
        List<ManagedVoiceover> Active,
        ManagedVoiceover? Current,
        bool IsQueueInUse);

    /// <summary>
    /// By how much the volume of music and effects changes per second when a voiceover starts or ends.
    /// </summary>
    private const float FadeSpeed = 2;

    private static AudioSource? s_defaultAudioSource;

    private List<ManagedVoiceover> _pendingVoiceovers = [], _queuedVoiceovers = [], _activeVoiceovers = [];
    private SuspendedVoiceovers? _suspended;
    private readonly List<Cooldown> _disabledVoiceovers = [];

    /// <summary>
    /// Copies of the requested collections. Each copy remembers which of its voiceovers were already played. All of
    /// them are dropped when the next scene is loaded.
    /// </summary>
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

    /// <summary>Raised when the last queued voiceover has ended.</summary>
    public event Action? OnQueueEmpty;

    /// <summary>While this is false, voiceovers end immediately and are not audible.</summary>
    public bool IsEnabled { get; set; } = true;
    /// <summary>True while <see cref="AudioPause"/> pauses the voiceovers, or the app has no focus.</summary>
    public bool IsPaused { get; private set; }
    public bool IsPlaying => _activeVoiceovers.Exists(static voiceover => voiceover.IsPlaying);

    /// <summary>The volume of all music while a voiceover is playing, as a factor from 0 to 1.</summary>
    public float MusicVolume { get; set; } = 1;
    /// <summary>The volume of all sound effects while a voiceover is playing, as a factor from 0 to 1.</summary>
    public float EffectsVolume { get; set; } = 1;

    public override void Initialize()
    {
        base.Initialize();
        Object.Name = nameof(VoiceoverManager);
        Scene.WasLoaded += OnSceneLoaded;
        AudioPause.Changed += UpdatePause;
        UpdatePause();
        s_defaultAudioSource = AudioManager.Instance?.NarratorAudioSource;
    }

    public override void Clear()
    {
        base.Clear();
        Scene.WasLoaded -= OnSceneLoaded;
        AudioPause.Changed -= UpdatePause;
    }

    private void OnSceneLoaded(Scene scene) => _cachedCollections.Clear();

    // ---- Requests ----

    /// <param name="audioSource">Null for the narrator's audio source.</param>
    /// <param name="localeOverride">ID of a language that is preferred to the player's language.</param>
    public void Play(
        VoiceoverResource? resource,
        Action<VoiceoverResource?>? onStart = null,
        Action<VoiceoverResource?>? onEnd = null,
        Action<VoiceoverResource?>? onPause = null,
        Action<VoiceoverResource?>? onResume = null,
        Action<VoiceoverResource?>? onInterrupt = null,
        Action<VoiceoverResource?>? onIgnore = null,
        AudioSource? audioSource = null,
        string? localeOverride = null)
    {
        if (resource == null) return;
        var pending = Find(_pendingVoiceovers, resource);
        if (pending is null)
        {
            var source = audioSource != null ? audioSource : s_defaultAudioSource;
            pending = new ManagedVoiceover(this, Copy(resource, localeOverride), source);
            _pendingVoiceovers.Add(pending);
        }
        // Repeated requests play the voiceover only once, but the callbacks of each request are called.
        pending.OnStart += onStart;
        pending.OnEnd += onEnd;
        pending.OnPause += onPause;
        pending.OnResume += onResume;
        pending.OnInterrupt += onInterrupt;
        pending.OnIgnore += onIgnore;
    }

    /// <summary>
    /// Plays a voiceover only if no other one is playing. Use this for an explanation that players request by tapping
    /// something.
    /// </summary>
    /// <remarks>
    /// <see cref="Play"/> starts the cooldown even if the voiceover is ignored. The next taps would then have no
    /// effect.
    /// </remarks>
    public void PlayIfSilent(VoiceoverResource? resource)
    {
        if (!IsPlaying) Play(resource);
    }

    /// <summary>True if the voiceover is playing, queued, waiting for its delay, or suspended.</summary>
    /// <remarks>Fast enough to be called in every frame.</remarks>
    public bool IsPlayingOrQueued(VoiceoverResource resource)
    {
        if (IsIn(_activeVoiceovers) || IsIn(_pendingVoiceovers) || IsIn(_queuedVoiceovers)) return true;
        return _suspended is var (pending, queued, active, _, _) && (IsIn(active) || IsIn(pending) || IsIn(queued));

        bool IsIn(List<ManagedVoiceover> voiceovers)
        {
            foreach (var voiceover in voiceovers)
                if (voiceover.IsFor(resource)) return true;
            return false;
        }
    }

    /// <summary>True if the voiceover was played recently, so that it would be ignored now.</summary>
    public bool IsOnCooldown(VoiceoverResource resource) =>
        _disabledVoiceovers.Exists(cooldown => cooldown.Resource.Equals(resource));

    private VoiceoverResource Copy(VoiceoverResource resource, string? localeOverride)
    {
        if (_cachedCollections.Find(cached => cached.Equals(resource)) is { } existing) return existing;
        var copy = Objects.Copy(resource);
        copy.Name = resource.Name;
        copy.LocaleOverride = localeOverride ?? "";
        if (copy is VoiceoverResourceCollection collection) _cachedCollections.Add(collection);
        return copy;
    }

    // ---- Update: once per frame, in seconds of the audio clock ----

    protected override void Update()
    {
        double now = AudioClock.Dsp, elapsed = now - _previousDspTime;
        _previousDspTime = now;
        // Without focus, the voiceovers are paused, but they have not ended. So other sounds have to stay at their
        // lowered volume until the app has focus again.
        if (App.IsFocused)
        {
            UpdateVolume(Sounds.Music, MusicVolume, elapsed);
            UpdateVolume(Sounds.Effects, EffectsVolume, elapsed);
        }
        if (IsPaused) return;
        EndFinished(elapsed);
        UpdateCooldowns(elapsed);
        UpdatePending(elapsed);
    }

    private void EndFinished(double elapsed)
    {
        foreach (var voiceover in _activeVoiceovers) voiceover.PlaybackTime += elapsed;
        for (int i = 0; i < _activeVoiceovers.Count; i++)
        {
            var voiceover = _activeVoiceovers[i];
            bool isOver = !IsEnabled || voiceover.PlaybackTime >= voiceover.PlaybackDuration;
            if (isOver) End(voiceover, isStopped: false);
        }
        // The queue may have been waiting for a voiceover that has been removed.
        if (_activeVoiceovers.Count == 0) PlayNextInQueue();
    }

    private void UpdateCooldowns(double elapsed)
    {
        for (int i = _disabledVoiceovers.Count - 1; i >= 0; i--)
        {
            var cooldown = _disabledVoiceovers[i];
            if (!IsEnabled || cooldown.SecondsLeft <= 0) _disabledVoiceovers.RemoveAt(i);
            else _disabledVoiceovers[i] = cooldown with { SecondsLeft = cooldown.SecondsLeft - elapsed };
        }
    }

    private void UpdatePending(double elapsed)
    {
        _postPlaybackDelay = Math.Max(0, _postPlaybackDelay - elapsed);
        if (_postPlaybackDelay > 0) return;
        foreach (var voiceover in _pendingVoiceovers)
        {
            voiceover.IsDue = !IsEnabled || voiceover.DelayTime >= voiceover.DelayDuration;
            voiceover.DelayTime += elapsed;
        }
        // The callbacks may add or remove other voiceovers, so start again from the beginning of the list after each
        // call.
        for (int i = 0; i < _pendingVoiceovers.Count;)
        {
            var voiceover = _pendingVoiceovers[i];
            if (!voiceover.IsDue)
            {
                i++;
                continue;
            }
            _pendingVoiceovers.RemoveAt(i);
            StartQueueOrIgnore(voiceover);
            i = 0;
        }
    }

    private void UpdateVolume(Sounds kind, float volumeDuringVoiceover, double elapsed)
    {
        var group = AudioPause.GroupOf(kind);
        float volume = IsPlaying ? volumeDuringVoiceover : 1;
        group.Volume = Maths.MoveTowards(group.Volume, volume, FadeSpeed * (float)elapsed);
    }

    private void StartQueueOrIgnore(ManagedVoiceover voiceover)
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
        else if (resource.IsForced || resource.Priority > current.Resource.Priority)
            Begin(voiceover, interrupted: current);
        else
            Ignore(voiceover);
    }

    // ---- Start of a voiceover ----

    private void Begin(ManagedVoiceover voiceover, ManagedVoiceover? interrupted = null)
    {
        if (voiceover.Resource is RandomVoiceover random) _ = random.Next; // chooses the voiceover to play
        if (!FindClip(voiceover.Resource))
        {
            Ignore(voiceover);
            return;
        }
        if (interrupted is not null)
        {
            interrupted.OnInterrupted();
            interrupted.Stop();
            End(interrupted, isStopped: true, isInterrupted: true);
        }
        _currentVoiceover = voiceover;
        _activeVoiceovers.Add(voiceover);
        voiceover.Reset();
        if (IsEnabled) voiceover.Play();
        // In a sequence, each voiceover starts the cooldown again. Remove the previous cooldown first, because
        // RaiseStarted() keeps an existing one.
        _disabledVoiceovers.RemoveAll(cooldown => cooldown.Resource.Equals(voiceover.Resource));
        RaiseStarted(voiceover);
    }

    /// <summary>Returns false if there is no clip to play. A sequence skips voiceovers without a clip.</summary>
    private static bool FindClip(VoiceoverResource resource)
    {
        while (resource.AudioClip is null)
            if (resource is not VoiceoverSequence sequence || !sequence.Advance()) return false;
        return true;
    }

    private void Ignore(ManagedVoiceover voiceover)
    {
        voiceover.OnIgnored();
        RaiseStarted(voiceover);
        RaiseEnded(voiceover);
        PlayNextInQueue();
    }

    private void RaiseStarted(ManagedVoiceover voiceover)
    {
        Guard.Raise(VoiceoverStarted, voiceover);
        voiceover.OnStarted();
        StartCooldown(voiceover.Resource);
    }

    private void StartCooldown(VoiceoverResource resource)
    {
        VoiceoverResource? disabled = resource;
        if (resource is RandomVoiceover { DisableMode: DisableDurationMode.Individual } random)
            disabled = random.Current;
        if (disabled is null) return;
        float duration = disabled.DisableDuration > 0 ? disabled.DisableDuration : resource.DisableDuration;
        if (duration <= 0 || IsOnCooldown(disabled)) return;
        _disabledVoiceovers.Add(new(disabled, resource.PlaybackDuration + duration));
    }

    // ---- End of a voiceover ----

    /// <param name="isInterrupted">
    /// True if another voiceover interrupts this one. In that case, the next voiceover in the queue is not started.
    /// </param>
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
        RaiseEnded(voiceover);
        if (voiceover.Resource is VoiceoverSequence finished) finished.Reset();
        if (!isInterrupted) PlayNextInQueue();
    }

    private void RaiseEnded(ManagedVoiceover voiceover)
    {
        voiceover.OnEnded();
        Guard.Raise(VoiceoverEnded, voiceover);
    }

    internal bool IsInUse(VoiceoverResource? played) =>
        _activeVoiceovers.Exists(active => ReferenceEquals(active.PlayedResource, played));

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

    // ---- Stopping and cancelling ----

    /// <summary>
    /// Stops and cancels all voiceovers. The end callbacks are not called, except for the current voiceover if it is a
    /// random voiceover or a sequence.
    /// </summary>
    public void Stop()
    {
        DropSuspended();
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

    /// <summary>Cancels the voiceover and ends its cooldown, so it can be played again immediately.</summary>
    /// <remarks>A sequence starts again from its beginning.</remarks>
    public void CancelAndForget(VoiceoverResource resource)
    {
        Stop(resource);
        ClearSpecificVOFromCache(resource);
        _disabledVoiceovers.RemoveAll(cooldown => cooldown.Resource.Equals(resource));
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

    /// <summary>Forgets which voiceovers of each collection were played.</summary>
    /// <remarks>Sequences start again from their beginning.</remarks>
    public void ClearCached() => _cachedCollections.Clear();
    public void ClearSpecificVOFromCache(VoiceoverResource voResource) =>
        _cachedCollections.RemoveAll(cached => cached.Equals(voResource));

    /// <summary>Stops and cancels all voiceovers without calling their callbacks.</summary>
    public void UnloadAllVoiceovers(bool unloadUnusedAssets = false)
    {
        DropSuspended();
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

    private static void Remove(List<ManagedVoiceover> voiceovers, VoiceoverResource resource)
    {
        voiceovers.RemoveAll(voiceover =>
        {
            if (!voiceover.IsFor(resource)) return false;
            voiceover.Destroy();
            return true;
        });
    }

    private static void Clear(List<ManagedVoiceover> voiceovers)
    {
        foreach (var voiceover in voiceovers) voiceover.Destroy();
        voiceovers.Clear();
    }

    // ---- Pause ----

    public void Pause() => AudioPause.Request(this, Sounds.Narrator);
    public void Resume() => AudioPause.Release(this);

    // Also called when the app is paused, because it loses the focus then.
    protected override void OnFocused(bool focused) => UpdatePause();

    private void UpdatePause()
    {
        bool isPaused = AudioPause.IsPaused(Sounds.Narrator) || !App.IsFocused;
        if (isPaused == IsPaused) return;
        IsPaused = isPaused;
        foreach (var voiceover in _activeVoiceovers.FindAll(static active => active.AudioSource != null))
            if (isPaused) voiceover.Pause();
            else voiceover.Resume();
    }

    // ---- Suspension ----

    /// <summary>
    /// Pauses all current voiceovers and requests until <see cref="Continue"/> is called. New ones can be played in the
    /// meantime, for example those of a dialog.
    /// </summary>
    public void Suspend()
    {
        if (_suspended is not null) return;
        foreach (var voiceover in _activeVoiceovers) voiceover.Suspend();
        _suspended = new(
            _pendingVoiceovers, _queuedVoiceovers, _activeVoiceovers, _currentVoiceover, _isQueueInUse);
        _pendingVoiceovers = [];
        _queuedVoiceovers = [];
        _activeVoiceovers = [];
        _currentVoiceover = null;
        _isQueueInUse = false;
    }

    /// <summary>Stops the new voiceovers, and continues the suspended ones where they were.</summary>
    /// <remarks>Does nothing if <see cref="Stop()"/> has cancelled the suspended ones.</remarks>
    public void Continue()
    {
        if (_suspended is not { } suspended) return;
        _suspended = null;
        Stop();
        (_pendingVoiceovers, _queuedVoiceovers, _activeVoiceovers, _currentVoiceover, _isQueueInUse) = suspended;
        foreach (var voiceover in _activeVoiceovers)
        {
            voiceover.Continue();
            if (IsPaused) voiceover.Pause();
        }
    }

    private void DropSuspended()
    {
        if (_suspended is not var (pending, queued, active, _, _)) return;
        _suspended = null;
        Clear(pending);
        Clear(queued);
        Clear(active);
    }

    // ---- Callbacks for voiceovers that were requested elsewhere ----

    public void AddCallback(
        string clipName,
        Action<VoiceoverResource?>? onStart = null,
        Action<VoiceoverResource?>? onEnd = null,
        Action<VoiceoverResource?>? onPause = null,
        Action<VoiceoverResource?>? onResume = null,
        Action<VoiceoverResource?>? onInterrupt = null)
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

    public void RemoveCallback(
        string clipName,
        Action<VoiceoverResource?>? onStart = null,
        Action<VoiceoverResource?>? onEnd = null,
        Action<VoiceoverResource?>? onPause = null,
        Action<VoiceoverResource?>? onResume = null,
        Action<VoiceoverResource?>? onInterrupt = null)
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

    private ManagedVoiceover? Find(string clipName)
    {
        var requested = _activeVoiceovers.Concat(_pendingVoiceovers).Concat(_queuedVoiceovers);
        return requested.FirstOrDefault(voiceover => voiceover.Resource.AudioClip?.Name == clipName);
    }

    private static ManagedVoiceover? Find(List<ManagedVoiceover> voiceovers, VoiceoverResource resource) =>
        voiceovers.Find(voiceover => voiceover.IsFor(resource));
}
