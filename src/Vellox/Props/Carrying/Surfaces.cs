namespace Kestry.Vellox.Props;

/// <summary>Things may be put on it, wherever it stands.</summary>
public interface IStackingSurface
{
    /// <summary>What it belongs to, if that can be carried itself.</summary>
    DraggableProp? Owner { get; }
}

/// <summary>A friend as a figure: others pass over furniture at the height of the floor.</summary>
public interface ICharacterFigure;

/// <summary>A table, a shelf or a step.</summary>
public sealed class StackingSurface : Component, IStackingSurface
{
    public DraggableProp? Owner => Object.InParents<DraggableProp>();
}
