namespace Kestry.Vellox.Progression;

/// <summary>Creates cupcakes, which gifts contain once there is nothing left to win. Eating one gives a character a trail for a while.</summary>
public interface ICupcakeService
{
    /// <summary>Places a cupcake of the next kind in front of the player character.</summary>
    void CreateCupcake();
    /// <summary>Returns the icon of the cupcake that <see cref="CreateCupcake"/> will create next.</summary>
    AssetReference? GetNextCupcakeIconReference();
    void RemoveTrail();
}
