using Kestry.Vellox.Props;

namespace Kestry.Vellox.Ftux;

/// <summary>Teaches a new child to furnish the room. As long as it does, the room's screen offers only what the lesson has come to.</summary>
public interface IFtuxDollhouseService
{
    enum FtuxStep { Inactive = 0, Welcome = 1, FurnitureTab = 2, FurnitureDrag = 3, PostFurnitureDrag = 4, TextureTab = 5, TextureDrag = 6, Restore = 7, Complete = 8 }

    event Action? FtuxComplete;
    bool IsFtuxCompleted { get; }
    FtuxStep ActiveFtuxStep { get; }

    /// <summary>Once the room and its screen are there.</summary>
    void Initialize();
    /// <summary>Where its pointers lead to.</summary>
    void DefineTrayPositions(Transform trayCenterTransform, Transform trayDragTransform, Transform editButtonTransform, Transform textureTabTransform);

    /// <summary>Something that it needs has come.</summary>
    bool AddProp(string tag, EditModePropProxy proxy, EditModeProp prop);
    /// <summary>It has come anew. False when nothing with that tag is needed.</summary>
    bool UpdateProp(string tag, EditModePropProxy proxy, EditModeProp prop);

    // ---- What the child does ----

    /// <summary>Something is in its hand: no pointer is needed any more.</summary>
    void OnDragStarted();
    /// <summary>It has come out of its tray.</summary>
    void AddSpawnedFurniture(EditModePropProxy proxy);
    void OnTextureTabOpened();
    void OnTexturePainted();
}
