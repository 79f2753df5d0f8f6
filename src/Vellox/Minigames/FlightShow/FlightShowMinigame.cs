using Kestry.Core;
using Kestry.Utilities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Stages;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>The player chooses three aerobatic figures, draws each of them, and watches the character fly it.</summary>
public sealed class FlightShowMinigame : SelfManagedMinigame
{
    private const string Audience = "Audience", Cheering = "Cheer";

    private FlightShowData? _flightShowData;

    public FlightShowConfig? Config { get; set; }

    public override void Dispose()
    {
        base.Dispose();
        _flightShowData?.Dispose();
        _flightShowData = null;
        Config = null;
    }

    protected override void OnSceneLoaded()
    {
        _flightShowData = new();
        foreach (var step in Steps.OfType<FlightShowMinigameStep>())
            (step.ExitMinigame, step.Data, step.Config) = (Unload, _flightShowData, Config);
        base.OnSceneLoaded();
    }

    /// <summary>Ends the minigame after the applause.</summary>
    /// <remarks>During the applause, the character takes a bow, and the audience cheers.</remarks>
    protected override void OnLastStepEnded()
    {
        RootTransform?.FindBelow(Audience)?.Object.Get<ClipPlayer>()?.Play(Cheering);
        RootTransform?.Object.InChildren<Onlooker>()?.Rejoice();
        CoreServices.Get<IAudioService>()?.PlaySFX(Config?.Applause, isStageSFX: false);
        VoiceoverManager.Instance.Play(Config?.WellDone);
        DelayCall.BySeconds(Config?.ApplauseDuration ?? 0, Unload);
    }
}

/// <summary>
/// The asset lists each step of the flight show once. Two steps are repeated for each aerobatic figure: the player
/// draws the figure, and watches the character fly it.
/// </summary>
public sealed class FlightShowMinigameAsset : MinigameAsset<FlightShowMinigame>
{
    [Authored] private FlightShowConfig? _config = null;

    public override IMinigame? Instantiate()
    {
        if (base.Instantiate() is not FlightShowMinigame minigame) return null;
        minigame.Config = _config;
        var listed = Steps.Where(static asset => asset != null).ToList();
        int trace = listed.FindIndex(static asset => asset is TraceMoveStepAsset);
        int watch = listed.FindIndex(static asset => asset is WatchMoveStepAsset);
        for (int i = 1; trace >= 0 && watch >= 0 && i < FlightShowConfig.MoveCount; i++)
        {
            minigame.Steps.Insert(trace, listed[trace]!.Instantiate()!);
            minigame.Steps.Insert(watch, listed[watch]!.Instantiate()!);
        }
        return minigame;
    }
}
