namespace Kestry.Vellox.Rewards.Items;

// The five playable characters, as figures for the room.

public sealed class Character_GarrowDefinition() : VelloxItemDefinitionProp<OrderedItem>("Character_Garrow", "898070ed8a6784fa9b8f12065bb63358");
public sealed class Character_WrennaDefinition() : VelloxItemDefinitionProp<OrderedItem>("Character_Wrenna", "910192524e392336116369e9b3b3f0bf");
public sealed class Character_CoralieDefinition() : VelloxItemDefinitionProp<OrderedItem>("Character_Coralie", "2196b7f8f555225c63566cb3b4f37844");
public sealed class Character_TansyDefinition() : VelloxItemDefinitionProp<OrderedItem>("Character_Tansy", "237a78d1157e50f280ffef1361a3ed2b");
public sealed class Character_BrisaDefinition() : VelloxItemDefinitionProp<OrderedItem>("Character_Brisa", "853bf65c2fe9fcb458e4509d1370598d");
