using Kestry.Debugging.Dashboard;
using Kestry.Legal;
using Kestry.UserData;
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

/// <summary>The features of the game.</summary>
/// <remarks>Their order matters: a feature can use the services that earlier features have added to a stage.</remarks>
public static class Features
{
    /// <summary>Call this before anything else in the program.</summary>
    /// <remarks>The formatter of a type is only looked up once, so it must not be registered later.</remarks>
    public static void Register()
    {
        Feature.All =
        [
            new CharactersFeature(),
            new InventoryFeature(),
            new ProgressionFeature(),
            new ActivitiesFeature(),
            new SkillsFeature(),
            new MinigamesFeature(),
            new PropsFeature(),
            new DollhouseFeature(),
            new TutorialsFeature()
        ];
        foreach (var feature in Feature.All) feature.AddFormatters();
        Dashboard.GameTabs =
        [
            static () => new ActivitiesTab(),
            static () => new BenchmarkingTab(),
            static () => new MarketingTab(),
            static () => new ShimmerTab(),
            static () => new SpawningTab()
        ];
        App.Starting += DebugHotkeys.OnInitialize;
        // Send nothing about the player until the legal notice at the start of the game has been confirmed.
        // Apps without a legal notice do not set this, and send their data immediately.
        App.Starting += static () => DataSharing.IsOnHold = static () => LegalRequirementsManager.IsPopupPending;
    }
}
