namespace Kestry.Animations;

// Manages the clips that can be played: those of the controller, and others that are added at runtime. Each added clip
// replaces a placeholder clip.
public partial class KestryAnimator
{
    public const string RuntimeClipNamePrefix = "Custom";
    public const string RuntimeClipNameFormat = "Custom{0:D3}";

    private readonly Dictionary<string, Clip> _runtimeClips = [];
    // Names of the added clips, and of the placeholders that they replace.
    private readonly Dictionary<string, string> _runtimeTriggers = [];
    private OverrideController? _overrideController;

    public bool IsRuntimeControllerNull => _animator == null || _animator.Controller == null;

    public Clip[]? AllAnimations => GetAnimationClips();

    public Clip[]? GetAnimationClips()
    {
        Initialize();
        if (!IsRuntimeControllerNull) return _animator!.Controller!.Clips;
        Log.Error($"The AnimatorController of \"{Name}\" is missing", this);
        return null;
    }

    public Clip? GetAnimationClip(string animationClipName, bool inChildren = false)
    {
        if (GetAnimationClips() is not { } clips) return null;
        if (_runtimeClips.TryGetValue(animationClipName, out var runtime)) return runtime;
        if (FindByName(animationClipName, clips) is { } found) return found;
        if (!inChildren) return null;
        foreach (var other in _animator!.Object.AllInChildren<KestryAnimator>())
            if (other != this && other.GetAnimationClip(animationClipName) is { } otherClip) return otherClip;
        return null;
    }

    public bool HasAnimation(string animationName) => GetAnimationClip(animationName) is not null;
    public bool HasAnimationClip(Clip? animationClip) => animationClip != null && HasAnimation(animationClip.Name);

    /// <summary>In seconds; 0 if there is no such animation.</summary>
    public float GetAnimationClipLength(string animationName) =>
        FindByName(animationName, GetAnimationClips() ?? [])?.Length ?? 0;

    public bool IsPlaying() => _isPlaying;

    public bool IsPlaying(string animationName)
    {
        Initialize();
        var state = _runtimeTriggers.GetValueOrDefault(animationName, animationName);
        for (int layer = 0; _animator != null && layer < _animator.LayerCount; layer++)
            if (_animator.Current(layer).Is(state)) return true;
        return false;
    }

    private bool CanPlay(string? name)
    {
        if (string.IsNullOrEmpty(name) || IsRuntimeControllerNull) return false;
        return _runtimeClips.ContainsKey(name) || FindByName(name, _animator!.Controller!.Clips) is not null;
    }

    /// <summary>Like <see cref="CanPlay"/>, but logs a warning if there is no animation with this name.</summary>
    private bool CheckCanPlay(string? name)
    {
        if (CanPlay(name)) return true;
        if (!string.IsNullOrEmpty(name) && !IsRuntimeControllerNull)
        {
            var names = _animator!.Controller!.Clips.Select(static clip => clip.Name);
            Log.WarnOnce($"\"{Name}\" has no animation \"{name}\"{Spelling.Hint(name, names)}; the call is ignored");
        }
        return false;
    }

    // A plain loop, because a search with a lambda would allocate a delegate on each call, and this method is called
    // very often.
    private static Clip? FindByName(string name, Clip[] clips)
    {
        foreach (var clip in clips)
            if (clip.Name == name) return clip;
        return null;
    }

    private void ResetTriggers()
    {
        // Clips that were added at runtime have no trigger. So use hashes: the animator ignores unknown ones, but logs
        // an error for an unknown name.
        foreach (var clip in _animator!.Controller?.Clips ?? []) _animator.ResetTrigger(Animator.Hash(clip.Name));
    }

    // ---- Idle animations and controller ----

    public void SetIdleAnimations(List<Clip?> clips)
    {
        _defaultAnimations = clips;
        _defaultNames = null;
    }

    public void SetIdleAnimations(List<string> names) => _defaultNames = names;

    /// <summary>No clips can be added after this call: <see cref="AddAnimationClip"/> only logs a warning.</summary>
    public void SetAnimationController(Controller controller)
    {
        Initialize();
        if (_animator != null) _animator.Controller = controller;
        // Forget the clips that were added at runtime, because they replaced placeholders of the previous controller.
        _overrideController = null;
        _runtimeClips.Clear();
        _runtimeTriggers.Clear();
    }

    // ---- Clips that are added at runtime ----

    /// <summary>Plays the clip immediately, even if other animations are queued.</summary>
    public void PlayAnimationClip(
        Clip? animationClip,
        Dictionary<AnimationParameters, object?>? parameters = null,
        bool autoAddMissingClips = true)
    {
        if (animationClip == null) return;
        Initialize();
        if (!CanPlay(animationClip.Name) && autoAddMissingClips) AddAnimationClip(animationClip);
        if (CanPlay(animationClip.Name)) Begin(animationClip.Name, parameters, _lastAnimationName);
    }

    public void AddAnimationClip(Clip? clip)
    {
        if (clip == null) return;
        Initialize();
        if (_runtimeClips.ContainsKey(clip.Name))
            throw new ArgumentException($"\"{clip.Name}\" has been added already", nameof(clip));
        int capacity = (_overrideController?.Base?.Clips ?? []).Count(IsSlot);
        var slots = Enumerable.Range(0, capacity).Select(SlotName);
        var slot = slots.FirstOrDefault(name => !_runtimeTriggers.ContainsValue(name));
        if (slot is null)
        {
            Log.Warning($"All runtime AnimationClip slots are full (>= {capacity}). Please remove some unused runtime AnimationClips (or reimport with a larger \"Custom Animation Count\" value).", this);
            return;
        }
        clip.AddStartAndEndEvents();
        _runtimeClips[clip.Name] = clip;
        _runtimeTriggers[clip.Name] = slot;
        _overrideController![slot] = clip;
    }

    private static bool IsSlot(Clip clip) => clip.Name.Contains(RuntimeClipNamePrefix, StringComparison.Ordinal);
    private static string SlotName(int number) =>
        string.Format(System.Globalization.CultureInfo.InvariantCulture, RuntimeClipNameFormat, number);

    public void RemoveAnimationClip(string clipName)
    {
        if (string.IsNullOrEmpty(clipName) || !_runtimeTriggers.Remove(clipName, out var slot)) return;
        _runtimeClips.Remove(clipName);
        _overrideController![slot] = null;
    }

    // ---- Root ----

    /// <summary>Searches again as long as there is no root, because it may be added later.</summary>
    /// <remarks>A destroyed animator doesn't search, so callers needn't check whether it still exists.</remarks>
    private Transform? Root => _root = _root.OrNull() ?? (IsMissing(this) ? null : FindRoot(Transform));

    public bool IsRootActive => Root?.Object.ActiveSelf ?? true;
    public void ToggleRoot(bool isActive) => Root?.Object.SetActive(isActive);

    private static Transform? FindRoot(Transform from)
    {
        if (from.Name.Equals(RootName, StringComparison.OrdinalIgnoreCase)) return from;
        for (int i = 0; i < from.ChildCount; i++)
            if (FindRoot(from.Child(i)) is { } found) return found;
        return null;
    }
}
