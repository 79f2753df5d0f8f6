using Kestry.Tagging;
using Kestry.Vellox.Layouts;

namespace Kestry.Vellox.Minigames.Posters;

public sealed class PosterTags(string value) : Tag(value)
{
    public static readonly PosterTags PosterSpawnPoint = new("PosterSpawnPoint");
    public static readonly PosterTags PosterLayoutSpawner = new("PosterLayoutSpawner");
}

/// <summary>Where a poster hangs.</summary>
public sealed class PosterSpawnPoint : LayoutSpawnPoint;

/// <summary>
/// Hangs up one picture after the other, on each visit elsewhere. Those that the child has painted since all were new keep their colours.
/// </summary>
public sealed class PosterSpawner : LayoutSpawner
{
    /// <summary>Of each picture its pencil drawing, how it looks with colours, and what flies up when it gets them.</summary>
    [Authored] private Texture?[] _posterTextures = [], _posterGraffitiTextures = [];
    [Authored] private SceneObject?[] _posterFX = [];

    private int _posterIndex;

    /// <summary>Before the posters come.</summary>
    public PosterActivityManager? ActivityManager { get; set; }

    protected override void OnWake() => _posterIndex = Dice.Range(0, _posterTextures.Length);

    public override void InstantiateAsset(SceneObject spawnedObject)
    {
        ArgumentNullException.ThrowIfNull(spawnedObject);
        var poster = spawnedObject.Get<PosterInteractable>() ?? throw new InvalidOperationException("_assetReference is missing PosterInteractable Component.");
        var manager = ActivityManager!;
        manager.TotalPosters++;
        (poster.Picture, poster.GraffitiPosterTex) = (_posterIndex, _posterGraffitiTextures[_posterIndex]);
        if (manager.IsPainted(_posterIndex)) poster.SprayPoster(useFX: false);
        else poster.SetPosterTexture(_posterTextures[_posterIndex]);
        if (_posterFX[_posterIndex] is { } puff) poster.PosterFX = Objects.Copy(puff, poster.Transform).Get<ParticleSystem>();
        _posterIndex = (_posterIndex + 1) % _posterTextures.Length;
        poster.Follow(manager);
    }
}
