using System.ComponentModel;
using Kestry.Tagging;
using Kestry.Vellox.Events;

namespace Kestry.Vellox.Ftux;

/// <summary>A step of the tutorial in which the player learns to furnish the room.</summary>
/// <param name="next">None for the last step.</param>
public sealed class FtuxDollhouseState(
    FtuxDollhouseState.States state,
    FtuxDollhouseState.States next,
    Action? stateStartCallback,
    EventWrapper stateEndTrigger)
    : FtuxState(GetName(state), GetName(next == States.None ? state : next), stateStartCallback, stateEndTrigger)
{
    public enum States
    {
        None = 0,
        Welcome = 1,
        EditButton = 2,
        FurnitureDrag = 3,
        TextureTab = 4,
        TextureDrag = 5,
        Restore = 6
    }

    public static string GetName(States state) =>
        Enum.GetName(state) ?? throw new InvalidEnumArgumentException(nameof(state), (int)state, typeof(States));
}

/// <summary>Tags by which the room tutorial finds its props and pointers.</summary>
public sealed class FtuxDollhouseTags(string value) : Tag(value)
{
    public static readonly FtuxDollhouseTags FtuxDollhouseProp = new("FtuxDollhouseProp");
    public static readonly FtuxDollhouseTags FtuxDollhouseTansy = new("FtuxDollhouseTansy");
    public static readonly FtuxDollhouseTags FtuxDollhouseChair = new("FtuxDollhouseChair");
    public static readonly FtuxDollhouseTags FtuxPointerHand = new("FtuxPointerHand");
    public static readonly FtuxDollhouseTags FtuxPointerBrush = new("FtuxPointerBrush");
}
