using Kestry.Flow;
using Kestry.Types;

namespace Kestry.Vellox.Locations;

/// <summary>Where the child can be.</summary>
public sealed class ELocationID : TypeSafeEnum
{
    public static readonly ELocationID None = new();
    public static readonly ELocationID LandingPage = new();
    public static readonly ELocationID CrystalLumenhall = new();
    public static readonly ELocationID FlightShow = new();
    public static readonly ELocationID SaltmereBay = new();
    public static readonly ELocationID Beach = new();
    public static readonly ELocationID Garden = new();
    public static readonly ELocationID NimbrelHeights = new();

    private ELocationID() { }

    public static implicit operator ELocationID(string value) => CastedImplicitOperator<ELocationID>(value);
}

/// <summary>Which action of the flow leads to a place.</summary>
public static class LocationFlowActions
{
    private static readonly Dictionary<ELocationID, string> s_flowActions = new()
    {
        [ELocationID.SaltmereBay] = "GO_TO_SALTMEREBAY_STAGE",
        [ELocationID.Beach] = "GO_TO_SLMBEACH_STAGE",
        [ELocationID.Garden] = "GO_TO_SLMGARDEN_STAGE",
        [ELocationID.NimbrelHeights] = "GO_TO_NIMBRELHEIGHTS_STAGE",
        [ELocationID.CrystalLumenhall] = "GO_TO_CRYSTALLUMENHALL_STAGE",
        [ELocationID.FlightShow] = "GO_TO_FLIGHT_SHOW"
    };

    /// <summary>Empty for a place that nobody travels to.</summary>
    public static string GetFlowAction(ELocationID location) => s_flowActions.GetValueOrDefault(location, "");

    /// <summary>Some way of the flow leads there. A place that nobody has built yet has none, and is closed wherever it can be seen.</summary>
    public static bool IsOpen(ELocationID location) => FlowManager.IsInstanceNull || FlowManager.Instance.FlowActions.ContainsKey(GetFlowAction(location));
}
