using Kestry.Characters;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Rewards;
using Kestry.Saving.Experimental;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Rewards;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Tokens;
using Kestry.Vellox.Trays;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Initialization;

/// <summary>
/// Sets up what lives as long as the program, once the framework stands. What fails is logged and left out, and everything that asks for it goes
/// on without.
/// </summary>
public sealed class GameInitializer : Kestry.Initialization.GameInitializer
{
    private const string LaunchCountKey = "LaunchCount";

    /// <summary>For a journey without a screen of its own.</summary>
    [Authored] private LoadingScreenDescriptorAsset? _defaultLoadingScreen = null;
    /// <summary>By the flow actions of the journeys.</summary>
    [Authored] private LoadingScreenDescriptorAsset?[]? _loadingScreens = null;

    [Authored] private CharacterDescriptorAsset?[]? _characters = null;
    [Authored] private TokenDescriptorAsset?[]? _tokens = null;

    protected override void InitializeGame()
    {
        ConfigurationManager.Instance.Initialize();
        Guard.Run(IncrementLaunchCount);                    // first: all services may ask which start this is
        Guard.Run(SetupCharactersService);
        Guard.Run(static () => CoreServices.Set(new TelemetryService()));
        Guard.Run(SetupTokensService);
        Guard.Run(static () => CoreServices.Set<IRewardsService>(ShimmerReward.CreateService()));
        Guard.Run(SetupLoadingScreenService);
        Guard.Run(static () => CoreServices.Set<ICarouselService>(new KUICarouselService()));
        Guard.Run(static () => CoreServices.Set<ITrayIconMappingService>(new TrayIconMappingService()));
        Guard.Run(static () => CoreServices.Set<ITrayIconOrderService>(new TrayIconOrderService()));
        Guard.Run(static () => CoreServices.Set<IAudioService>(new AudioService()));
        Guard.Run(static () => CoreServices.Set<IFtuxService>(new FtuxService()));
        Guard.Run(static () => FlowManager.Instance.AppQuitConfirmationDialog = new QuitConfirmation());
    }

    /// <summary>A copy may still have the other one's id, and then takes nobody else away.</summary>
    private void SetupCharactersService()
    {
        var friends = (_characters ?? []).Where(static friend => friend != null).ToLookup(static friend => friend!.ID, StringComparer.OrdinalIgnoreCase);
        foreach (var same in friends)
            if (same.Count() > 1) Log.Warning($"the friends {string.Join(" and ", same.Select(static friend => $"\"{friend!.Name}\""))} have the same _id, \"{same.Key}\": only the first one comes");
        CoreServices.Set<ICharactersService>(new CharactersService(friends.Select(static same => same.First())));
    }

    /// <summary>Tokens lie where the child's character can fetch them, and a little above the ground.</summary>
    private void SetupTokensService()
    {
        var tokens = new TokensService(_tokens ?? []);
        var provider = new NavMeshPositionProvider(new(0, 0.2f, 0));
        foreach (var token in _tokens ?? [])
            if (token != null) tokens.SetPositionProvider(token.ID, provider);
        CoreServices.Set<ITokensService>(tokens);
    }

    private static void IncrementLaunchCount()
    {
        if (CoreServices.Get<ISavingService>() is { } saving) saving.Save(LaunchCountKey, saving.Load(LaunchCountKey, 1) + 1);
    }

    private void SetupLoadingScreenService()
    {
        var screens = new LoadingScreenService(_defaultLoadingScreen!);
        Guard.CallEach(_loadingScreens ?? [], screens.AddScreen);            // a copy may still have the other one's id
        CoreServices.Set<ILoadingScreensService>(screens);
    }
}
