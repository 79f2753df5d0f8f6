namespace Kestry.Vellox.Progression;

/// <summary>
/// Creates cupcakes. When there are no more items to win, each gift contains a cupcake. A character that eats one
/// leaves a trail for a while.
/// </summary>
public interface ICupcakeService
{
    /// <summary>Places a cupcake of the next kind in front of the player character.</summary>
    void CreateCupcake();
    /// <summary>Returns the icon of the cupcake that <see cref="CreateCupcake"/> will create next.</summary>
    AssetReference? GetNextCupcakeIconReference();
    void RemoveTrail();
}
