using Kestry.Debugging.Dashboard;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.DevTools;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Inventory;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Tutorials;

namespace Kestry.Vellox;

/// <summary>The game's rooms in their order: what a place gets from a later one may use what it got from an earlier one.</summary>
public static class Rooms
{
    /// <summary>In the program's first lines: how a record is stored is asked once and for all.</summary>
    public static void Open()
    {
        Room.All =
        [
            new CharactersRoom(), new InventoryRoom(), new ProgressionRoom(), new ActivitiesRoom(), new SkillsRoom(), new MinigamesRoom(), new PropsRoom(), new DollhouseRoom(),
            new TutorialsRoom()
        ];
        foreach (var room in Room.All) room.AddRecords();
        Dashboard.GameTabs = [static () => new ActivitiesTab(), static () => new BenchmarkingTab(), static () => new MarketingTab(), static () => new ShimmerTab(), static () => new SpawningTab()];
        App.Starting += DebugHotkeys.OnInitialize;
    }
}
