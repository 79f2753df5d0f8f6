using Kestry.Core;
using Kestry.Tagging;
using Kestry.Utilities;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.SaltmereBay;

public sealed class SaltmereBayTags(string value) : Tag(value)
{
    public static readonly SaltmereBayTags BeachAccessSpawnPoint = new("BeachAccessSpawnPoint");
    public static readonly SaltmereBayTags CrystalLumenhallPalaceSpawnPoint = new("CrystalLumenhallPalaceSpawnPoint");
    public static readonly SaltmereBayTags FlightShowSpawnPoint = new("FlightShowSpawnPoint");
    public static readonly SaltmereBayTags GardenAccessSpawnPoint = new("GardenAccessSpawnPoint");
    public static readonly SaltmereBayTags SaltmereBayGazeboSpawnPoint = new("SaltmereBayGazeboSpawnPoint");
    public static readonly SaltmereBayTags TownCenterSpawnPoint = new("TownCenterSpawnPoint");
    public static readonly SaltmereBayTags TrotlingsSpawner = new("TrotlingsSpawner");
    public static readonly SaltmereBayTags NimbrelHeightsAccessSpawnPoint = new("NimbrelHeightsAccessSpawnPoint");
}

/// <summary>The town, where a new child begins: the first visit is led by the tutorial, and has no layout until that is over.</summary>
public sealed class SaltmereBayStage : OutdoorStage
{
    private const string FtuxContainer = "c8da7e96305c54b4dae2a09779ec2f3e", FtuxCharacter = "Tansy";
    /// <summary>Seconds that the camera and whatever else waits leave to the tutorial's beginning.</summary>
    private const float FtuxDelay = 2;

    private bool _isFtuxActive;
    private Handle<SceneObject>? _ftuxLoadHandle;

    public override ELocationID Location => ELocationID.SaltmereBay;

    protected override IReadOnlyList<string> LayoutKeys { get; } =
    [
        "1075be2a302f2433b9788fbdd40f98c4", "47b0ba52d8b5a4b089895e421f6d514b", "cc47ba960c818432ba6c88fb75b49ce5", "51a6dbe2a748d4adfabe74c0ab2abf02",
        "d46ff633e505f4ad281a1f534e4ec63e", "4c8b8633d858e464c9683669fb642d26"
    ];

    protected override List<IStageLayer>? CreateStageLayers() => CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: false } ? [] : base.CreateStageLayers();

    public override void Initialize()
    {
        var ftux = CoreServices.Get<IFtuxService>();
        _isFtuxActive = ftux is { IsAdventureFtuxCompleted: false };
        if (_isFtuxActive) StageCharacterManager.LastSelectedCharacterId = FtuxCharacter;
        base.Initialize();
        if (_isFtuxActive) SetupFtux(ftux!);
    }

    protected override void OnLoaded()
    {
        if (!_isFtuxActive) base.OnLoaded();
        else
            DelayCall.BySeconds(FtuxDelay, () =>
            {
                if (!IsMissing(this) && Object.ActiveInHierarchy) base.OnLoaded();
            });
    }

    private void SetupFtux(IFtuxService ftux)
    {
        ArgumentNullException.ThrowIfNull(ftux);
        ftux.AdventureFtuxCompleted += OnAdventureFtuxCompleted;
        ftux.SetBackButtonExitEnabled(true);
        ftux.SetDraggablePropsActive(false);
        _ftuxLoadHandle = Content.Instantiate(FtuxContainer);
        _ftuxLoadHandle.Completed += ftux.OnContainerInstantiated;
        Loaded += ftux.OnFtuxStageLoaded;
    }

    private void OnAdventureFtuxCompleted(IFtuxService ftux)
    {
        ArgumentNullException.ThrowIfNull(ftux);
        ftux.AdventureFtuxCompleted -= OnAdventureFtuxCompleted;
        LoadLayers();
    }

    protected override void DisposeStage()
    {
        if (CoreServices.Get<IFtuxService>() is { } ftux) ftux.AdventureFtuxCompleted -= OnAdventureFtuxCompleted;
        base.DisposeStage();
    }
}
