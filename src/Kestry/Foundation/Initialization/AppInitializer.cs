namespace Kestry.Initialization;

/// <summary>
/// Starts the app: initializes one module per frame, then the game, and finally runs the post-initialization actions.
/// </summary>
/// <remarks>Modules do not wait for each other. A module fails if one of its dependencies is not ready.</remarks>
public sealed class AppInitializer : Component
{
    internal const string GameInitializerPath = "Initialization/GameInitializer";
    private static InitializationScreen? s_initializationScreen;

    [Authored] private ModuleInitializer?[] _moduleInitializers = [];
    [Authored] private ScriptableAction?[]? _postInitializationActions = null;

    private ModuleInitializer? _currentInitializer;
    private Queue<ModuleInitializer?>? _queuedInitializers;
    private GameInitializer? _game;

    static AppInitializer() => Statics.Resetting += static () => s_initializationScreen = null;

    protected override void OnWake() => _queuedInitializers = new(_moduleInitializers);

    /// <summary>
    /// Unsubscribes, because the game initializer outlives this scene, and the scene may be loaded again.
    /// </summary>
    protected override void OnDestroyed() => _game?.Succeeded -= OnGameInitializerSuccess;

    protected override void Update()
    {
        if (_queuedInitializers is null) return;
        if (_currentInitializer != null || _queuedInitializers.Count > 0)
        {
            Process(_queuedInitializers);
            return;
        }
        _queuedInitializers = null;
        Guard.Run(InitializeGame, this);
    }

    private void Process(Queue<ModuleInitializer?> queue)
    {
        // All modules were started, but the last one has not reported success yet.
        if (!queue.TryDequeue(out var next)) return;
        _currentInitializer = next;
        if (next == null) return;
        next.Succeeded -= OnSucceeded;
        next.Succeeded += OnSucceeded;
        next.Failed -= OnFailed;
        next.Failed += OnFailed;
        next.Initialize();
    }

    // Does not check which module has succeeded: if an earlier module succeeds late, the game may start before the last
    // module is ready.
    private void OnSucceeded(ScriptableInitializer initializer)
    {
        ArgumentNullException.ThrowIfNull(initializer);
        _currentInitializer = null;
    }

    private void OnFailed(ScriptableInitializer initializer)
    {
        ArgumentNullException.ThrowIfNull(initializer);
        if (!initializer.HaltOnFailure) _currentInitializer = null;
    }

    // ---- The game ----

    private void InitializeGame()
    {
        _game = Resources.Load<GameInitializer>(GameInitializerPath);
        if (_game is not null)
        {
            _game.Succeeded += OnGameInitializerSuccess;
            _game.Initialize();
        }
        else
        {
            Log.Warning($"Missing GameInitializer (\"Resources/{GameInitializerPath}\").");
            OnGameInitializerSuccess(null);
        }
    }

    private void OnGameInitializerSuccess(ScriptableInitializer? initializer)
    {
        if (s_initializationScreen != null) Guard.Run(s_initializationScreen.Hide, s_initializationScreen);
        Guard.CallEach(_postInitializationActions ?? [], static action => action.Invoke());
    }

    // ---- Initialization screen ----

    public static void Show(InitializationScreen template)
    {
        ArgumentNullException.ThrowIfNull(template);
        s_initializationScreen = Objects.Copy(template);
        s_initializationScreen.Hidden += OnHidden;
        s_initializationScreen.Show();
    }

    private static void OnHidden(InitializationScreen screen)
    {
        ArgumentNullException.ThrowIfNull(screen);
        screen.Hidden -= OnHidden;
        screen.Destroy();
    }
}
