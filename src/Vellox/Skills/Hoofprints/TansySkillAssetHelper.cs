using Kestry.Collections;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Skills;

/// <summary>
/// Loads the assets that all hoofprint trails share, selects the next vase, and loads the NPC that has broken it.
/// </summary>
public sealed class TansySkillAssetHelper()
    : SkillAssets<TansySkillAssetData, PathFollowingTarget>("Skills/Hoofprints", "tansy")
{
    /// <summary>A broken vase. One half stands at the start of the trail, the other half at its end.</summary>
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

    /// <summary>Raised when the NPC has been loaded. Each handler is called only once.</summary>
    public event Action<TrotlingProxy>? TrotlingLoaded;

    public override bool IsDoneLoading =>
        base.IsDoneLoading
        && PayoffVisuals != null
        && _templatesToLoadCount == 0
        && _artifacts.Exists(IsComplete);
    public TansySkillPayoffVisuals? PayoffVisuals { get => field.OrNull(); private set; }
    public AudioClip?[]? TansyPathSFX => AssetData?.TansyPathSFX;
    public int TansyPathSFXMaxCount => AssetData?.TansyPathSFXMaxCount ?? 0;

    protected override void Load(TansySkillAssetData data)
    {
        foreach (var voiceover in data.Voiceovers) Add(voiceover);
        _templatesToLoadCount = data.ArtifactPairSpots.Count * 2;
        foreach (var pair in data.ArtifactPairSpots)
        {
            var artifact = new Artifact(pair.ArtifactTextureReference);
            _artifacts.Add(artifact);
            LoadTemplate<TansySkillStartPoint>(pair.StartingHotspotReference, component => artifact.Start = component);
            LoadTemplate<PathCheckpoint>(pair.EndingCheckpointReference, component => artifact.End = component);
        }
        WhenLoaded<TansySkillPayoffVisuals>(data.PayoffReference?.Instantiate(), component =>
        {
            PayoffVisuals = component;
            if (component is { Object.ActiveSelf: true })
                Log.Warning("Loaded payoff visuals are active, they should start inactive.");
        });
        base.Load(data);
    }

    private void LoadTemplate<T>(AssetReference? reference, Action<T?> callback)
        where T : class =>
        WhenLoaded<T>(reference?.Load<SceneObject>(), component =>
    {
        callback(component);
        _templatesToLoadCount--;
    });

    // ---- Vases ----

    private static bool IsComplete(Artifact artifact) => artifact.Start != null && artifact.End != null;

    /// <summary>Selects the next vase at random. No vase is repeated before all of them have been used.</summary>
    public void SelectNewArtifact()
    {
        _textureHandle?.Release();
        _availableArtifacts ??= new(_artifacts.FindAll(IsComplete));
        _current = _availableArtifacts.GetNext();
        _textureHandle = _current?.Texture is { KeyIsValid: true } texture ? Content.Load<Texture>(texture) : null;
        _textureHandle?.Completed += static done =>
        {
            if (done.Error is { } error) Log.Exception(error);
        };
    }

    public TansySkillStartPoint? GetArtifactForStartPoint() =>
        _current?.Start is { } start ? Objects.Copy(start) : null;
    public PathCheckpoint? GetArtifactForEndPoint() => _current?.End is { } end ? Objects.Copy(end) : null;

    /// <summary>
    /// Passes the texture of the current vase to the callback as soon as it has been loaded, or null if there is none.
    /// </summary>
    public void GetArtifactTexture(Action<Texture?> onLoadedCallback)
    {
        ArgumentNullException.ThrowIfNull(onLoadedCallback);
        if (_textureHandle is null or { IsDone: true }) onLoadedCallback(_textureHandle?.Result);
        else _textureHandle.Completed += done => onLoadedCallback(done.Result);
    }

    // ---- NPC ----

    /// <summary>Passes the NPC to the callback, as soon as it has been loaded. All callers get the same NPC.</summary>
    public void GetNpc(Action<TrotlingProxy> callback)
    {
        if (_trotling != null)
        {
            callback(_trotling);
            return;
        }
        TrotlingLoaded += callback;
        if (_trotlingHandle is not null || AssetData?.TrotlingPrefabReference is not { KeyIsValid: true } template)
            return;
        _trotlingHandle = template.Instantiate();
        _trotlingHandle.WhenDone<TrotlingProxy>(OnNpcLoaded);
    }

    private void OnNpcLoaded(TrotlingProxy? trotling)
    {
        if (trotling is null) return;
        _trotling = trotling;
        trotling.IsInteractive = false;                     // touching an NPC that gives a mission triggers no greeting
        trotling.LoadAssets();
        trotling.Activate();
        var handlers = TrotlingLoaded;
        TrotlingLoaded = null;
        Guard.Raise(handlers, trotling);
    }

    /// <summary>Releases the NPC. The next mission gets another one.</summary>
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
