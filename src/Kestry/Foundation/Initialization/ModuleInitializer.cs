namespace Kestry.Initialization;

/// <summary>
/// Starts one module of the framework, once those it depends on have reported success. A failure is logged and leaves the others alone.
/// </summary>
public abstract class ModuleInitializer : ScriptableInitializer
{
    [Authored] protected List<ModuleInitializer?> Dependencies = [];

    /// <summary>Also asks whether the module is still in place.</summary>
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
            else Log.Warning($"{e.GetType().Name}: {e.Message}", this);
            OnFailure();
        }
    }

    /// <summary>Calls <see cref="ScriptableInitializer.OnSuccess"/> when the module runs; a later failure goes to <see cref="ScriptableInitializer.OnFailure"/>.</summary>
    protected abstract void InitializeModule();

    /// <summary>Ends the attempt.</summary>
    protected void Fail(string? reason) =>
        throw new ApplicationException(string.IsNullOrEmpty(reason) ? GetType().Name : $"{GetType().Name}: {reason}");

    public static string[] GetTypeNames(IEnumerable<ModuleInitializer?> initializers) =>
        [.. initializers.Where(i => i != null).Select(i => i!.GetType().Name)];

    public static List<ModuleInitializer> GetUninitialized(IEnumerable<ModuleInitializer?>? initializers) =>
        [.. (initializers ?? []).Where(i => i != null && !i.IsInitialized).Select(i => i!)];

    public static bool IsInitializationComplete(IEnumerable<ModuleInitializer?>? initializers) => GetUninitialized(initializers).Count == 0;

    private void AttemptInitialization()
    {
        // First, so that an initialized module whose dependency is gone fails again.
        if (GetUninitialized(Dependencies) is { Count: > 0 } missing) Fail($"Uninitialized dependencies ({string.Join(", ", GetTypeNames(missing))}).");
        if (IsInitialized)
        {
            OnSuccess();
            return;
        }
        if (!IsEnabled) Fail("Module is disabled.");
        InitializeModule();
    }
}

/// <summary>One whose settings are listed in the framework settings; without an entry there they are the defaults.</summary>
public abstract class ModuleInitializer<T> : ModuleInitializer where T : ModuleSettings, new()
{
    public T? Settings { get; private set; }

    public override bool IsEnabled => IsModuleEnabled(Settings, true);

    public static bool IsModuleEnabled(T? settings, bool defaultValue) => settings != null ? settings.IsEnabled : defaultValue;

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Settings = null;
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (FrameworkSettings.Instance is not { } all) throw new NullReferenceException("there are no framework settings");
        Settings = all.Get<T>() ?? Resources.Create<T>();
    }
}
