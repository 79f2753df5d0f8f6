using System.Diagnostics;
using System.Text.Json;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.KestryNetwork;
using Kestry.Saving;
using Kestry.Saving.Experimental;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.UI;
using Pairs;
using Servers;

namespace Desktop.Tests;

/// <summary>A small app with nothing of the game: it keeps the framework from leaning on that, in code and in content.</summary>
public sealed class AnotherAppTests : IDisposable
{
    private static readonly string program = Path.Combine(AppContext.BaseDirectory, "Pairs");

    private readonly string usual = Files.Root, usualServers = TrialServers.Folder;
    private readonly Play play = new();

    public AnotherAppTests()
    {
        using var settings = JsonDocument.Parse(File.ReadAllText(program + ".runtimeconfig.json"));
        Files.SharedRooms = settings.RootElement.GetProperty("runtimeOptions").GetProperty("configProperties").GetProperty("SharedRooms").GetString()!.Split(Path.PathSeparator);
        Files.Root = Path.Combine(usual, "../tests/Pairs/content");
        KnownTypes.Add(typeof(Table).Assembly);
    }

    public void Dispose()
    {
        play.Dispose();
        (Files.Root, Files.SharedRooms, TrialServers.Folder) = (usual, [], usualServers);
    }

    [Fact]
    public void Who_has_found_a_pair_finds_it_there_again_and_may_win_in_the_next_game()
    {
        Start();
        var (one, another) = Pair();
        Turn(one);
        Turn(Cards().First(card => !card.IsUp && card.Picture != one.Picture));
        play.StepUntil(static () => Cards().TrueForAll(static card => !card.IsUp));
        Turn(one);
        Turn(another);
        play.StepFor(2);
        var cards = Look();
        Assert.Equal(2, cards.Count(char.IsUpper));

        play.Restart();
        Start();
        Assert.Equal(cards, Look());
        while (Look().Any(char.IsLower))
        {
            (one, another) = Pair();
            Turn(one);
            Turn(another);
        }
        play.StepUntil(static () => Look().All(char.IsLower));
        Assert.Equal("1", Objects.Find("Won")!.Get<KUIText>()!.Value);

        play.Restart();
        Start();
        Assert.Equal("1", Objects.Find("Won")!.Get<KUIText>()!.Value);
    }

    [Fact]
    public void Its_own_records_and_things_outlive_a_kill_and_other_devices_get_what_it_declares()
    {
        TrialServers.Folder = Path.Combine(App.UserFolder, "servers");
        Join();
        Start();
        CoreServices.Get<ISavingService>()!.Save("Pairs_Games", new List<Game> { new("Ann", 12), new("Käthe", 9) });
        var album = CoreServices.Get<IInventoryService>()!.GetCollection("Album");
        album.Add(new Sticker { ID = "Whale", Colour = "red", Quantity = 2 });
        ItemCollection.Save(album);
        SaveManager.Instance.Save("Pairs_Won", 3);
        SaveManager.Instance.Save("Pairs_Cards", "aAbBccdd");
        play.StepFor(3);

        play.Crash();
        Join();
        Start();
        Assert.Equal([new("Ann", 12), new("Käthe", 9)], CoreServices.Get<ISavingService>()!.Load<List<Game>>("Pairs_Games", []));
        var sticker = (Sticker)Assert.Single(CoreServices.Get<IInventoryService>()!.GetCollection("Album"));
        Assert.Equal(("Whale", "red", 2), (sticker.ID, sticker.Colour, sticker.Quantity));

        play.Crash();
        Assert.True(Backup.Restore(App.UserFolder, Path.Combine(App.UserFolder, "another device")) > 0);
        Join();
        Start();
        play.StepUntil(static () => (SaveManager.Instance.Load("Pairs_Won", 0), SaveManager.Instance.Load("Pairs_Cards", "")) == (3, "aAbBccdd"));
    }

    [Fact]
    public void Grown_ups_get_into_the_settings_of_any_app()
    {
        Start();
        play.Tap("Gear");
        play.StepUntil(static () => FlowManager.Instance is { IsBusy: false, CurrentViewNode.Key: "AGE_GATE" });
        FlowManager.Instance.TriggerAction("CLOSE");
        play.StepUntil(static () => FlowManager.Instance is { IsBusy: false, CurrentViewNode.Key: "TABLE" });
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        play.StepUntil(static () => FlowManager.Instance is { IsBusy: false, CurrentViewNode.Key: "SETTINGS" });
    }

    [Fact]
    public void The_makers_network_knows_an_app_by_what_its_content_says()
    {
        Start();
        Assert.Equal("KQ_PRS", KestryNetworkConfiguration.CampaignTokenPrefix);
    }

    [Fact]
    public void The_rooms_of_the_framework_need_none_of_a_game()
    {
        foreach (var file in Files.All)
            if (file.Kind == ".scene.json") Blueprint.Read(file).MakeRoots();
            else Resources.Load(file);
    }

    [Fact]
    public void It_runs_beside_the_game_and_keeps_its_files_to_itself()
    {
        using var home = new ContentFolder();
        using var game = OnlyCopy.Begin(Path.Combine(home.Path, "Trotlings"));
        using var app = Process.Start(new ProcessStartInfo("dotnet", [program + ".dll", "size=640x360", "level=Low"]) { Environment = { ["XDG_DATA_HOME"] = home.Path } })!;
        Patience.Until(() => app.HasExited || File.Exists(Path.Combine(home.Path, "Pairs/files/Preferences.json")));
        Assert.False(app.HasExited);
        Process.Start("kill", [app.Id.ToString()]).WaitForExit();
        app.WaitForExit();
        Assert.Equal(0, app.ExitCode);
        Assert.False(game!.IsCalled());
        Assert.Equal(["Playing"], Directory.GetFileSystemEntries(Path.Combine(home.Path, "Trotlings")).Select(Path.GetFileName));
    }

    /// <summary>The maker's servers are there from the start.</summary>
    private void Join()
    {
        var servers = new MakersServers(Path.Combine(usual, "../tests/Servers"));
        WebHosts.Serve("maker.example", servers.Answer);
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        App.Starting += () => TrialServers.Join(new("https://maker.example/"), servers.Key.ToXmlString(includePrivateParameters: false));
    }

    /// <summary>As the program does, up to the table.</summary>
    private void Start()
    {
        Preferences.Set("5f0c2f6e-3d57-4a0b-9a53-2b7b8f0c61de", "20000000");      // no time is spent on finding out how fast the machine is
        Kestry.StartHooks.Add();
        play.Load("0");
        play.StepUntil(static () => !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false, CurrentViewNode.Key: "TABLE" }, seconds: 30);
        play.Step(3);
    }

    private static List<Card> Cards() => [.. Objects.FindActive<Card>().OrderBy(static card => card.Name.Length).ThenBy(static card => card.Name)];

    /// <summary>A letter for each card, capital where it is turned up.</summary>
    private static string Look() => string.Concat(Cards().Select(static card => card.IsUp ? char.ToUpperInvariant(card.Picture) : card.Picture));

    private static (Card, Card) Pair() => Cards().Where(static card => !card.IsUp).GroupBy(static card => card.Picture).Select(static pair => (pair.First(), pair.Last())).First();

    private void Turn(Card card)
    {
        play.Tap(card.Name);
        play.Step(2);
    }

    private sealed record Game(string Player, int Turns);

    internal sealed class StickerData : ItemData
    {
        public string? Colour { get; set; }
    }

    internal sealed class StickerDataFormatter() : ItemDataFormatter<StickerData>(new Member<string?>("Colour", r => r.Colour, (r, v) => r.Colour = v));

    private sealed class Sticker : Item<StickerData>
    {
        public string? Colour { get => Data.Colour; set => Data.Colour = value; }
    }
}
