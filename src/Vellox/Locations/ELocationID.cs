using Kestry.Types;

namespace Kestry.Vellox.Locations;

/// <summary>
/// The ID of a location that the player can visit. The fields are the IDs that are used in code. The name of any other
/// location with a stage scene is valid, too.
/// </summary>
public sealed class ELocationID : TypeSafeEnum
{
    public static readonly ELocationID None = new();
    public static readonly ELocationID LandingPage = new();  // the view with the play button
    public static readonly ELocationID CrystalLumenhall = new();  // the palace with the player's room
    public static readonly ELocationID FlightShow = new();
    public static readonly ELocationID SaltmereBay = new();  // the town
    public static readonly ELocationID Beach = new();
    public static readonly ELocationID Garden = new();
    public static readonly ELocationID NimbrelHeights = new();  // the city in the sky

    private ELocationID(string value = "") : base(value) { }

    public static implicit operator ELocationID(string value)
    {
        bool isMember = TryGetCastedValue<ELocationID>(value, out _);
        if (!isMember && Resources.Exists(LocationInfo.ScenePathOf(value))) return new(value);
        return CastedImplicitOperator<ELocationID>(value);
    }
}
