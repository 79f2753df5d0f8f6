using Kestry.Core;
using Kestry.Flow;
using Kestry.KestryNetwork;
using Kestry.Theatre;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Activities;

/// <summary>Checks whether the player can see the current stage.</summary>
/// <remarks>Voiceovers and events in the stage have to wait while it is covered.</remarks>
public static class StageVisibility
{
    /// <summary>
    /// True if no other view and no cross-promotion hub covers the stage, and no view change is in progress.
    /// </summary>
    public static bool IsStageVisible => IsStageOnTop && !KestryNetworkHubAdService.MoreKestryHubIsShowing();

    private static bool IsStageOnTop =>
        FlowManager.IsInstanceNull || FlowManager.Instance is { IsBusy: false, CurrentView: null or StageView };

    /// <summary>True if the stage is visible and no gift is being opened. Gifts have their own voiceovers.</summary>
    public static bool CanPlayVoiceover =>
        IsStageVisible && CoreServices.Get<IShimmerPayoffService>() is not { IsPayoffRunning: true };
}
