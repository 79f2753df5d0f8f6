using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>Plays sounds when its prop is touched or released, or when the player character reaches it.</summary>
public class PropAudioReaction : Component
{
    /// <summary>The prop on the same object, unless content assigns another one.</summary>
    [Authored] private Prop? _prop = null;
    [Authored] private bool _playOnCharacterInteract = false, _playOnTap = false, _playOnRelease = false;
    [Authored] private AudioClip[] _onCharacterInteractClip = [], _onTapClip = [], _onReleaseClip = [];

    protected override void OnWake()
    {
        _prop ??= Get<Prop>();
        if (_prop == null) return;
        if (_playOnTap) _prop.TouchBegan += OnPropTapped;
        if (_playOnRelease) _prop.TouchEnded += OnPropReleased;
        if (_playOnCharacterInteract && _prop is NavigatableHotspotProp hotspotProp)
            hotspotProp.PropHotspotEntered += OnPropCharacterInteraction;
    }

    protected override void OnDestroyed()
    {
        if (_prop is null) return;
        _prop.TouchBegan -= OnPropTapped;
        _prop.TouchEnded -= OnPropReleased;
        if (_prop is NavigatableHotspotProp hotspotProp) hotspotProp.PropHotspotEntered -= OnPropCharacterInteraction;
    }

    protected virtual void OnPropCharacterInteraction(Prop prop) => Play(_onCharacterInteractClip);
    protected virtual void OnPropReleased(Prop prop) => Play(_onReleaseClip);
    protected virtual void OnPropTapped(Prop prop) => Play(_onTapClip);

    private protected static void Play(AudioClip[] clips) =>
        CoreServices.Get<IAudioService>()?.PlayRandomSFX(clips, maxClipCount: -1, isStageSFX: false);
}

[Known]
public sealed class StackablePropVariantAudio
{
    /// <summary>
    /// The sounds are played when another prop is picked up from, or put down on, a prop with this tag.
    /// </summary>
    [Authored] public Tag? VariantTag { get; set; }
    [Authored] public AudioClip[] OnTapClip { get; set; } = [];
    [Authored] public AudioClip[] OnReleaseClip { get; set; } = [];
}

/// <summary>Plays different sounds depending on the prop below the one that is picked up or put down.</summary>
public sealed class StackablePropAudioReaction : PropAudioReaction
{
    [Authored] private List<StackablePropVariantAudio> _variantAudios = [];

    protected override void OnPropReleased(Prop prop)
    {
        if (FindVariant(prop) is { } variant) Play(variant.OnReleaseClip);
        else base.OnPropReleased(prop);
    }

    protected override void OnPropTapped(Prop prop)
    {
        if (FindVariant(prop) is { } variant) Play(variant.OnTapClip);
        else base.OnPropTapped(prop);
    }

    private StackablePropVariantAudio? FindVariant(Prop prop)
    {
        if (prop is not NavMeshDraggableProp draggable) return null;
        var below = StackableNavMeshProp.GetStackableBelow(prop.Transform, draggable.LastMovedRayHit);
        if (below is null) return null;
        return _variantAudios.Find(variant => variant.VariantTag?.Contains(below.Object) == true);
    }
}
