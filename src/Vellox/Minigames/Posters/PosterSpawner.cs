using Kestry.Tagging;
using Kestry.Vellox.Layouts;

namespace Kestry.Vellox.Minigames.Posters;

public sealed class PosterTags(string value) : Tag(value)
{
    public static readonly PosterTags PosterSpawnPoint = new("PosterSpawnPoint");
    public static readonly PosterTags PosterLayoutSpawner = new("PosterLayoutSpawner");
}

/// <summary>A position where a poster appears. The <see cref="PosterSpawner"/> chooses the picture.</summary>
public sealed class PosterSpawnPoint : LayoutSpawnPoint;

public sealed class PosterPicture : SettingsAsset
{
    [Authored] public Texture? Pencil { get; private set; }
    [Authored] public Texture? Colours { get; private set; }
    /// <summary>Particles that are played when the picture is coloured.</summary>
    [Authored] public SceneObject? Puff { get; private set; }
}

/// <summary>
/// Gives each spawned poster the next picture, beginning with a random one on each visit. Pictures that were coloured
/// since the last reset keep their colours.
/// </summary>
public sealed class PosterSpawner : LayoutSpawner
{
    [Authored] private PosterPicture[] _pictures = [];

    private int _posterIndex;

    /// <summary>Has to be set before the posters are spawned.</summary>
    public PosterActivityManager? ActivityManager { get; set; }

    protected override void OnWake() => _posterIndex = Dice.Range(0, _pictures.Length);

    public override void InstantiateAsset(SceneObject spawnedObject)
    {
        ArgumentNullException.ThrowIfNull(spawnedObject);
        var poster = spawnedObject.Get<PosterInteractable>() ?? throw new InvalidOperationException("_assetReference is missing PosterInteractable Component.");
        var (manager, picture) = (ActivityManager!, _pictures[_posterIndex]);
        _posterIndex = (_posterIndex + 1) % _pictures.Length;
        manager.TotalPosters++;
        (poster.ImageName, poster.GraffitiPosterTex) = (picture.Name, picture.Colours);
        if (manager.IsPainted(picture.Name)) poster.SprayPoster(useFX: false);
        else poster.SetPosterTexture(picture.Pencil);
        if (picture.Puff is { } puff) poster.PosterFX = Objects.Copy(puff, poster.Transform).Get<ParticleSystem>();
        // After SprayPoster, so that restoring a coloured poster grants no shimmer.
        poster.SetManager(manager);
    }
}
