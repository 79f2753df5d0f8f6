namespace Kestry.Vellox.Props;

/// <summary>A surface on which props can be put, even though it is not part of the walkable ground.</summary>
public interface IStackingSurface
{
    /// <summary>The draggable prop that the surface belongs to, or null.</summary>
    DraggableProp? Owner { get; }
    /// <summary>The box on top of which props can stand.</summary>
    BoxCollider? Top { get; }
}

/// <summary>
/// A character in the room. A touch on a visible part of it selects the character, even if the collider of a piece of
/// furniture is in front.
/// </summary>
public interface ICharacterFigure;

/// <summary>A table, a shelf or a step.</summary>
public sealed class StackingSurface : Component, IStackingSurface
{
    public DraggableProp? Owner => Object.InParents<DraggableProp>();
    public BoxCollider? Top => Get<BoxCollider>();
}
