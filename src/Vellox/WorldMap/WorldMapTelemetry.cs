using Kestry.Core;
using Kestry.Inventory;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.WorldMap;

/// <summary>Reports how much the player has unlocked, when the map is opened for the first time in a session.</summary>
public sealed class WorldMapTelemetry
{
    private static bool s_hasReported;

    static WorldMapTelemetry() => Statics.Resetting += static () => s_hasReported = false;

    public void OnViewOpened()
    {
        if (s_hasReported) return;
        s_hasReported = true;
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        telemetry.UpdatePercentUnlockedProps();
        telemetry.UpdateUnlockedCharacters(CoreServices.Get<IInventoryService>()?.GetCollection("Character").Count ?? 0);
    }
}
