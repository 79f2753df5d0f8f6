using Kestry.Core;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Ftux;

/// <summary>Runs the tutorial when the player visits the town for the first time.</summary>
public sealed class FirstVisit : IStageTutorial, IDisposable
{
    /// <summary>
    /// GUID of the template with the objects of the tutorial, and ID of the character with which the player starts.
    /// </summary>
    private const string FtuxContainer = "c8da7e96305c54b4dae2a09779ec2f3e", FtuxCharacter = "Tansy";

    private readonly IFtuxService _ftux;
    private readonly Handle<SceneObject> _ftuxLoadHandle;

    public FirstVisit(Stage town, IFtuxService ftux)
    {
        _ftux = ftux;
        StageCharacterManager.LastSelectedCharacterId = FtuxCharacter;
        ftux.AdventureFtuxCompleted += OnAdventureFtuxCompleted;
        ftux.SetBackButtonExitEnabled(true);
        ftux.SetDraggablePropsActive(false);
        _ftuxLoadHandle = Content.Instantiate(FtuxContainer);
        _ftuxLoadHandle.Completed += ftux.OnContainerInstantiated;
        town.Loaded += ftux.OnFtuxStageLoaded;
    }

    public event Action? Ended;

    public bool IsRunning => !_ftux.IsAdventureFtuxCompleted;
    public float IntroDuration => 2;

    private void OnAdventureFtuxCompleted(IFtuxService ftux)
    {
        _ftux.AdventureFtuxCompleted -= OnAdventureFtuxCompleted;
        Guard.Raise(Ended);
    }

    /// <summary>Called when the stage is unloaded.</summary>
    /// <remarks>If the tutorial is not complete, the next visit starts it from the beginning.</remarks>
    public void Dispose()
    {
        _ftux.AdventureFtuxCompleted -= OnAdventureFtuxCompleted;
        if (!IsRunning || _ftux is not FtuxService unfinished) return;
        unfinished.Dispose();
        CoreServices.Set<IFtuxService>(new FtuxService());
    }
}
