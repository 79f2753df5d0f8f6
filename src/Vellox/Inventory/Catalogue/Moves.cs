namespace Kestry.Vellox.Rewards.Items;

// Flight figures that the player can earn. The characters fly them in a minigame, the flight show.

public sealed class Move_01Definition() : VelloxItemDefinition<OrderedItem>("Bow", textKey: "Move_01");
public sealed class Move_02Definition() : VelloxItemDefinition<OrderedItem>("Circle", textKey: "Move_02");
public sealed class Move_03Definition() : VelloxItemDefinition<OrderedItem>("Crescent", textKey: "Move_03");
public sealed class Move_04Definition() : VelloxItemDefinition<OrderedItem>("Heart", textKey: "Move_04");
public sealed class Move_05Definition() : VelloxItemDefinition<OrderedItem>("Horseshoe", textKey: "Move_05");
public sealed class Move_06Definition() : VelloxItemDefinition<OrderedItem>("Loop", textKey: "Move_06");
public sealed class Move_07Definition() : VelloxItemDefinition<OrderedItem>("Loopdeloop", textKey: "Move_07");
public sealed class Move_08Definition() : VelloxItemDefinition<OrderedItem>("Pillow", textKey: "Move_08");
public sealed class Move_09Definition() : VelloxItemDefinition<OrderedItem>("Plus", textKey: "Move_09");
public sealed class Move_10Definition() : VelloxItemDefinition<OrderedItem>("Rollercoaster", textKey: "Move_10");
public sealed class Move_11Definition() : VelloxItemDefinition<OrderedItem>("S", textKey: "Move_11");
public sealed class Move_12Definition() : VelloxItemDefinition<OrderedItem>("Spiral", textKey: "Move_12");
public sealed class Move_13Definition() : VelloxItemDefinition<OrderedItem>("Squiggle", textKey: "Move_13");
public sealed class Move_14Definition() : VelloxItemDefinition<OrderedItem>("Star", textKey: "Move_14");
public sealed class Move_15Definition() : VelloxItemDefinition<OrderedItem>("Waves", textKey: "Move_15");
public sealed class Move_16Definition() : VelloxItemDefinition<OrderedItem>("Zigzag", textKey: "Move_16");
