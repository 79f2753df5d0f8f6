using Kestry.Core;
using Kestry.KestryNetwork;
using Kestry.Tagging;
using Kestry.UI;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;
using Kestry.Vellox.SaltmereBay;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.CrystalLumenhall;

/// <summary>The player's own room, in the palace behind the town.</summary>
/// <remarks>First-time players learn here how to furnish a room.</remarks>
public sealed class CrystalLumenhallStage : DollhouseStage
{
    public override ELocationID Location => ELocationID.CrystalLumenhall;

    protected override bool IsTutorial => IsFtuxIncomplete;

    internal static bool IsFtuxIncomplete => CoreServices.Get<IFtuxService>() is { IsDollhouseFtuxCompleted: false };

    protected override void PreloadStageAd()
    {
        if (!IsFtuxIncomplete) base.PreloadStageAd();
    }

    protected override void ShowStageAd()
    {
        if (!IsFtuxIncomplete) base.ShowStageAd();
    }
}

/// <summary>The view of the player's room. It offers the cross-promotion hub only after the tutorial.</summary>
public sealed class CrystalLumenhallStageView : StageView
{
    private bool _inFocus;

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        ShowKestryNetworkHubButton();
    }

    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        _inFocus = true;
        ShowKestryNetworkHubButton();
    }

    protected override void OnFocusLost()
    {
        base.OnFocusLost();
        _inFocus = false;
    }

    protected override void OnViewClosed()
    {
        base.OnViewClosed();
        if (_inFocus) KestryNetworkHubButtonManager.Instance.RemoveKestryNetworkHubButton(true);
    }

    private static void ShowKestryNetworkHubButton()
    {
        KestryNetworkHubButtonManager.Instance.RemoveKestryNetworkHubButton(true);
        if (!CrystalLumenhallStage.IsFtuxIncomplete) KestryNetworkHubButtonManager.Instance.ShowHubButton("CrystalLumenhall");
        else if (CoreServices.Get<IFtuxDollhouseService>() is { } tutorial)
        {
            tutorial.FtuxComplete -= ShowKestryNetworkHubButton;
            tutorial.FtuxComplete += ShowKestryNetworkHubButton;
        }
    }
}

/// <summary>
/// The button with the round door, which leads back to the town. <see cref="_spawnPointTag"/> determines where the
/// player arrives: at the palace, or at the door to another room.
/// </summary>
public sealed class CrystalLumenhallExitButton : KUIButtonEffect
{
    [Authored] private Tag _spawnPointTag = SaltmereBayTags.CrystalLumenhallPalaceSpawnPoint;

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        Journey.Begin("GO_TO_SALTMERE_BAY", _spawnPointTag);
    }
}
