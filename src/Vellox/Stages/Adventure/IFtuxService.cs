namespace Kestry.Vellox.Ftux;

/// <summary>Guides a new player through the first visit to the town.</summary>
/// <remarks>
/// FTUX means "first-time user experience": a tutorial. There is one in the town (<c>Adventure</c>) and one in the
/// player's room (<c>Dollhouse</c>).
/// </remarks>
public interface IFtuxService
{
    event Action<IFtuxService>? AdventureFtuxCompleted;
    bool IsAdventureFtuxCompleted { get; }
    bool IsDollhouseFtuxCompleted { get; }
    /// <summary>Called when the objects of the tutorial have been added to the town, or could not be loaded.</summary>
    void OnContainerInstantiated(Handle<SceneObject> handle);
    void OnFtuxStageLoaded();
    /// <summary>If true, the back button of the current view asks whether to quit the game.</summary>
    void SetBackButtonExitEnabled(bool isEnabled);
    void SetAdventureFtuxCompleted(bool completed);
    void SetDollhouseFtuxCompleted(bool completed);
    void SetDraggablePropsActive(bool isActive);
    void SpawnNonPlayableCharacters();
}
