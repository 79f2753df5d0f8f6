namespace Kestry.TouchInput;

/// <summary>
/// The order in which the objects under a new touch are offered it. Distance only matters among equal priorities: there, the nearest object comes first.
/// Objects that the UI covers are not offered it at all.
/// </summary>
public enum TouchPriority
{
    /// <summary>Controls from which nothing else may take a touch: directional buttons, dialogs that have to be answered.</summary>
    Critical,
    Interface1, Interface2, Interface3,
    /// <summary>Dragging in an editor, such as furniture or a paintbrush.</summary>
    Interface4,
    /// <summary>Answer buttons of a dialog.</summary>
    Interface5,
    /// <summary>Sliders and scrolling lists in the scene, and touch blockers.</summary>
    Interface6,
    /// <summary>Characters, signs, and small buttons in the scene.</summary>
    High,
    /// <summary>Places to walk to, such as seats.</summary>
    High2,
    /// <summary>Other objects that can be tapped or carried, and lines to trace.</summary>
    Medium,
    /// <summary>
    /// Camera control. From here on, handlers are also offered touches that were too long for a tap, see <see cref="TouchHandler.TapTimeout"/>.
    /// </summary>
    Low,
    Low2,
    /// <summary>The default, as for buttons in the scene. Also for the ground, where a tap sends the player character.</summary>
    Lowest
}
