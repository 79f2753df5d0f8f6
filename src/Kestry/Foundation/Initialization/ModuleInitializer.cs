namespace Kestry.Initialization;

/// <summary>
/// Initializes a module of the framework. Fails if one of its dependencies has not been initialized. A failure is
/// logged and does not affect other modules.
/// </summary>
public abstract class ModuleInitializer : ScriptableInitializer
{
    [Authored] protected List<ModuleInitializer?> Dependencies = [];

    /// <summary>True if the initialization has succeeded, and the module is still initialized.</summary>
    public override bool IsInitialized => base.IsInitialized && IsModuleInitialized;

    public virtual bool IsEnabled => true;
    public abstract bool IsModuleInitialized { get; }

    public override void Initialize()
    {
        try
        {
            AttemptInitialization();
        }
        catch (Exception e)
        {
            if (HaltOnFailure) Log.Exception(e, this);
            else if (e is ApplicationException) Log.Warning($"{e.GetType().Name}: {e.Message}", this); // thrown by Fail
            else Log.Warning(e.ToString(), this);
            OnFailure();
        }
    }

    /// <summary>
    /// Implementations have to call <see cref="ScriptableInitializer.OnSuccess"/> when the module is ready.
    /// </summary>
    /// <remarks>
    /// If the module fails, implementations throw an exception, or call <see cref="ScriptableInitializer.OnFailure"/>
    /// after this method has returned.
    /// </remarks>
    protected abstract void InitializeModule();

    /// <summary>Cancels the initialization by throwing an exception with the given reason.</summary>
    protected void Fail(string? reason) =>
        throw new ApplicationException(string.IsNullOrEmpty(reason) ? GetType().Name : $"{GetType().Name}: {reason}");

    public static string[] GetTypeNames(IEnumerable<ModuleInitializer?> initializers) =>
        [.. initializers.Where(i => i != null).Select(i => i!.GetType().Name)];

    public static List<ModuleInitializer> GetUninitialized(IEnumerable<ModuleInitializer?>? initializers) =>
        [.. (initializers ?? []).Where(i => i != null && !i.IsInitialized).Select(i => i!)];

    public static bool IsInitializationComplete(IEnumerable<ModuleInitializer?>? initializers) =>
        GetUninitialized(initializers).Count == 0;

    private void AttemptInitialization()
    {
        // Check the dependencies before IsInitialized: even an initialized module has to fail if one of its
        // dependencies is no longer initialized.
        if (GetUninitialized(Dependencies) is { Count: > 0 } missing)
            Fail($"Uninitialized dependencies ({string.Join(", ", GetTypeNames(missing))}).");
        if (IsInitialized)
        {
            OnSuccess();
            return;
        }
        if (!IsEnabled) Fail("Module is disabled.");
        InitializeModule();
    }
}

/// <summary>
/// A module initializer with settings. Uses the settings of its type in <see cref="FrameworkSettings"/>, or default
/// settings if there are none.
/// </summary>
public abstract class ModuleInitializer<T> : ModuleInitializer where T : ModuleSettings, new()
{
    public T? Settings { get; private set; }

    public override bool IsEnabled => IsModuleEnabled(Settings, true);

    public static bool IsModuleEnabled(T? settings, bool defaultValue) =>
        settings != null ? settings.IsEnabled : defaultValue;

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Settings = null;
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (FrameworkSettings.Instance is not { } framework)
            throw new NullReferenceException("FrameworkSettings not found (\"Resources/Initialization/FrameworkSettings\").");
        Settings = framework.Get<T>() ?? Resources.Create<T>();
    }
}
