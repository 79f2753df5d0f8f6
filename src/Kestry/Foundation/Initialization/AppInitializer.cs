namespace Kestry.Initialization;

/// <summary>
/// Starts the whole program: one module a frame in their order, then the game, then what follows it. No module waits for the one before;
/// what needs another one names it among its dependencies.
/// </summary>
public sealed class AppInitializer : Component
{
    internal const string GameInitializerPath = "Initialization/GameInitializer";

    [Authored] private ModuleInitializer?[] _moduleInitializers = [];
    [Authored] private ScriptableAction?[]? _postInitializationActions = null;

    private ModuleInitializer? _currentInitializer;
    private Queue<ModuleInitializer?>? _queuedInitializers;
    private GameInitializer? _game;
    private static InitializationScreen? s_initializationScreen;

    static AppInitializer() => Statics.Resetting += static () => s_initializationScreen = null;

    protected override void OnWake() => _queuedInitializers = new(_moduleInitializers);

    /// <summary>The game outlives this scene, which may be loaded again.</summary>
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
        if (!queue.TryDequeue(out var next)) return;         // the last one has not reported yet
        _currentInitializer = next;
        if (next == null) return;
        next.Succeeded -= OnSucceeded;
        next.Succeeded += OnSucceeded;
        next.Failed -= OnFailed;
        next.Failed += OnFailed;
        next.Initialize();
    }

    // Any success lifts the mark, also that of an earlier module: the game waits for no particular one.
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

    // ---- The screen shown meanwhile ----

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
