using Kestry.Core;
using Kestry.KestryNetwork;
using Kestry.UI;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Dollhouse.UI;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Props;
using Kestry.Vellox.SaltmereBay;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.CrystalLumenhall;

/// <summary>The child's own room, in the palace behind the town. Nothing in it is kept until somebody new has come a step further in its tutorial.</summary>
public sealed class CrystalLumenhallStage : DollhouseStage
{
    public override ELocationID Location => ELocationID.CrystalLumenhall;

    internal static bool IsFtuxIncomplete => CoreServices.Get<IFtuxService>() is { IsDollhouseFtuxCompleted: false };

    protected override ServiceCollection CreateServices()
    {
        var services = base.CreateServices();
        var (confine, props) = (new DollhousePropConfineService(), new DollhousePropService());
        services.Add<IDollhousePropConfineService>(confine);
        services.Add<IDollhousePropService>(props);
        props.Initialize(Location.Value, this);
        props.CanSaveData = props.HasSaveData || !IsFtuxIncomplete;
        Loaded += confine.GetViewPropConfine;
        Loaded += props.OnStageLoaded;
        Loaded += OpenEditor;
        return services;
    }

    private static void OpenEditor()
    {
        var editors = new List<EditModeUI>();
        DollhouseTags.DollhouseUIManager.GetElements(editors);
        foreach (var editor in editors) editor.Initialize();
        CoreServices.Get<IFtuxDollhouseService>()?.Initialize();
    }

    public override void Save()
    {
        KeepAll();
        base.Save();
    }

    /// <summary>What is in the child's hand is put down first.</summary>
    private static void KeepAll()
    {
        foreach (var thing in Objects.FindActive<EditModeProp>()) thing.PutDown();
        CoreServices.Get<IDollhousePropService>()?.SaveProxiesAndData();
    }

    protected override void PreloadStageAd()
    {
        if (!IsFtuxIncomplete) base.PreloadStageAd();
    }

    protected override void ShowStageAd()
    {
        if (!IsFtuxIncomplete) base.ShowStageAd();
    }
}

/// <summary>The room's screen. The way to the maker's other games is open once the tutorial is over.</summary>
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
        else if (CoreServices.Get<IFtuxDollhouseService>() is { } lesson)
        {
            lesson.FtuxComplete -= ShowKestryNetworkHubButton;
            lesson.FtuxComplete += ShowKestryNetworkHubButton;
        }
    }
}

/// <summary>The round door: back into the town, before the palace.</summary>
public sealed class CrystalLumenhallExitButton : KUIButtonEffect
{
    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        Journey.Begin("GO_TO_SALTMERE_BAY", SaltmereBayTags.CrystalLumenhallPalaceSpawnPoint);
    }
}
