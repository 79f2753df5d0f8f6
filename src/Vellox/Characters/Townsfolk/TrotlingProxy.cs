using Kestry.Characters;
using Kestry.Proxies.GameObjects;
using Kestry.Triggers;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Trotlings.Proxies;

/// <summary>Whom one can meet at some spot.</summary>
[Known]
public sealed class TrotlingProxySettings
{
    /// <summary>Says something when the child comes by.</summary>
    [Authored] private bool _isInteractive = true;
    [Authored] private AssetReference? _mare = null, _stallion = null;
    [Authored] private TrotlingPoseType[] _poses = [];
    [Authored] private NPCBodiesData? _skins = null;
    [Authored] private RandomVoiceoverVariants? _voices = null;

    public bool IsInteractive { get => _isInteractive; set => _isInteractive = value; }
    public AssetReference? Mare => _mare;
    public AssetReference? Stallion => _stallion;
    public TrotlingPoseType[] Poses { get => _poses; set => _poses = value; }
    public NPCBodiesData? Skins => _skins == null ? null : _skins;
    public RandomVoiceoverVariants? Voiceovers { get => _voices == null ? null : _voices; set => _voices = value; }
}

/// <summary>Stands for somebody who lives here. Who that is, is drawn anew on each visit.</summary>
public sealed class TrotlingProxy : GameObjectProxy<TrotlingProxyData>
{
    [Authored] private TrotlingProxySettings? _settings = null;
    private TrotlingBodySettings? _skin;
    private NPCSpawnPoint? _spot;

    public bool IsStallion { get; private set; }
    /// <summary>Counts until the Trotling is made.</summary>
    public bool IsInteractive { get => _settings!.IsInteractive; set => _settings!.IsInteractive = value; }

    /// <summary>A layout says how somebody stands there, and to whom they speak.</summary>
    public void StandAt(NPCSpawnPoint spot)
    {
        _spot = spot;
        if (_settings is not { } settings) return;
        settings.IsInteractive = spot.IsInteractive;
        settings.Poses = [spot.IdleState];
        settings.Voiceovers = spot.Voiceovers ?? settings.Voiceovers;
    }

    protected override void OnWake()
    {
        base.OnWake();
        if (_settings is not { } settings) return;
        IsStallion = Dice.Value >= 0.5f;
        _skin = settings.Skins?.GetNext(IsStallion);
        if ((IsStallion ? settings.Stallion : settings.Mare) is { } template) SetAssetReference(template);
    }

    protected override void OnInstanceCreated(object instance)
    {
        base.OnInstanceCreated(instance);
        if (instance is not SceneObject made || _settings is not { } settings || made.Get<NonPlayableTrotling>() is not { } trotling) return;
        if (made.Get<ITrigger>() is { } trigger) trigger.IsEnabled = settings.IsInteractive;
        if (_spot?.InteractionBounds is { Size: var size } reach && size != Vector3.Zero && made.Get<SphereCollider>() is { } ear) (ear.Center, ear.Radius) = (reach.Center, GetMaxComponent(reach.Extents));
        if (made.Get<ICharacterAnimator>() is { } animator) trotling.SetAnimator(new(animator));
        if (_skin is { } skin) trotling.SetSkin(skin);
        if (settings.Voiceovers is { } voiceovers) trotling.SetVoice(new(voiceovers, IsStallion));
        if (settings.Poses.Length > 0) trotling.SetPose(Dice.Pick(settings.Poses));
    }
}
