using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Tokens;

/// <summary>
/// Base class of tokens. A token appears, waits, and is collected. Its collider is disabled while it appears or is
/// being collected.
/// </summary>
public abstract class TokenBehaviour : Component, IToken
{
    private const int MaxPickupSounds = 5;

    [Authored] private Collider? _collider = null;
    [Authored] private TokenCollectBehaviour? _collectBehaviour = null;
    [Authored] private TokenSpawnBehaviour? _spawnBehaviour = null;
    /// <summary>One of these is picked at random.</summary>
    [Authored] private List<AudioClip> _tokenPickupSFX = [];

    public event Action<IToken>? CollectionEnded;
    public event Action<IToken>? CollectionStarted;
    public event Action<IToken>? SpawningStarted;
    public event Action<IToken>? SpawningEnded;

    public SceneObject? SceneObject => IsMissing(this) ? null : Object;
    public bool IsCollecting { get; protected set; }

    protected override void OnEnabled()
    {
        if (_spawnBehaviour != null) _spawnBehaviour.Completed += OnSpawnBehaviourCompleted;
        if (_collectBehaviour != null) _collectBehaviour.Completed += OnCollectBehaviourCompleted;
    }

    protected override void OnDisabled()
    {
        if (_spawnBehaviour is not null) _spawnBehaviour.Completed -= OnSpawnBehaviourCompleted;
        if (_collectBehaviour is not null) _collectBehaviour.Completed -= OnCollectBehaviourCompleted;
    }

    // ---- Spawning ----

    public void Spawn(Vector3 initialPosition, Vector3 finalPosition, float delay)
    {
        OnSpawningStarted();
        if (_spawnBehaviour != null) _spawnBehaviour.Spawn(initialPosition, finalPosition, delay);
        else OnSpawningEnded();
    }

    protected virtual void OnSpawningStarted()
    {
        DisableCollider();
        Guard.Raise(SpawningStarted, this);
    }

    protected virtual void OnSpawningEnded()
    {
        EnableCollider();
        Guard.Raise(SpawningEnded, this);
    }

    private void OnSpawnBehaviourCompleted(TokenSpawnBehaviour behaviour) => OnSpawningEnded();

    // ---- Collection ----

    public virtual void Collect(bool skipCollectionBehaviour)
    {
        if (IsCollecting) return;
        IsCollecting = true;
        DisableCollider();
        Guard.Raise(CollectionStarted, this);
        CoreServices.Get<IAudioService>()?.PlayRandomSFX([.. _tokenPickupSFX], MaxPickupSounds, isStageSFX: false);
        if (_collectBehaviour == null || skipCollectionBehaviour) OnCollectionEnded();
        else _collectBehaviour.Activate();
    }

    protected virtual void OnCollectionEnded()
    {
        IsCollecting = false;
        EnableCollider();
        Guard.Raise(CollectionEnded, this);
    }

    private void OnCollectBehaviourCompleted(TokenCollectBehaviour behaviour) => OnCollectionEnded();

    // ---- Collider ----

    public void EnableCollider() => SetCollider(true);
    public void DisableCollider() => SetCollider(false);

    private void SetCollider(bool isEnabled)
    {
        if (_collider != null) _collider.Enabled = isEnabled;
    }
}
