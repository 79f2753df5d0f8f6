using Kestry.Utilities;

namespace Kestry.Vellox.DevTools;

/// <summary>The place for keys that try something out. There are none now.</summary>
public static class DebugHotkeys
{
    public static void OnInitialize() => PlayerLoopHooks.AddSubsystem<Phase.Update>(typeof(DebugHotkeys), static () => { });
}
