namespace Kestry.Vellox.Rewards.Items;

// Patterns for the walls, the floor and the furniture of the room. CLLR stands for the living room of Crystal
// Lumenhall, which the player furnishes.

public sealed class T_Pattern_Botanicals_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Botanicals_01", "27b7ae5339b5a5a9eaafce949ab9db6d");
public sealed class T_Pattern_Botanicals_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Botanicals_02", "8da5c7c7e155c980a8fd69b5ad292bb4");
public sealed class T_Pattern_Botanicals_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Botanicals_03", "a00ae47646129412720a2a36aac94cbb");
public sealed class T_Pattern_BubbleDots_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_BubbleDots_01", "4579467811ca9e6be3082b2a40543679");
public sealed class T_Pattern_BubbleDots_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_BubbleDots_02", "a13cea7be98259adcd75b91c2db4d19a");
public sealed class T_Pattern_BubbleDots_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_BubbleDots_03", "340bc4b10037c75616a2d86e29027285");
public sealed class T_Pattern_BubbleLines_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_BubbleLines_01", "aa94d9a99ac4745882556a98bd55cec7");
public sealed class T_Pattern_BubbleLines_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_BubbleLines_02", "dbc0c786cfd77097c9575f5188b7038f");
public sealed class T_Pattern_BubbleLines_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_BubbleLines_03", "9606c3259006c3dd872bf4394a38a155");
public sealed class T_Pattern_CLLR_StoneFloorDefinition() : VelloxItemDefinition<OrderedItem>("T_Pattern_CLLR_StoneFloor", "b2db52c25d9d7a9ac143d33485d8d497");
public sealed class T_Pattern_CLLR_WoodFloorDefinition() : VelloxItemDefinition<OrderedItem>("T_Pattern_CLLR_WoodFloor", "2eddf66c92ced744eb47666faef4b007");
public sealed class T_Pattern_Chevrons_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Chevrons_01", "2486d9fd04eb767c6ae10349bf387211");
public sealed class T_Pattern_Chevrons_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Chevrons_02", "0bbfbd30d6e0a1ec79debd81de3aa3a1");
public sealed class T_Pattern_Chevrons_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Chevrons_03", "e97fa19c96f687229e655380091af046");
public sealed class T_Pattern_DotRainbows_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_DotRainbows_01", "09207bc2613b9c6bcf12a748a6583678");
public sealed class T_Pattern_DotRainbows_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_DotRainbows_02", "a063f54747d29cf3c388b0f61ffc1725");
public sealed class T_Pattern_DotRainbows_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_DotRainbows_03", "cb4fd75f17d6a030a4c03fd995dc8f8f");
public sealed class T_Pattern_Dots_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Dots_01", "e4837bc206090dff7a60bc16400ab82f");
public sealed class T_Pattern_Dots_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Dots_02", "2e5c7fdb4839a8cd1ee9ea319aba2c67");
public sealed class T_Pattern_Dots_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Dots_03", "8c214be9a912eb5280072aee177370b7");
public sealed class T_Pattern_Hearts_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Hearts_01", "cd2068a4db37ceb2658fc10e74fe725b");
public sealed class T_Pattern_Hearts_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Hearts_02", "3f0eb0c4f120e321300db292e1a15529");
public sealed class T_Pattern_Hearts_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Hearts_03", "03ba22c2898d6384ec836a45cd1a6d6f");
public sealed class T_Pattern_NightSky_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_NightSky_01", "5e4fec3011a12c1a8047a52c0013e151");
public sealed class T_Pattern_NightSky_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_NightSky_02", "d70be9beba5ebdb2bde99409950b539a");
public sealed class T_Pattern_NightSky_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_NightSky_03", "fc882ed43eaca0bc05038ee6f96cef75");
public sealed class T_Pattern_Rainbows_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Rainbows_01", "4c8ea95e6a2f117cec6a4869dcbd56d5");
public sealed class T_Pattern_Rainbows_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Rainbows_02", "4c07a5e211225d57c9859107cb8fe935");
public sealed class T_Pattern_Rainbows_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Rainbows_03", "fa2ead21d1f3a2c0e617cb34538b65f7");
public sealed class T_Pattern_Stars_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Stars_01", "d1403188f00776b53f00b63d845d898f");
public sealed class T_Pattern_Stars_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Stars_02", "f7c3a0f04889a6c4e920949424a291d0");
public sealed class T_Pattern_Stars_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Stars_03", "a08c236373deb7d0163ce2922627be85");
public sealed class T_Pattern_Stripes_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Stripes_01", "d07fbdc81f9b6b82a817bb1baa7221bc");
public sealed class T_Pattern_Stripes_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Stripes_02", "f41dc2a1307bad7aec4980d4d431e8fb");
public sealed class T_Pattern_Stripes_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_Stripes_03", "fbca204e04d30205c5244e2bf009db38");
public sealed class T_Pattern_TripleStripes_01Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_TripleStripes_01", "fb75a068ddcae85ea0b452aa92c3ba4d");
public sealed class T_Pattern_TripleStripes_02Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_TripleStripes_02", "45ddcf7ed1bfa3d2e32ecec9534b0217");
public sealed class T_Pattern_TripleStripes_03Definition() : VelloxItemDefinition<OrderedItem>("T_Pattern_TripleStripes_03", "23461ff228851cae41b2eed0561edb8d");
