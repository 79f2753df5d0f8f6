using Kestry.Characters;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Rewards;
using Kestry.Saving.Experimental;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Rewards;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Tokens;
using Kestry.Vellox.Trays;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Initialization;

/// <summary>Creates services when the framework has been initialized. They exist until the game quits.</summary>
/// <remarks>If a service fails, the error is logged, and the game runs without it.</remarks>
public sealed class GameInitializer : Kestry.Initialization.GameInitializer
{
    /// <summary>The saved value is the number of the next launch: the first launch saves 2.</summary>
    private const string LaunchCountKey = "LaunchCount";

    /// <summary>Used for flow actions that have no loading screen of their own.</summary>
    [Authored] private LoadingScreenDescriptorAsset? _defaultLoadingScreen = null;
    /// <summary>The ID of each loading screen is the flow action for which it is shown.</summary>
    [Authored] private LoadingScreenDescriptorAsset?[]? _loadingScreens = null;

    [Authored] private CharacterDescriptorAsset?[]? _characters = null;
    [Authored] private TokenDescriptorAsset?[]? _tokens = null;

    protected override void InitializeGame()
    {
        ConfigurationManager.Instance.Initialize();
        // Has to run first, because all services can read the launch count.
        Guard.Run(IncrementLaunchCount);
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
        App.QuitQuestion = QuitConfirmation.AskToCloseWindow;
        Guard.Run(static () => TouchManager.Instance.HasSeveralPlayers = true);
        TapSeries.ReactionTime = 0.6f;
    }

    /// <summary>Uses only the first of several characters with the same ID.</summary>
    /// <remarks>A copied file may still contain the ID of the original.</remarks>
    private void SetupCharactersService()
    {
        var characters = (_characters ?? []).Where(static descriptor => descriptor != null);
        var charactersByID = characters.ToLookup(static descriptor => descriptor!.ID, StringComparer.OrdinalIgnoreCase);
        foreach (var group in charactersByID)
            if (group.Count() > 1)
                Log.Warning($"Characters {string.Join(" and ", group.Select(static descriptor => $"\"{descriptor!.Name}\""))} have the same _id \"{group.Key}\"; only the first one is used");
        var firstCharacters = charactersByID.Select(static group => group.First());
        CoreServices.Set<ICharactersService>(new CharactersService(firstCharacters));
    }

    /// <summary>Makes tokens appear where the player character can reach them, slightly above the ground.</summary>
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
        if (CoreServices.Get<ISavingService>() is { } saving)
            saving.Save(LaunchCountKey, saving.Load(LaunchCountKey, 1) + 1);
    }

    private void SetupLoadingScreenService()
    {
        var screens = new LoadingScreenService(_defaultLoadingScreen!);
        // Logs an error if two have the same ID, for example after copying a file.
        Guard.CallEach(_loadingScreens ?? [], screens.AddScreen);
        CoreServices.Set<ILoadingScreensService>(screens);
    }
}
