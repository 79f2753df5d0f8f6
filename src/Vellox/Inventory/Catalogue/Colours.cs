namespace Kestry.Vellox.Rewards.Items;

// Colours for the walls, the floor and the furniture of the room. CLLR stands for the living room of Crystal Lumenhall,
// which the player furnishes.

public sealed class Colour_CLLR_BlondDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Blond", "bb527ca37d3e6907c92ef5de78fc6954");
public sealed class Colour_CLLR_BlueDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Blue", "a8c21b08fb731533b30570eb0c39cf50");
public sealed class Colour_CLLR_BlushPinkDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_BlushPink", "857c375963b41d8b3054f916376a3607");
public sealed class Colour_CLLR_DarkPinkDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_DarkPink", "a5a799a508eb6e0d76b7c2797db65672");
public sealed class Colour_CLLR_DarkPurpleDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_DarkPurple", "5b7560c830faf3c2f3b2049e5e9c861e");
public sealed class Colour_CLLR_DeepBlueDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_DeepBlue", "5c428be13e33b2e1e6de5f5f20ecb357");
public sealed class Colour_CLLR_GreenDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Green", "5cc336b0f9ca6c36af2137e9b61e79bc");
public sealed class Colour_CLLR_LightBlueDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_LightBlue", "869f53fa558c1befe808c31aafe94b98");
public sealed class Colour_CLLR_LightPinkDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_LightPink", "3c09f96fef2841a909a6e8f4eedba4d2");
public sealed class Colour_CLLR_LightPurpleDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_LightPurple", "cf3cf81a30610c875c898cdf91b65dce");
public sealed class Colour_CLLR_NeonPinkDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_NeonPink", "d90de1d9341c60c2ef58668b2e34bbb4");
public sealed class Colour_CLLR_OrangeDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Orange", "b18330b108fd24b417a5e398475fe993");
public sealed class Colour_CLLR_PinkDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Pink", "f774e347d6827ce876744929ffbf3555");
public sealed class Colour_CLLR_PurpleDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Purple", "9e449401db025162a4c4ba3a3b14357f");
public sealed class Colour_CLLR_RedDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Red", "9e34835f10748dc9f52c911c39178510");
public sealed class Colour_CLLR_SalmonDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Salmon", "d3b42089b8240a29015d9708f1a93619");
public sealed class Colour_CLLR_SkyBlueDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_SkyBlue", "9684266dd7a53f9a130822fa50c8fca4");
public sealed class Colour_CLLR_TansyOrangeDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_TansyOrange", "110d7d459ab6448eaad8cf72dcdbeb09");
public sealed class Colour_CLLR_TurquoiseDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Turquoise", "9100d7e534a828766dbe345686afc505");
public sealed class Colour_CLLR_VioletDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Violet", "f07e5d1dd506505d5bd973a44ec60188");
public sealed class Colour_CLLR_WhiteDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_White", "22dbeb7da2ad6f36afc2e0a4da8e7375");
public sealed class Colour_CLLR_YellowDefinition() : VelloxItemDefinition<OrderedItem>("Colour_CLLR_Yellow", "99be06cb4b18b332a7e5c8c0837834b8");
