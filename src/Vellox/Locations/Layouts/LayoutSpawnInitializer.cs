namespace Kestry.Vellox.Layouts;

/// <summary>
/// Picks one of several layouts at random on each visit, and creates the objects at its spawn points.
/// </summary>
public sealed class LayoutSpawnInitializer : Component
{
    [Authored] private SceneObject?[] _layouts = [];
    [Authored] private LayoutSpawner? _spawner = null;
    /// <summary>If false, <see cref="Initialize()"/> has to be called.</summary>
    [Authored] private bool _initializeOnStartup = true;
    [Authored] private bool _spawnOnInitialization = true;

    private bool _isInitialized;

    protected override void OnWake()
    {
        if (_initializeOnStartup) Initialize();
    }

    /// <summary>Only the first call has an effect.</summary>
    public void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        Initialize(_spawner!, _layouts, _spawnOnInitialization);
    }

    public static void Initialize(LayoutSpawner spawner, SceneObject?[] layouts, bool shouldSpawn)
    {
        ArgumentNullException.ThrowIfNull(spawner);
        ArgumentNullException.ThrowIfNull(layouts);
        // The spawn points have to exist before the spawner searches for them.
        if (layouts.Length > 0) Objects.Copy(Dice.Pick(layouts)!, spawner.Transform).KeepOutOfCopies().SetActive(true);
        if (shouldSpawn) spawner.Spawn();
    }
}
