namespace Kestry.Vellox.Ftux;

/// <summary>Leads a new child through the first visit to the town.</summary>
public interface IFtuxService
{
    event Action<IFtuxService>? AdventureFtuxCompleted;
    bool IsAdventureFtuxCompleted { get; }
    bool IsDollhouseFtuxCompleted { get; }
    /// <summary>What the tutorial needs in the town has been made, or not.</summary>
    void OnContainerInstantiated(Handle<SceneObject> handle);
    void OnFtuxStageLoaded();
    void SetBackButtonExitEnabled(bool isEnabled);
    void SetAdventureFtuxCompleted(bool completed);
    void SetDollhouseFtuxCompleted(bool completed);
    void SetDraggablePropsActive(bool isActive);
    void SpawnNonPlayableCharacters();
}
