using Kestry.Vellox.Props;

namespace Kestry.Vellox.Ftux;

/// <summary>
/// The tutorial that shows first-time players how to furnish their room. While it runs, the UI offers only what the
/// tutorial has already shown.
/// </summary>
/// <remarks>FTUX is short for "first-time user experience", and means the tutorials.</remarks>
public interface IFtuxDollhouseService
{
    /// <summary>
    /// In the step <c>FurnitureTab</c>, the player has to press the edit button. <c>Restore</c> ends the tutorial and
    /// unlocks the whole room.
    /// </summary>
    enum FtuxStep
    {
        Inactive = 0,
        Welcome = 1,
        FurnitureTab = 2,
        FurnitureDrag = 3,
        PostFurnitureDrag = 4,
        TextureTab = 5,
        TextureDrag = 6,
        Restore = 7,
        Complete = 8
    }

    event Action? FtuxComplete;
    bool IsFtuxCompleted { get; }
    FtuxStep ActiveFtuxStep { get; }

    /// <summary>Starts the tutorial as soon as no loading screen covers the room.</summary>
    /// <remarks>Call it after the room and its UI have loaded.</remarks>
    void Initialize();
    /// <summary>Sets the targets for the pointers that show the player what to do.</summary>
    void DefineTrayPositions(
        Transform trayCenterTransform,
        Transform trayDragTransform,
        Transform editButtonTransform,
        Transform textureTabTransform);

    /// <summary>
    /// Prepares a prop for the tutorial. Call this each time it has been loaded, because the new object needs the same
    /// settings and event handlers.
    /// </summary>
    /// <param name="tag">One of the <see cref="FtuxDollhouseTags"/>.</param>
    void RegisterProp(string tag, EditModeProp prop);

    // ---- Player actions ----

    /// <summary>While the player drags something, hides the animated hints that show what to do next.</summary>
    void OnDragStarted();
    /// <summary>
    /// Call when the player has taken a piece of furniture out of its tray, and is still dragging it.
    /// </summary>
    void AddSpawnedFurniture(EditModeProp prop);
    void OnTextureTabOpened();
    /// <summary>Call when the player has returned from the tray with the paints to that with the furniture.</summary>
    void OnFurnitureTabOpened();
    void OnTexturePainted();
}
