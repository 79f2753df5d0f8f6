using Kestry.Characters;
using Kestry.Proxies.GameObjects;
using Kestry.Triggers;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Trotlings.Proxies;

/// <summary>Describes which NPCs can appear at a position.</summary>
[Known]
public sealed class TrotlingProxySettings
{
    /// <summary>Whether the NPC greets the player character when it comes near.</summary>
    [Authored] private bool _isInteractive = true;
    [Authored] private AssetReference? _mare = null, _stallion = null;
    [Authored] private TrotlingPoseType[] _poses = [];
    [Authored] private NPCBodiesData? _skins = null;
    [Authored] private RandomVoiceoverVariants? _voices = null;

    public bool IsInteractive { get => _isInteractive; set => _isInteractive = value; }
    public AssetReference? Mare => _mare;
    public AssetReference? Stallion => _stallion;
    public TrotlingPoseType[] Poses { get => _poses; set => _poses = value; }
    public NPCBodiesData? Skins => _skins.OrNull();
    public RandomVoiceoverVariants? Voiceovers { get => _voices.OrNull(); set => _voices = value; }
}

/// <summary>Creates an NPC whose sex and appearance are picked at random on each visit.</summary>
public sealed class TrotlingProxy : GameObjectProxy<TrotlingProxyData>
{
    [Authored] private TrotlingProxySettings? _settings = null;
    private TrotlingBodySettings? _skin;
    private NPCSpawnPoint? _spawnPoint;
    private bool _isSad;
    private Transform? _brokenObject;

    public bool IsStallion { get; private set; }
    /// <summary>Changes have no effect once the NPC has been created.</summary>
    public bool IsInteractive { get => _settings!.IsInteractive; set => _settings!.IsInteractive = value; }

    /// <summary>
    /// Applies the settings of a spawn point: the NPC's pose, its voiceovers, and the distance at which it greets the
    /// player character.
    /// </summary>
    public void ApplySpawnPoint(NPCSpawnPoint spawnPoint)
    {
        _spawnPoint = spawnPoint;
        if (_settings is not { } settings) return;
        settings.IsInteractive = spawnPoint.IsInteractive;
        settings.Poses = [spawnPoint.IdleState];
        settings.Voiceovers = spawnPoint.Voiceovers ?? settings.Voiceovers;
    }

    /// <summary>Makes the NPC look sad, or happy again. Can be called before the NPC has been created.</summary>
    /// <remarks>Quest givers are sad while they miss something or while something of theirs is broken.</remarks>
    /// <param name="brokenObject">The object that makes the NPC sad, if it is in the stage.</param>
    public void SetSad(bool isSad, Transform? brokenObject = null)
    {
        (_isSad, _brokenObject) = (isSad, brokenObject);
        (AssetInstance as SceneObject)?.Get<Attention>()?.SetSad(isSad, brokenObject);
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
        if (instance is not SceneObject sceneObject || _settings is not { } settings) return;
        if (sceneObject.Get<NonPlayableTrotling>() is not { } trotling) return;
        if (sceneObject.Get<ITrigger>() is { } trigger) trigger.IsEnabled = settings.IsInteractive;
        if (_spawnPoint?.InteractionBounds is { } bounds && bounds.Size != Vector3.Zero
            && sceneObject.Get<SphereCollider>() is { } greetingArea)
        {
            greetingArea.Center = bounds.Center;
            greetingArea.Radius = GetMaxComponent(bounds.Extents);
        }
        if (sceneObject.Get<ICharacterAnimator>() is { } animator) trotling.SetAnimator(new(animator));
        if (_skin is { } skin) trotling.SetSkin(skin);
        if (settings.Voiceovers is { } voiceovers) trotling.SetVoice(new(voiceovers, IsStallion));
        if (settings.Poses.Length > 0) trotling.SetPose(Dice.Pick(settings.Poses));
        if (_isSad) sceneObject.Get<Attention>()?.SetSad(true, _brokenObject);
    }
}
