namespace Kestry.Vellox.Ftux;

/// <summary>Guides a new player through the first visit to the town.</summary>
public interface IFtuxService
{
    event Action<IFtuxService>? AdventureFtuxCompleted;
    bool IsAdventureFtuxCompleted { get; }
    bool IsDollhouseFtuxCompleted { get; }
    /// <summary>Called when the objects of the tutorial have been added to the town, or could not be loaded.</summary>
    void OnContainerInstantiated(Handle<SceneObject> handle);
    void OnFtuxStageLoaded();
    void SetBackButtonExitEnabled(bool isEnabled);
    void SetAdventureFtuxCompleted(bool completed);
    void SetDollhouseFtuxCompleted(bool completed);
    void SetDraggablePropsActive(bool isActive);
    void SpawnNonPlayableCharacters();
}
