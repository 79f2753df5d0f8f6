namespace Kestry.Vellox.Progression;

/// <summary>When there is nothing left to win, a gift holds a cupcake: whoever eats it leaves a trail for a while.</summary>
public interface ICupcakeService
{
    /// <summary>Lays the next kind before the child's friend.</summary>
    void CreateCupcake();
    /// <summary>A picture of the one that will be next.</summary>
    AssetReference? GetNextCupcakeIconReference();
    void RemoveTrail();
}
