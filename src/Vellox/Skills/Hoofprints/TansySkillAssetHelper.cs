using Kestry.Collections;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Skills;

/// <summary>Has what the trails of prints share, draws the next vase, and brings somebody who has broken it.</summary>
public sealed class TansySkillAssetHelper() : SkillAssets<TansySkillAssetData, PathFollowingTarget>("Skills/Hoofprints", "tansy")
{
    private sealed class Artifact(AssetReference? texture)
    {
        public AssetReference? Texture => texture;
        public TansySkillStartPoint? Start { get; set; }
        public PathCheckpoint? End { get; set; }
    }

    private readonly List<Artifact> _artifacts = [];
    private int _templatesToLoadCount;
    private ShuffleBag<Artifact>? _availableArtifacts;
    private Artifact? _current;
    private Handle<Texture>? _textureHandle;
    private Handle<SceneObject>? _trotlingHandle;
    private TrotlingProxy? _trotling;

    /// <summary>Whoever waits for them hears once.</summary>
    public event Action<TrotlingProxy>? TrotlingLoaded;

    public override bool IsDoneLoading => base.IsDoneLoading && PayoffVisuals != null && _templatesToLoadCount == 0 && _artifacts.Exists(IsWhole);
    public TansySkillPayoffVisuals? PayoffVisuals { get => field == null ? null : field; private set; }
    public AudioClip?[]? TansyPathSFX => AssetData?.TansyPathSFX;
    public int TansyPathSFXMaxCount => AssetData?.TansyPathSFXMaxCount ?? 0;

    protected override void Load(TansySkillAssetData data)
    {
        foreach (var line in data.Voiceovers) Add(line);
        _templatesToLoadCount = data.ArtifactPairSpots.Count * 2;
        foreach (var pair in data.ArtifactPairSpots)
        {
            var artifact = new Artifact(pair.ArtifactTextureReference);
            _artifacts.Add(artifact);
            TakeTemplate<TansySkillStartPoint>(pair.StartingHotspotReference, found => artifact.Start = found);
            TakeTemplate<PathCheckpoint>(pair.EndingCheckpointReference, found => artifact.End = found);
        }
        WhenLoaded<TansySkillPayoffVisuals>(data.PayoffReference?.Instantiate(), found =>
        {
            PayoffVisuals = found;
            if (found is { Object.ActiveSelf: true }) Log.Warning("Loaded payoff visuals are active, they should start inactive.");
        });
        base.Load(data);
    }

    private void TakeTemplate<T>(AssetReference? reference, Action<T?> use) where T : class => WhenLoaded<T>(reference?.Load<SceneObject>(), found =>
    {
        use(found);
        _templatesToLoadCount--;
    });

    // ---- Vases ----

    private static bool IsWhole(Artifact artifact) => artifact.Start != null && artifact.End != null;

    /// <summary>The next one; each comes up once before any does again.</summary>
    public void SelectNewArtifact()
    {
        _textureHandle?.Release();
        _availableArtifacts ??= new(_artifacts.FindAll(IsWhole));
        _current = _availableArtifacts.GetNext();
        _textureHandle = _current?.Texture is { KeyIsValid: true } texture ? Content.Load<Texture>(texture) : null;
        _textureHandle?.Completed += static done =>
        {
            if (done.Error is { } error) Log.Exception(error);
        };
    }

    public TansySkillStartPoint? GetArtifactForStartPoint() => _current?.Start is { } start ? Objects.Copy(start) : null;
    public PathCheckpoint? GetArtifactForEndPoint() => _current?.End is { } end ? Objects.Copy(end) : null;

    /// <summary>With none, if it cannot be had.</summary>
    public void GetArtifactTexture(Action<Texture?> onLoadedCallback)
    {
        ArgumentNullException.ThrowIfNull(onLoadedCallback);
        if (_textureHandle is null or { IsDone: true }) onLoadedCallback(_textureHandle?.Result);
        else _textureHandle.Completed += done => onLoadedCallback(done.Result);
    }

    // ---- Who has broken it ----

    /// <summary>All who ask get the same one, also while it is still on its way.</summary>
    public void GetNpc(Action<TrotlingProxy> callback)
    {
        if (_trotling != null)
        {
            callback(_trotling);
            return;
        }
        TrotlingLoaded += callback;
        if (_trotlingHandle is not null || AssetData?.TrotlingPrefabReference is not { KeyIsValid: true } template) return;
        _trotlingHandle = template.Instantiate();
        _trotlingHandle.WhenDone<TrotlingProxy>(Welcome);
    }

    private void Welcome(TrotlingProxy? trotling)
    {
        if (trotling is null) return;
        _trotling = trotling;
        trotling.IsInteractive = false;                     // who has something to tell does not greet
        trotling.LoadAssets();
        trotling.Activate();
        var waiting = TrotlingLoaded;
        TrotlingLoaded = null;
        Guard.Raise(waiting, trotling);
    }

    /// <summary>The next one is somebody else.</summary>
    public void SelectNewNpcSettings()
    {
        _trotlingHandle?.Release();
        (_trotlingHandle, _trotling) = (null, null);
    }

    public override void Dispose()
    {
        TrotlingLoaded = null;
        SelectNewNpcSettings();
        _textureHandle?.Release();
        base.Dispose();
    }
}
