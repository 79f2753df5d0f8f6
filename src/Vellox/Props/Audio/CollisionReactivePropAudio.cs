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

/// <summary>What sounds, and at whose touch: others are known by a tag, or by their layer.</summary>
[Known]
public sealed class AudioCollisionDataSettings
{
    [Authored] private AudioCollisionData _audioData = new();
    [Authored] private bool _useTags = false, _useLayers = false;
    [Authored] private Tag[] _collisionTags = [], _excludedCollisionTags = [];
    [Authored] private LayerMask _excludedCollisionLayers = LayerMask.None;

    public AudioCollisionData AudioData => _audioData;

    /// <summary>How often it sounds for this one: once for each of the two ways in which it is known.</summary>
    public int CountMatches(SceneObject other)
    {
        if (IsObjectInTags(_excludedCollisionTags, other)) return 0;
        return (_useTags && IsObjectInTags(_collisionTags, other) ? 1 : 0) + (_useLayers && !_excludedCollisionLayers.Has(other.Layer) ? 1 : 0);
    }

    private static bool IsObjectInTags(Tag[] tags, SceneObject other)
    {
        foreach (var tag in tags)
            if (tag.Contains(other)) return true;
        return false;
    }
}

/// <summary>Knocks when it is hit, and rumbles while it is pushed.</summary>
public sealed class CollisionReactivePropAudio : Component
{
    /// <summary>A ball in a corner hits walls many times a second.</summary>
    private const int AtOnce = 3;

    [Authored] private AudioCollisionDataSettings[] _audioDataSettings = [];
    /// <summary>For each setting its sound, and who pushes now: once for each contact.</summary>
    private (PropLoop Loop, List<SceneObject> Pushers)[] _rumbles = [];

    protected override void OnWake() => _rumbles = [.. _audioDataSettings.Select(_ => (new PropLoop(this), new List<SceneObject>()))];

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        for (int i = 0; i < _audioDataSettings.Length; i++)
        {
            var data = _audioDataSettings[i].AudioData;
            int matches = _audioDataSettings[i].CountMatches(other);
            for (int time = 0; time < matches && data.PlayClipOnHit; time++) CoreServices.Get<IAudioService>()?.PlayRandomSFX(data.OnHitClips, AtOnce, isStageSFX: true);
            if (matches == 0 || !data.LoopClipWhilePushing) continue;
            _rumbles[i].Pushers.Add(other);
            _rumbles[i].Loop.Start(data.LoopingAudioClip);
        }
    }

    /// <remarks>Whoever is being destroyed may have lost its tags already.</remarks>
    protected override void OnContactEnded(SceneObject other)
    {
        foreach (var (loop, pushers) in _rumbles)
            if (pushers.Remove(other) && pushers.Count == 0) loop.Stop(fadeOut: false);
    }

    protected override void OnDisabled()
    {
        foreach (var (loop, pushers) in _rumbles)
        {
            pushers.Clear();
            loop.Stop(fadeOut: true);
        }
    }
}
