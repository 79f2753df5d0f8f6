using Kestry.Utilities;

namespace Kestry.Vellox.DevTools;

/// <summary>Add hotkeys for debugging here. There are none at the moment.</summary>
public static class DebugHotkeys
{
    public static void OnInitialize() =>
        PlayerLoopHooks.AddSubsystem<Phase.Update>(typeof(DebugHotkeys), static () => { });
}
