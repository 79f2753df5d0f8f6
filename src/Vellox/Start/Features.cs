using Kestry.Analytics.Amplitude;
using Kestry.Debugging.Dashboard;
using Kestry.Legal;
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
public static class Features
{
    /// <summary>In the program's first lines: how a record is stored is asked once and for all.</summary>
    public static void Register()
    {
        Feature.All =
        [
            new CharactersFeature(), new InventoryFeature(), new ProgressionFeature(), new ActivitiesFeature(), new SkillsFeature(), new MinigamesFeature(), new PropsFeature(), new DollhouseFeature(),
            new TutorialsFeature()
        ];
        foreach (var room in Feature.All) room.AddFormatters();
        Dashboard.GameTabs = [static () => new ActivitiesTab(), static () => new BenchmarkingTab(), static () => new MarketingTab(), static () => new ShimmerTab(), static () => new SpawningTab()];
        App.Starting += DebugHotkeys.OnInitialize;
        // The game shows the legal notice at its start. Apps without one send their events immediately.
        App.Starting += static () => EventSender.MustWait = static () => LegalRequirementsManager.IsPopupPending;
    }
}
