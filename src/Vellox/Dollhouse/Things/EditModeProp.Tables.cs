namespace Kestry.Vellox.Props;

// This file lets small props stand on furniture.
public partial class EditModeProp
{
    protected override bool IsStackable => _canPlaceOnStackingSurfaces;
    /// <remarks>Less than outdoors, because nothing can fall down in the room.</remarks>
    protected override float SupportedFraction => 0.5f;

    /// <summary>True for a prop that could stand on a table, and doesn't stand on the floor.</summary>
    private bool IsOnTable
    {
        get
        {
            if (!_canPlaceOnStackingSurfaces) return false;
            var start = Transform.Position + new Vector3(0, DragHeight, 0);
            return !Physics.Raycast(new(start, -Vector3.UnitY), out _, 2 * DragHeight, _terrainMask, TriggerMode.Ignore);
        }
    }

    /// <summary>Ignores what stands on a table. A prop that is held over a fruit bowl doesn't climb onto it.</summary>
    protected override bool CanSupport(Collider collider) =>
        base.CanSupport(collider) && collider.Object.InParents<EditModeProp>() is not { IsOnTable: true };
}
