using Kestry.Core;
using Kestry.Flow;
using Kestry.KestryNetwork;
using Kestry.Theatre;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Activities;

/// <summary>The child before the screen. Whoever has something to say in a place waits until that is seen.</summary>
public static class StageVisibility
{
    /// <summary>No screen lies over the place or is on its way, nor does the shelf with other toys.</summary>
    public static bool IsStageVisible =>
        (FlowManager.IsInstanceNull || FlowManager.Instance is { IsBusy: false, CurrentView: null or StageView }) && !KestryNetworkHubAdService.MoreKestryHubIsShowing();

    /// <summary>Nor is a gift being opened there.</summary>
    public static bool CanPlayVoiceover => IsStageVisible && CoreServices.Get<IShimmerPayoffService>() is not { IsPayoffRunning: true };
}
