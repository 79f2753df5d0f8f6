namespace Kestry.Vellox.Rewards.Items;

/// <summary>The content of gifts when there are no other items left.</summary>
public sealed class CupcakeDefinition() : VelloxItemDefinition<OrderedItem>("Cupcake");
