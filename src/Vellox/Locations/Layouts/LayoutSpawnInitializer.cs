namespace Kestry.Vellox.Layouts;

/// <summary>Draws one of several layouts on each visit, and has it filled.</summary>
public sealed class LayoutSpawnInitializer : Component
{
    [Authored] private SceneObject?[] _layouts = [];
    [Authored] private LayoutSpawner? _spawner = null;
    /// <summary>Otherwise somebody else says when.</summary>
    [Authored] private bool _initializeOnStartup = true;
    [Authored] private bool _spawnOnInitialization = true;

    private bool _isInitialized;

    protected override void OnWake()
    {
        if (_initializeOnStartup) Initialize();
    }

    /// <summary>Once.</summary>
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
        // Its spots have to be there before anybody looks for them.
        if (layouts.Length > 0) Objects.Copy(Dice.Pick(layouts)!, spawner.Transform).KeepOutOfCopies().SetActive(true);
        if (shouldSpawn) spawner.Spawn();
    }
}
