using System.IO.Compression;
using System.Runtime.CompilerServices;
using Kestry.Core;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Props;
using Kestry.Vellox.Rewards.Items;

namespace Kestry.Vellox.Tests;

/// <summary>Loads the save data of a player who has played an earlier version for two hours.</summary>
public sealed class OldSaveDataTests : IDisposable
{
    private const string ExpectedItems = """
        Character Character_Brisa:1 Character_Coralie:1 Character_Garrow:1 Character_Tansy:1 Character_Wrenna:1
        Furniture Furniture_Armchair_01:1 Furniture_CoffeeTable_01:1 Furniture_FloorLamp_02:1 Furniture_SideTable_01:1 Furniture_Sofa_01:0 Furniture_Sofa_03:1 Furniture_Stool_01:2 Furniture_Telescope:1 Furniture_YogaMat_01:1
        Decoration Decor_FruitBowl:1 Decor_Lantern_01:1 Decor_MagicLantern:1 Decor_MusicPlayer_01:1 Decor_Plant_01:2 Decor_PlushiePigasus:1
        Texture Colour_CLLR_Green:1 Colour_CLLR_LightBlue:1 Colour_CLLR_LightPurple:1 Colour_CLLR_Pink:1 Colour_CLLR_Salmon:1 Colour_CLLR_TansyOrange:1 Colour_CLLR_Turquoise:1 Colour_CLLR_White:1 Colour_CLLR_Yellow:1 T_Pattern_CLLR_StoneFloor:1 T_Pattern_CLLR_WoodFloor:1 T_Pattern_Dots_01:1 T_Pattern_Hearts_01:1 T_Pattern_Stars_01:1 T_Pattern_Stripes_01:1 T_Pattern_Stripes_02:1
        Move Circle:1 Crescent:1 Heart:1 Horseshoe:1 Loop:1 S:1 Spiral:1 Waves:1 Zigzag:1
        """;

    private readonly Play _play = new();

    public OldSaveDataTests()
    {
        ZipFile.ExtractToDirectory(Path.Combine(GetSourceFolder(), "two-hours.zip"), App.UserFolder);
        App.UserFolder += "";                               // reloads the preferences
    }

    public void Dispose() => _play.Dispose();

    private static string ItemsInTrays
    {
        get
        {
            string[] trays = ["Character", "Furniture", "Decoration", "Texture", "Move"];
            return string.Join("\n", trays.Select(static tray => $"{tray} {GetItems(tray)}"));
        }
    }

    private static string GetItems(string tray)
    {
        var items = CoreServices.Get<IInventoryService>()!.GetCollection(tray)!;
        var savedItems = items.Where(static item => !WasAddedLater(item.ID!));
        return string.Join(" ", savedItems.Select(static item => $"{item.ID}:{item.Quantity}").Order());
    }

    /// <summary>
    /// True for an item that each player has from the start, but that did not exist yet when the game was saved.
    /// </summary>
    private static bool WasAddedLater(string id)
    {
        if (ExpectedItems.Contains($" {id}:", StringComparison.Ordinal)) return false;
        var definition = CoreServices.Get<IInventoryService>()!.GetDefinition(id);
        return definition is VelloxItemDefinition<OrderedItem> { UnlockOrder: 0 };
    }

    [Fact]
    public void Save_data_of_an_earlier_version_is_loaded_completely()
    {
        _play.Start();
        ExpectCompleteGame();
        // Unreadable save data logs an error, which fails the test.
        foreach (var location in (string[])["Beach", "Garden", "NimbrelHeights", "SaltmereBay"]) _play.Travel(location);
    }

    private void ExpectCompleteGame()
    {
        Assert.Equal(ExpectedItems, ItemsInTrays);
        int points = CoreServices.Get<IRewardsService>()!.GetCounter("Shimmer")!.Value;
        int claimedGifts = Enumerable.Range(1, 20).Count(static gift =>
            Preferences.Has($"Reward.ShimmerReward{gift}.IsClaimed"));
        Assert.Equal((1, 10), (points, claimedGifts));
        _play.EnterDirectly("CrystalLumenhall");
        _play.StepFor(2);                                   // until the characters are seated
        Assert.Equal("""
            Character_Coralie -0.1 3.1
            Character_Garrow 0.0 4.0
            Character_Wrenna -1.1 2.5
            Furniture_FloorLamp_02 1.9 5.4
            Furniture_Plant_01 5.3 5.3
            Furniture_Sofa_01 0.0 2.5
            """, string.Join("\n", Objects.FindActive<EditModeProp>().Select(Describe).Order()));

        static string Describe(EditModeProp prop)
        {
            var position = prop.Transform.Position;
            return $"{prop.Id} {position.X:0.0} {position.Z:0.0}";
        }
    }

    [Fact]
    public void Tutorials_do_not_restart_if_the_preferences_are_lost()
    {
        string preferences = Path.Combine(App.PersistentFolder, "Preferences.json"), backup = Path.Combine(App.UserFolder, "aside");
        File.Move(preferences, backup);
        Preferences.Set("Intro_WasShown", 1);
        _play.Begin();
        _play.AwaitView("LandingPage");
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
        _play.StepFor(5);
        Assert.Equal((ExpectedItems, false), (ItemsInTrays, CharacterUtilities.IsControlsLocked));

        // As if the player had opened a gift. It counts as the first one, because the preferences with the earlier
        // gifts are lost.
        Preferences.Set("Reward.ShimmerReward1.IsClaimed", 1);
        _play.Restart();
        Assert.True(new FtuxService() is { IsAdventureFtuxCompleted: true, IsDollhouseFtuxCompleted: true });

        _play.Crash();
        File.Move(backup, preferences, overwrite: true);
        _play.Start();
        ExpectCompleteGame();
    }

    private static string GetSourceFolder([CallerFilePath] string path = "") => Path.GetDirectoryName(path)!;
}
