namespace Kestry.UI;

/// <summary>An input system that can be enabled and disabled, such as an event system.</summary>
public interface IInputSystemController
{
    string Id { get; }
    void DisableInputSystem();
    void EnableInputSystem();
}

/// <summary>Keeps one input system enabled at a time: the one that was activated last.</summary>
/// <remarks>When it is removed, the previous one is enabled again.</remarks>
public static class InputSystemHandler
{
    private static readonly Dictionary<string, IInputSystemController> s_registeredInputSystems =
        new(StringComparer.Ordinal);
    private static readonly Stack<string> s_idStack = new();
    private static IInputSystemController? s_defaultInputSystem;

    static InputSystemHandler() => Statics.Resetting += static () =>
    {
        s_registeredInputSystems.Clear();
        s_idStack.Clear();
        s_defaultInputSystem = null;
    };

    public static string? CurrentSystemId => s_idStack.TryPeek(out var id) ? id : null;

    private static IInputSystemController? Current =>
        CurrentSystemId is { } id ? s_registeredInputSystems.GetValueOrDefault(id) : null;

    // ---- Registration ----

    public static void RegisterSystem(IInputSystemController controller, bool activeOnRegistered)
    {
        if (!CanRegister(controller))
        {
            Log.Error($"Attempting to register the existing ID, {controller.Id}, or the existing systemcontroller is already registered.");
            return;
        }
        Log.Debug($"Adding new input system to be managed. New system id is '{controller.Id}' and its actuveOnRegisted value is... {activeOnRegistered}");
        s_registeredInputSystems.Add(controller.Id, controller);
        if (activeOnRegistered) ActivateSystem(controller.Id);
        else controller.DisableInputSystem();
    }

    /// <summary>Registers the system that is enabled when there is no other.</summary>
    /// <remarks>Only the first call has an effect.</remarks>
    public static void RegisterDefaultSystem(IInputSystemController controller)
    {
        if (s_defaultInputSystem is not null || !CanRegister(controller)) return;
        Log.Debug($"Registering new defaultInputSystem, '{controller.Id}'.");
        Current?.DisableInputSystem();
        s_registeredInputSystems.Add(controller.Id, controller);
        s_defaultInputSystem = controller;
        Push(controller);
    }

    private static bool CanRegister(IInputSystemController controller)
    {
        if (string.IsNullOrEmpty(controller.Id) || s_registeredInputSystems.ContainsKey(controller.Id)) return false;
        return !s_registeredInputSystems.ContainsValue(controller);
    }

    /// <summary>Removes a controller.</summary>
    /// <remarks>If a different controller is registered under the same ID, that one stays registered.</remarks>
    public static void DeregisterSystem(IInputSystemController controller)
    {
        if (ReferenceEquals(s_registeredInputSystems.GetValueOrDefault(controller.Id), controller))
            DeregisterSystem(controller.Id);
    }

    public static void DeregisterSystem(string id)
    {
        if (!s_registeredInputSystems.Remove(id, out var controller)) return;
        Log.Debug($"Deregistering input system '{id}'.");
        if (ReferenceEquals(controller, s_defaultInputSystem)) s_defaultInputSystem = null;
        if (CurrentSystemId != id) return;
        s_idStack.Pop();
        controller.DisableInputSystem();
        EnableCurrent();
    }

    // ---- Activation ----

    public static void ActivateSystem(string id)
    {
        if (!s_registeredInputSystems.TryGetValue(id, out var controller) || CurrentSystemId == id) return;
        if (CurrentSystemId is { } current)
            Log.Debug($"Switching between input systems. Swapping from '{current}' to '{id}'.");
        Current?.DisableInputSystem();
        Push(controller);
    }

    public static void DeactivateCurrentSystem()
    {
        if (s_idStack.Count == 0) return;
        Current?.DisableInputSystem();
        s_idStack.Pop();
        EnableCurrent();
    }

    public static void DisableCurrentSystemAndEnableDefault()
    {
        Current?.DisableInputSystem();
        s_idStack.Clear();
        EnableCurrent();
    }

    /// <summary>Enables the last activated <see cref="IInputSystemController"/> that is still registered.</summary>
    /// <remarks>If there is none, enables the default one.</remarks>
    private static void EnableCurrent()
    {
        while (s_idStack.Count > 0 && Current is null) s_idStack.Pop();
        if (Current is { } controller) controller.EnableInputSystem();
        else if (s_defaultInputSystem is not null) Push(s_defaultInputSystem);
    }

    private static void Push(IInputSystemController controller)
    {
        controller.EnableInputSystem();
        s_idStack.Push(controller.Id);
    }
}
