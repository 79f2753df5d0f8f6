using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

[Known]
public sealed class AudioCollisionData
{
    [Authored] public bool LoopClipWhilePushing { get; set; }
    [Authored] public AudioClip? LoopingAudioClip { get; set; }
    [Authored] public bool PlayClipOnHit { get; set; }
    [Authored] public AudioClip[] OnHitClips { get; set; } = [];
}

/// <summary>The sounds of a collision, and the objects that cause these sounds.</summary>
/// <remarks>The objects are selected by tag, by layer, or both.</remarks>
[Known]
public sealed class AudioCollisionDataSettings
{
    [Authored] private AudioCollisionData _audioData = new();
    [Authored] private bool _useTags = false, _useLayers = false;
    [Authored] private Tag[] _collisionTags = [], _excludedCollisionTags = [];
    [Authored] private LayerMask _excludedCollisionLayers = LayerMask.None;

    public AudioCollisionData AudioData => _audioData;

    /// <summary>
    /// Returns how many sounds a collision with the object plays: one if its tag matches, and one if its layer does.
    /// </summary>
    public int CountMatches(SceneObject other)
    {
        if (IsObjectInTags(_excludedCollisionTags, other)) return 0;
        int tagMatches = _useTags && IsObjectInTags(_collisionTags, other) ? 1 : 0;
        int layerMatches = _useLayers && !_excludedCollisionLayers.Has(other.Layer) ? 1 : 0;
        return tagMatches + layerMatches;
    }

    private static bool IsObjectInTags(Tag[] tags, SceneObject other)
    {
        foreach (var tag in tags)
            if (tag.Contains(other)) return true;
        return false;
    }
}

/// <summary>Plays a sound when the object is hit, and a looping one while it is pushed.</summary>
public sealed class CollisionReactivePropAudio : Component
{
    /// <summary>Without this limit, a ball in a corner would play a new sound many times per second.</summary>
    private const int MaxPlayingClips = 3;

    [Authored] private AudioCollisionDataSettings[] _audioDataSettings = [];
    /// <summary>
    /// For each entry of <see cref="_audioDataSettings"/>: the looping sound, and the objects that are pushing this
    /// prop.
    /// </summary>
    /// <remarks>
    /// An object that touches the prop with several of its colliders is added to <c>Pushers</c> several times.
    /// </remarks>
    private (PropLoop Loop, List<SceneObject> Pushers)[] _pushLoops = [];

    protected override void OnWake() =>
        _pushLoops = [.. _audioDataSettings.Select(_ => (new PropLoop(this), new List<SceneObject>()))];

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        for (int i = 0; i < _audioDataSettings.Length; i++)
        {
            var data = _audioDataSettings[i].AudioData;
            int matches = _audioDataSettings[i].CountMatches(other);
            for (int time = 0; time < matches && data.PlayClipOnHit; time++)
                CoreServices.Get<IAudioService>()?.PlayRandomSFX(data.OnHitClips, MaxPlayingClips, isStageSFX: true);
            if (matches == 0 || !data.LoopClipWhilePushing) continue;
            _pushLoops[i].Pushers.Add(other);
            _pushLoops[i].Loop.Start(data.LoopingAudioClip);
        }
    }

    /// <remarks>Does not compare tags, because an object that is being destroyed may have lost them already.</remarks>
    protected override void OnContactEnded(SceneObject other)
    {
        foreach (var (loop, pushers) in _pushLoops)
            if (pushers.Remove(other) && pushers.Count == 0) loop.Stop(fadeOut: false);
    }

    protected override void OnDisabled()
    {
        foreach (var (loop, pushers) in _pushLoops)
        {
            pushers.Clear();
            loop.Stop(fadeOut: true);
        }
    }
}
