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
    /// <summary>The component that controls the furnishing UI, <see cref="UI.EditModeUI"/>.</summary>
    public static readonly DollhouseTags DollhouseUIManager = new("DollhouseUIManager");
}

/// <summary>
/// State and events that are shared by the props of a room, the trays, and the brush that paints the room. Exists as
/// long as the room is loaded.
/// </summary>
public interface IDollhouseService
{
    /// <summary>Raised when the brush is released. The argument is true if a surface was painted.</summary>
    event Action<bool>? BrushReleased;
    /// <summary>Raised when edit mode is turned on (true) or off (false).</summary>
    /// <remarks>In edit mode, the player furnishes the room.</remarks>
    event Action<bool>? EditModeEntered;
    event Action? PropDragged;
    /// <summary>Raised when a dragged prop is released.</summary>
    /// <remarks>The argument is true if the prop could be placed, or has returned to its tray.</remarks>
    event Action<bool>? PropReleased;
    /// <summary>Raised when the player drags a prop while edit mode is off.</summary>
    event Action? EditModeRequested;
    /// <summary>Raised when a prop or a button refuses a touch.</summary>
    event Action? Refused;
    /// <summary>Raised when the player taps the room itself, not a prop.</summary>
    /// <remarks>The argument is the position on the screen.</remarks>
    event Action<Vector2>? RoomTapped;

    int HeldProps { get; set; }
    /// <summary>True in edit mode, while the player furnishes the room.</summary>
    bool IsEnabled { get; }
    bool PaintingActive { get; set; }
    /// <summary>True while a tile in a tray is pressed. If several are, false as soon as one is released.</summary>
    bool IsDragging { get; set; }
    /// <summary>False until the room has loaded.</summary>
    bool IsTrayInteractable { get; set; }
    /// <summary>The panel with the trays.</summary>
    /// <remarks>
    /// It is shown in edit mode, and hidden while a prop or a brush is being dragged and no other hand uses the trays.
    /// </remarks>
    KUIPanel? Trays { get; set; }
    /// <summary>The panel with the button that opens the trays. It is shown outside edit mode.</summary>
    KUIPanel? EditButton { get; set; }

    int GetDecorCount();
    int GetFurnitureCount();
    int GetPaintedCount();

    /// <summary>Raises <see cref="EditModeRequested"/>.</summary>
    /// <remarks>If edit mode can be turned on, it is on when this method returns.</remarks>
    void AskForEditMode();
    void Refuse();
    void TapRoom(Vector2 position);
    /// <summary>
    /// Call when the player starts to drag a prop, and <see cref="OnDragEnded"/> when the prop has been released.
    /// </summary>
    void DragProp();
    void OnDragEnded(bool placementSuccess);
    void ReleaseBrush(bool paintingSuccess);
    /// <summary>
    /// Turns edit mode on or off, and raises <see cref="EditModeEntered"/> even if nothing has changed.
    /// </summary>
    void SetStatus(bool enabled);
}

public sealed class DollhouseService : IDollhouseService
{
    /// <summary>Part of the name of a piece of furniture that belongs to the room itself.</summary>
    /// <remarks>It is not counted as furniture of the player.</remarks>
    private const string RoomFurnitureName = "Wrennas_Corner";

    private readonly List<SceneObject> _counted = [];
    private readonly List<PaintableTarget> _surfaces = [];

    public event Action<bool>? BrushReleased;
    public event Action<bool>? EditModeEntered;
    public event Action? PropDragged;
    public event Action<bool>? PropReleased;
    public event Action? EditModeRequested;
    public event Action? Refused;
    public event Action<Vector2>? RoomTapped;

    public int HeldProps { get; set; }
    public bool IsEnabled { get; private set; }
    public bool PaintingActive { get; set; }
    public bool IsDragging { get; set; }
    public bool IsTrayInteractable { get; set; }
    public KUIPanel? Trays { get; set; }
    public KUIPanel? EditButton { get; set; }

    public int GetDecorCount() => Count(DollhouseTags.DecorProp);

    public int GetFurnitureCount()
    {
        int count = Count(DollhouseTags.FurnitureProp);
        bool isRoomCounted = _counted.Exists(static furniture =>
            furniture.Name.Contains(RoomFurnitureName, StringComparison.OrdinalIgnoreCase));
        return isRoomCounted ? count - 1 : count;
    }

    public int GetPaintedCount()
    {
        PaintableTags.DollhousePaintableSurface.GetElements(_surfaces);
        return _surfaces.Count(static surface => surface.IsPainted);
    }

    /// <summary>Counts only props that were instantiated in the room, not the objects of the scene file.</summary>
    private int Count(Tag tag)
    {
        tag.GetElements(_counted, static instance => instance.Name.Contains("Clone", StringComparison.Ordinal));
        return _counted.Count;
    }

    public void AskForEditMode() => Guard.Raise(EditModeRequested);
    public void Refuse() => Guard.Raise(Refused);
    public void TapRoom(Vector2 position) => Guard.Raise(RoomTapped, position);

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
