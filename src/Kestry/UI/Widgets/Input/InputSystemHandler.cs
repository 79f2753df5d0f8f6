namespace Kestry.UI;

/// <summary>Something that listens to fingers and keys and can be switched off.</summary>
public interface IInputSystemController
{
    string Id { get; }
    void DisableInputSystem();
    void EnableInputSystem();
}

/// <summary>Lets one input system listen at a time: the last one that was activated. When it goes, the one before it listens again.</summary>
public static class InputSystemHandler
{
    private static readonly Dictionary<string, IInputSystemController> s_registeredInputSystems = new(StringComparer.Ordinal);
    private static readonly Stack<string> s_idStack = new();
    private static IInputSystemController? s_defaultInputSystem;

    static InputSystemHandler() => Statics.Resetting += static () =>
    {
        s_registeredInputSystems.Clear();
        s_idStack.Clear();
        s_defaultInputSystem = null;
    };

    public static string? CurrentSystemId => s_idStack.TryPeek(out var id) ? id : null;

    private static IInputSystemController? Current => CurrentSystemId is { } id ? s_registeredInputSystems.GetValueOrDefault(id) : null;

    // ---- Who takes part ----

    public static void RegisterSystem(IInputSystemController controller, bool activeOnRegistered)
    {
        if (!CanRegister(controller))
        {
            Log.Error($"Attempting to register the existing ID, {controller.Id}, or the existing systemcontroller is already registered.");
            return;
        }
        s_registeredInputSystems.Add(controller.Id, controller);
        if (activeOnRegistered) ActivateSystem(controller.Id);
        else controller.DisableInputSystem();
    }

    /// <summary>Listens whenever nobody else does. There is one; a second one is passed over.</summary>
    public static void RegisterDefaultSystem(IInputSystemController controller)
    {
        if (s_defaultInputSystem is not null || !CanRegister(controller)) return;
        Current?.DisableInputSystem();
        s_registeredInputSystems.Add(controller.Id, controller);
        s_defaultInputSystem = controller;
        Push(controller);
    }

    private static bool CanRegister(IInputSystemController controller) =>
        !string.IsNullOrEmpty(controller.Id) && !s_registeredInputSystems.ContainsKey(controller.Id) && !s_registeredInputSystems.ContainsValue(controller);

    /// <summary>One that was refused leaves the other of its name alone.</summary>
    public static void DeregisterSystem(IInputSystemController controller)
    {
        if (ReferenceEquals(s_registeredInputSystems.GetValueOrDefault(controller.Id), controller)) DeregisterSystem(controller.Id);
    }

    public static void DeregisterSystem(string id)
    {
        if (!s_registeredInputSystems.Remove(id, out var controller)) return;
        if (ReferenceEquals(controller, s_defaultInputSystem)) s_defaultInputSystem = null;
        if (CurrentSystemId != id) return;
        s_idStack.Pop();
        controller.DisableInputSystem();
        EnableCurrent();
    }

    // ---- Who listens ----

    public static void ActivateSystem(string id)
    {
        if (!s_registeredInputSystems.TryGetValue(id, out var controller) || CurrentSystemId == id) return;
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

    /// <summary>Those that have gone meanwhile are passed over; in the end the default one listens.</summary>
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
