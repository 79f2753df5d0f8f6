using System.Runtime.CompilerServices;

namespace Kestry.Vellox.Tests;

/// <summary>What only tests need.</summary>
internal static partial class Game
{
    /// <summary>All outdoor locations. A test that uses this list also checks locations that are added later.</summary>
    public static TheoryData<string> OutdoorLocations =>
    [
        .. from location in Locations.LocationInfo.All
           where Resources.Exists($"Scenery/{location.ID.Value}/Ways")
           select location.ID.Value
    ];

    [ModuleInitializer]
    internal static void SpeedUpTests()
    {
        SpeedUp();
        // The game calls this when it starts, but not all tests start the game.
        StoredRecords.Register();
    }

    /// <summary>Removes the NPCs that walk around in the current location, even those not loaded yet.</summary>
    /// <remarks>
    /// Call this if an NPC must not be in the way or greet the player character. Where NPCs walk depends on everything
    /// in the location, so the test would fail after an unrelated change.
    /// </remarks>
    public static void RemoveStrollers(this Play play)
    {
        string?[] strollers = [GuidOf("StrollingMare"), GuidOf("StrollingStallion")];
        foreach (var proxy in Objects.FindActive<Trotlings.Proxies.TrotlingProxy>())
            if (strollers.Contains(proxy.AssetReference?.AssetGUID)) Objects.Destroy(proxy.Object);
        play.Step();
        Assert.Empty(Objects.FindActive<Trotlings.WanderingNpc>());

        static string? GuidOf(string npc) => AssetReference.To("Townsfolk/" + npc).AssetGUID;
    }
}
