namespace Kestry.Vellox.Rewards.Items;

/// <summary>For a gift when nothing else is left.</summary>
public sealed class CupcakeDefinition() : VelloxItemDefinition<OrderedItem>("Cupcake");
