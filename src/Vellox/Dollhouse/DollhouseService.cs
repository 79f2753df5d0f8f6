using Kestry.Tagging;
using Kestry.Vellox.Dollhouse.Painting;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse;

public sealed class DollhouseTags(string value) : Tag(value)
{
    public static readonly DollhouseTags DollhousePropConfiner = new("DollhousePropConfiner");
    public static readonly DollhouseTags DollhouseVirtualCameraManager = new("DollhouseVirtualCameraManager");
    public static readonly DollhouseTags FurnitureProp = new("FurnitureProp");
    public static readonly DollhouseTags DecorProp = new("DecorProp");
    public static readonly DollhouseTags DollhouseCameraTouchHandler = new("DollhouseCameraTouchHandler");
    public static readonly DollhouseTags DollhouseCanvas = new("DollhouseCanvas");
    /// <summary>The screen with which the child furnishes.</summary>
    public static readonly DollhouseTags DollhouseUIManager = new("DollhouseUIManager");
}

/// <summary>What things, trays and brush of the room have to know of each other. It lives as long as the room.</summary>
public interface IDollhouseService
{
    /// <summary>True when something was painted.</summary>
    event Action<bool>? BrushReleased;
    /// <summary>The child begins to furnish, or has ended.</summary>
    event Action<bool>? EditModeEntered;
    event Action? PropDragged;
    /// <summary>True when it could be put down.</summary>
    event Action<bool>? PropReleased;
    /// <summary>Somebody pulls at a thing while nobody furnishes.</summary>
    event Action? EditModeWanted;
    /// <summary>Something was touched in vain.</summary>
    event Action? Refused;

    /// <summary>Things in the child's hands.</summary>
    int HeldProps { get; set; }
    /// <summary>The child furnishes.</summary>
    bool IsEnabled { get; }
    bool PaintingActive { get; set; }
    /// <summary>A finger is on something in a tray. There is one at a time.</summary>
    bool IsDragging { get; set; }
    /// <summary>Nothing is on its way out of a tray.</summary>
    bool IsTrayInteractable { get; set; }
    /// <summary>They are away while something is carried.</summary>
    KUIPanel? Trays { get; set; }

    int GetDecorCount();
    int GetFurnitureCount();
    int GetPaintedCount();

    /// <summary>It may begin at once, or not at all.</summary>
    void AskForEditMode();
    void Refuse();
    void DragProp();
    void OnDragEnded(bool placementSuccess);
    void ReleaseBrush(bool paintingSuccess);
    /// <summary>Tells all things, also when nothing changes.</summary>
    void SetStatus(bool enabled);
}

public sealed class DollhouseService : IDollhouseService
{
    /// <summary>Belongs to the room and not to the child.</summary>
    private const string Fixture = "Wrennas_Corner";

    private readonly List<SceneObject> _counted = [];
    private readonly List<PaintableTarget> _surfaces = [];

    public event Action<bool>? BrushReleased;
    public event Action<bool>? EditModeEntered;
    public event Action? PropDragged;
    public event Action<bool>? PropReleased;
    public event Action? EditModeWanted;
    public event Action? Refused;

    public int HeldProps { get; set; }
    public bool IsEnabled { get; private set; }
    public bool PaintingActive { get; set; }
    public bool IsDragging { get; set; }
    public bool IsTrayInteractable { get; set; }
    public KUIPanel? Trays { get; set; }

    public int GetDecorCount() => Count(DollhouseTags.DecorProp);

    public int GetFurnitureCount()
    {
        int count = Count(DollhouseTags.FurnitureProp);
        return _counted.Exists(static thing => thing.Name.Contains(Fixture, StringComparison.OrdinalIgnoreCase)) ? count - 1 : count;
    }

    public int GetPaintedCount()
    {
        PaintableTags.DollhousePaintableSurface.GetElements(_surfaces);
        return _surfaces.Count(static surface => surface.IsPainted);
    }

    /// <summary>Only what was brought into the room, not what its scene is built of.</summary>
    private int Count(Tag tag)
    {
        tag.GetElements(_counted, static thing => thing.Name.Contains("Clone", StringComparison.Ordinal));
        return _counted.Count;
    }

    public void AskForEditMode() => Guard.Raise(EditModeWanted);
    public void Refuse() => Guard.Raise(Refused);

    public void DragProp()
    {
        HeldProps++;
        Guard.Raise(PropDragged);
    }

    public void OnDragEnded(bool placementSuccess)
    {
        HeldProps = Math.Max(0, HeldProps - 1);
        Guard.Raise(PropReleased, placementSuccess);
    }

    public void ReleaseBrush(bool paintingSuccess)
    {
        PaintingActive = false;
        Guard.Raise(BrushReleased, paintingSuccess);
    }

    public void SetStatus(bool enabled)
    {
        IsEnabled = enabled;
        Guard.Raise(EditModeEntered, enabled);
    }
}
