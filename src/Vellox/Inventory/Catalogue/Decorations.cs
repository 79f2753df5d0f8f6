namespace Kestry.Vellox.Rewards.Items;

public sealed class Decor_DeskLamp_02Definition() : VelloxItemDefinitionProp<OrderedItem>("Decor_DeskLamp_02", "86e8ba31f94adc113e815b9730299cc5");
public sealed class Decor_FruitBowlDefinition() : VelloxItemDefinitionProp<OrderedItem>("Decor_FruitBowl", "4c226b64c4e182c1b34960bbc985d2c3");
public sealed class Decor_GlobeDefinition() : VelloxItemDefinitionProp<OrderedItem>("Decor_Globe", "48f01dbc5fd640afdf88aa61a3428e4c");
public sealed class Decor_TowerstackDefinition() : VelloxItemDefinitionProp<OrderedItem>("Decor_Towerstack", "40acf7d18f9ed4876a517f9b0481ed41");
public sealed class Decor_Lantern_01Definition() : VelloxItemDefinitionProp<OrderedItem>("Decor_Lantern_01", "c54f22023cf417b8d9c5f3a324a8cfa4");
public sealed class Decor_Lantern_02Definition() : VelloxItemDefinitionProp<OrderedItem>("Decor_Lantern_02", "b87dd3bbf037522176e57a57ad9defe0");
public sealed class Decor_MagicLanternDefinition() : VelloxItemDefinitionProp<OrderedItem>("Decor_MagicLantern", "8b7e5b838b99f50b0c5b8aed87c0d1f3");
public sealed class Decor_MusicPlayer_01Definition() : VelloxItemDefinitionProp<OrderedItem>("Decor_MusicPlayer_01", "c7cef8ceced26c0b0fd18a39ce2ca131");
public sealed class Decor_MusicPlayer_02Definition() : VelloxItemDefinitionProp<OrderedItem>("Decor_MusicPlayer_02", "18324d87bac4e1222c85993eb5a36f31");
public sealed class Decor_Plant_01Definition() : VelloxItemDefinitionProp<OrderedItem>("Decor_Plant_01", "28c6cb6cb273fa3bf976d291e0e50c35");
public sealed class Decor_Plant_02Definition() : VelloxItemDefinitionProp<OrderedItem>("Decor_Plant_02", "ebb93a519bb559cb9fb060fa066db6be");
public sealed class Decor_Plant_03Definition() : VelloxItemDefinitionProp<OrderedItem>("Decor_Plant_03", "356c173b9e81b3e9d72b5fe0d39a3f31");
public sealed class Decor_Plant_04Definition() : VelloxItemDefinitionProp<OrderedItem>("Decor_Plant_04", "f35a9a6a7b5fca31940620c63fdba620");
public sealed class Decor_PlushiePigasusDefinition() : VelloxItemDefinitionProp<OrderedItem>("Decor_PlushiePigasus", "c8bd657588f2e057640aa64387d643c5");
