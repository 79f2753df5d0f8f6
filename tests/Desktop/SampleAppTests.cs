using System.Diagnostics;
using Kestry.AgeGates;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.CrossPromo;
using Kestry.Flow;
using Kestry.Inventory;
using Kestry.KestryNetwork;
using Kestry.Networking;
using Kestry.Platforms;
using Kestry.Saving;
using Kestry.Saving.Cloud;
using Kestry.Saving.Experimental;
using Kestry.Serialization.MessagePack.AOT;
using Kestry.Settings;
using Kestry.UI;
using Kestry.Video;
using Pairs;
using Servers;

namespace Desktop.Tests;

/// <summary>
/// Tests a small app that uses nothing of the game, so that neither code nor content of the framework can depend on the
/// game.
/// </summary>
public sealed class SampleAppTests : IDisposable
{
    private static readonly string s_program = Path.Combine(AppContext.BaseDirectory, "Pairs");

    private readonly string _originalRoot = Files.Root, _originalServers = DevelopmentServers.Folder;
    private readonly Play _play = new();

    public void Dispose()
    {
        (Files.Root, Files.SharedFolders, DevelopmentServers.Folder) = (_originalRoot, [], _originalServers);
        _play.Dispose();
    }

    [Fact]
    public void Card_game_restores_its_open_cards_and_score_after_a_restart()
    {
        StartAtTable();
        var (first, second) = FindPair();
        TurnCard(first);
        TurnCard(Cards().First(card => !card.IsUp && card.Picture != first.Picture));
        _play.StepUntil(static () => Cards().TrueForAll(static card => !card.IsUp));
        TurnCard(first);
        TurnCard(second);
        _play.StepFor(2);
        var cards = DescribeCards();
        Assert.Equal(2, cards.Count(char.IsUpper));

        _play.Restart();
        StartAtTable();
        Assert.Equal(cards, DescribeCards());
        while (DescribeCards().Any(char.IsLower))
        {
            (first, second) = FindPair();
            TurnCard(first);
            TurnCard(second);
        }
        _play.StepUntil(static () => DescribeCards().All(char.IsLower));
        Assert.Equal("1", Objects.Find("Won")!.Get<KUIText>()!.Value);

        _play.Restart();
        StartAtTable();
        Assert.Equal("1", Objects.Find("Won")!.Get<KUIText>()!.Value);
    }

    [Fact]
    public void Saved_data_survives_a_crash_and_reaches_another_device_through_the_cloud()
    {
        DevelopmentServers.Folder = Path.Combine(App.UserFolder, "servers");
        ConnectToServers();
        Start();
        CoreServices.Get<ISavingService>()!.Save("Pairs_Games", new List<Game> { new("Ann", 12), new("Käthe", 9) });
        var album = CoreServices.Get<IInventoryService>()!.GetCollection("Album");
        album.Add(new Sticker { ID = "Whale", Colour = "red", Quantity = 2 });
        ItemCollection.Save(album);
        SaveManager.Instance.Save("Pairs_Won", 3);
        SaveManager.Instance.Save("Pairs_Cards", "aAbBccdd");
        _play.StepFor(3);

        _play.Crash();
        ConnectToServers();
        Start();
        Assert.Equal([new("Ann", 12), new("Käthe", 9)], CoreServices.Get<ISavingService>()!.Load<List<Game>>("Pairs_Games", []));
        var sticker = (Sticker)Assert.Single(CoreServices.Get<IInventoryService>()!.GetCollection("Album"));
        Assert.Equal(("Whale", "red", 2), (sticker.ID, sticker.Colour, sticker.Quantity));

        _play.Crash();
        Assert.True(Backup.Restore(App.UserFolder, Path.Combine(App.UserFolder, "another device")) > 0);
        ConnectToServers();
        Start();
        _play.StepUntil(static () => (SaveManager.Instance.Load("Pairs_Won", 0), SaveManager.Instance.Load("Pairs_Cards", "")) == (3, "aAbBccdd"));

        // After its first download, a device does not receive later changes automatically. So the test reads the new
        // value directly from the cloud service.
        SaveManager.Instance.Save("Pairs_Won", 4);
        _play.StepFor(40);
        var won = "";
        CloudRequest.Read(
            OnlineServices.Instance!.AccountsURL,
            CloudUserData.Instance.PublicId,
            new TableKey { TableName = "Pairs" },
            table => won = $"{table.GetKeyValue("Pairs_Won")!.Value}",
            static _ => { });
        _play.StepUntil(() => won == "4");
    }

    [Fact]
    public void Character_walks_to_the_tapped_position()
    {
        Start();
        var duckling = Objects.Find("Duckling")!.Transform;
        var center = Objects.Find("Lawn")!.Transform.Position;
        Assert.True(Vector3.Distance(duckling.Position, center) > 0.5f);
        // This is the app's own camera, not the one that the framework has for the UI.
        Assert.Equal("Camera", Camera.Main!.Name);
        _play.Tap("Lawn");
        _play.StepUntil(() => Vector3.Distance(duckling.Position, center) < 0.2f, seconds: 3);
    }

    [Fact]
    public void Tapping_a_button_or_a_video_does_not_move_the_character_behind_it()
    {
        using var videos = new TestVideos();
        Start();
        var duckling = Objects.Find("Duckling")!.Get<Navigator>()!;
        var destination = duckling.Destination;
        var video = Resources.Create<VideoResource>();
        video.SetClip(new VideoClip(videos.Make(frames: 30)));
        KestryVideoPlayer.TriggerVideoView(video, null);
        _play.AwaitView("VIDEO_PLAYER");
        _play.Tap("Lawn");
        _play.AwaitView("HOME");
        Assert.Equal(destination, duckling.Destination);
        _play.Tap("Play");
        Assert.Equal(destination, duckling.Destination);
    }

    [Fact]
    public void Parents_view_opens_after_the_age_gate_is_solved()
    {
        SaveManager.Instance.Save(Table.Won, 3);
        Start();
        _play.Tap("ForParents");
        _play.AwaitView("AGE_GATE");
        var challenge = (IAnswerableChallenge)Objects.FindFirst<AgeGate>()!.Challenge!;
        foreach (char digit in challenge.Answer) _play.Tap("Key" + digit);
        _play.AwaitView("PARENTS");
        Assert.Equal("3", Objects.Find("Won")!.Get<KUIText>()!.Value);
        _play.Tap("BeginAnew");
        Assert.Equal("0", Objects.Find("Won")!.Get<KUIText>()!.Value);
        _play.Tap("Close");
        _play.AwaitView("HOME");
    }

    [Fact]
    public void Resetting_the_app_closes_it_and_deletes_all_its_data()
    {
        SaveManager.Instance.Save(Table.Won, 3);
        Start();
        SettingsConfiguration.ResetHandler = new(App.QuitAndClearData);
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        _play.AwaitView("SETTINGS");
        for (int i = 0; i < 3; i++)
        {
            _play.Hand.Drag(new(640, 150), new(640, 600));
            _play.Hand.Lift();
            _play.StepFor(1);
        }
        _play.Tap("Row11Reset");
        _play.AwaitView("DIALOG_PROMPT");
        _play.Tap("Yes");
        _play.StepUntil(static () => App.HasQuit);
        Assert.Empty(Directory.GetFileSystemEntries(App.UserFolder));
        _play.Crash();
        Start();
        Assert.Equal(0, SaveManager.Instance.Load(Table.Won, 0));
    }

    [Fact]
    public void Server_can_override_one_configuration_document_without_the_others()
    {
        var ownFolder = Directory.CreateDirectory(Path.Combine(App.UserFolder, "own", "Documents")).FullName;
        File.WriteAllText(Path.Combine(ownFolder, "Pairs.json"), """{"SecondsToLook": 1, "SecondsToLok": 2, "Filters": {"DateTimeFilter": {"Content": [{"StartTime": "12/01/2020 00:00:00", "Overrides": {"SecondsToLook": 3}}]}}}""");
        ConnectToServers(Path.GetDirectoryName(ownFolder)!);
        StartAtTable();
        _play.StepFor(3);
        var (first, _) = FindPair();
        TurnCard(first);
        TurnCard(Cards().First(card => !card.IsUp && card.Picture != first.Picture));
        _play.StepFor(2);
        Assert.Equal(2, DescribeCards().Count(char.IsUpper));
        _play.StepUntil(static () => DescribeCards().All(char.IsLower), seconds: 2);
        Assert.NotEmpty(CrossPromoDrawer.Instance.Configuration!.AppDetails);
        Assert.Contains("document \"Pairs\": \"SecondsToLok\" has no effect (is \"SecondsToLook\" meant?)", _play.LogLines);
    }

    [Fact]
    public void Cross_promotion_hub_scrolls_to_the_last_of_many_apps()
    {
        var ownFolder = Directory.CreateDirectory(Path.Combine(App.UserFolder, "own", "Documents")).FullName;
        File.WriteAllText(Path.Combine(ownFolder, "KestryNetworkHubButton.json"), """{"Apps": ["CCO"], "Locations": {"Home": {"EnabledForPaidUser": true}}}""");
        File.WriteAllText(Path.Combine(ownFolder, "KestryNetworkHubCampaign.json"), """{"Campaigns": {"Shelf": {"Locations": ["HubButton"], "Apps": ["CCO", "LLO", "MGA", "PPO", "CCO", "LLO", "MGA", "PPO", "CCO", "NTR"]}}}""");
        var creatives = File.ReadAllText(Path.Combine(_originalRoot, "../tests/Servers/Documents/KestryNetworkCreatives.json"));
        // Replace an app by one that this version of the framework doesn't know yet.
        File.WriteAllText(Path.Combine(ownFolder, "KestryNetworkCreatives.json"), creatives.Replace("\"TWH\"", "\"NTR\""));
        ConnectToServers(Path.GetDirectoryName(ownFolder)!);
        Start();
        var button = KestryNetworkHubButtonManager.Instance;
        button.ShowHubButton("Home");
        _play.StepUntil(button.IsKestryNetworkHubButtonVisible, seconds: 30);
        button.OpenKestryNetworkHub();
        _play.StepUntil(static () => Objects.FindActive<UIIcon>().Any());
        _play.StepFor(0.5f);
        _play.Hand.Drag(new(640, 200), new(640, 600));
        _play.Hand.Lift();
        _play.StepFor(1);
        _play.Hand.Tap(Play.PointOf(Objects.FindActive<UIIcon>().Single(static icon => icon.Name == "NTR").Object));
        _play.AwaitView("AGE_GATE");
    }

    [Fact]
    public void Hub_button_reappears_after_a_connection_loss_behind_another_view()
    {
        var ownFolder = Directory.CreateDirectory(Path.Combine(App.UserFolder, "own", "Documents")).FullName;
        File.WriteAllText(Path.Combine(ownFolder, "KestryNetworkHubButton.json"), """{"Apps": ["CCO"], "Locations": {"Home": {"EnabledForPaidUser": true}}}""");
        ConnectToServers(Path.GetDirectoryName(ownFolder)!);
        Start();
        var button = KestryNetworkHubButtonManager.Instance;
        button.ShowHubButton("Home");
        _play.StepUntil(button.IsKestryNetworkHubButtonVisible, seconds: 30);
        OpenParentsView();
        foreach (var reachability in (Reachability[])[Reachability.None, Reachability.LocalNetwork])
        {
            App.ReachabilitySource = () => reachability;
            KestryInternetReachability.Refresh();
            _play.StepFor(1);
        }
        _play.Tap("Close");
        _play.StepUntil(button.IsKestryNetworkHubButtonVisible);
    }

    [Fact]
    public void Cross_promotion_tray_stays_closed_while_another_view_covers_it()
    {
        StartWithTray();
        Assert.True(IsTrayReachable());
        OpenParentsView();
        _play.StepFor(5);
        Assert.False(IsTrayReachable());
        Assert.Equal(CrossPromoController.eState.HIDE_WITH_TRAY_BUTTON, CrossPromoDrawer.Instance.CurrentState);
        _play.Tap("Close");
        _play.AwaitView("HOME");
        Assert.True(IsTrayReachable());
        _play.StepUntil(IsTrayOpen);
    }

    [Fact]
    public void Cross_promotion_tray_works_in_a_popup_view_and_after_it_has_closed()
    {
        using var content = ContentWith("XML/Flow.xml", "view=\"TABLE\"", "view=\"TABLE\" popup=\"true\"");
        content.Write("pairs/Scenes/Table.scene.json", """{"objects": [{"name": "Table", "components": [{"type": "CrossPromoView"}]}]}""");
        ConnectToServers();
        AppPlay.Begin(_play);
        _play.StepUntil(static () => Objects.Find("Tab") is not null, seconds: 30);
        foreach (var (action, view) in (ReadOnlySpan<(string, string)>)[("NEXT_ACTION", "TABLE"), ("GO_HOME", "HOME")])
        {
            FlowManager.Instance.TriggerAction(action);
            _play.AwaitView(view);
            Assert.True(IsTrayReachable());
        }
    }

    private static bool IsTrayReachable()
    {
        if (Objects.Find("Tab") is not { } tab) return false;
        return EventSystem.FindFirst(Play.PointOf(tab))?.Name == "Tab";
    }

    [Fact]
    public void Back_button_closes_the_top_view_then_the_tray_then_asks_to_quit()
    {
        StartWithTray();
        _play.StepUntil(IsTrayOpen);
        OpenParentsView();
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("HOME");
        Assert.True(IsTrayOpen());
        _play.StepFor(0.1f);
        _play.Hand.PressKey(Key.Escape);
        _play.StepFor(1);
        Assert.Equal(("HOME", false), (FlowManager.Instance.CurrentView!.Key, IsTrayOpen()));
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("DIALOG_PROMPT");
    }

    private static bool IsTrayOpen() => CrossPromoDrawer.Instance.CurrentState == CrossPromoController.eState.SHOW;

    private void OpenParentsView()
    {
        FlowManager.Instance.TriggerAction("GO_TO_PARENTS");
        _play.AwaitView("PARENTS");
    }

    /// <summary>
    /// Starts the app with a cross-promotion tray that opens by itself after three seconds without input.
    /// </summary>
    private void StartWithTray()
    {
        var ownFolder = Directory.CreateDirectory(Path.Combine(App.UserFolder, "own", "Documents")).FullName;
        var document = File.ReadAllText(Path.Combine(_originalRoot, "../tests/Servers/Documents/KestryNetworkDrawer.json"));
        File.WriteAllText(Path.Combine(ownFolder, "KestryNetworkDrawer.json"), document.Replace("\"AutoOpenTime\": 0", "\"AutoOpenTime\": 3"));
        ConnectToServers(Path.GetDirectoryName(ownFolder)!);
        Start();
        _play.StepFor(5);
        // The images of the promoted apps are only shown at the next launch after their download.
        _play.Restart();
        ConnectToServers(Path.GetDirectoryName(ownFolder)!);
        Start();
        _play.StepUntil(static () => Objects.Find("Tab") is not null, seconds: 30);
    }

    /// <summary>Requests the tray long before the list of promoted apps is loaded.</summary>
    private sealed class EarlyTrayView : View
    {
        public override void OnViewLoaded(Dictionary<string, object?>? parameters)
        {
            base.OnViewLoaded(parameters);
            CrossPromoDrawer.Instance.Enable("LandingPage");
        }

        protected override void OnRemoved() => CrossPromoDrawer.Instance.Disable();
    }

    [Fact]
    public void Cross_promotion_tray_opened_before_its_app_list_arrives_shows_all_apps()
    {
        using var content = ContentWith("Scenes/Home.scene.json", "CrossPromoView", nameof(EarlyTrayView));
        KnownTypes.Add(typeof(EarlyTrayView).Assembly);
        ConnectToServers();
        AppPlay.Begin(_play);
        _play.StepUntil(static () => Objects.Find("Tab") is not null, seconds: 30);
        Assert.Equal(6, Objects.FindActive<CrossPromoItem>().Length);
    }

    /// <param name="expected">All lines in the log.</param>
    [Theory]
    [InlineData("XML/Flow.xml", "HOME", "HOME", null)]
    [InlineData("Settings/Flow.asset.json", "HOME", "HOEM", "Settings/Flow.asset.json: _initialViewKey: no XML/Flow.xml has a view \"HOEM\" (is \"HOME\" meant?), so the window stays empty")]
    [InlineData("XML/Flow.xml", "\"Home\"", "\"Hme\"", "there is no scene \"Hme\" (is \"Home\" meant?); nothing is loaded")]
    [InlineData("Scenes/Home.scene.json", "NEXT_ACTION", "NEXT_ACTOIN", "XML/Flow.xml: no view has an action \"NEXT_ACTOIN\" (is \"NEXT_ACTION\" meant?)")]
    [InlineData("XML/Flow.xml", "view=\"TABLE\"", "view=\"TABEL\"", "XML/Flow.xml: the action \"NEXT_ACTION\" leads to a view \"TABEL\", which does not exist (is \"TABLE\" meant?)")]
    [InlineData("XML/Flow.xml", "view=\"TABLE\"", "view=\"TABLE\" loading=\"true\"", "XML/Flow.xml: the action \"NEXT_ACTION\" needs a loading screen, but \"Settings/Flow\" has no \"_loadingScreen\"")]
    [InlineData("XML/Flow.xml", "</flow>", "<view key=\"HOME\" name=\"Table\"/></flow>", "pairs/XML/Flow.xml: view HOME: another view has the same key; only the first one is used")]
    [InlineData("XML/Flow.xml", "</flow>", "<view key=\"SHED\" base=\"HOEM\" name=\"Home\" exitsOnBack=\"true\"/></flow>",
        "There are remaining views to be added, however no more views can be qualified. Fix your inheritance hierarchies! pairs/XML/Flow.xml: view SHED has the base \"HOEM\" (is \"HOME\" meant?)")]
    [InlineData("XML/Flow.xml", "popup=\"true\"", "popup=\"yes\"", "pairs/XML/Flow.xml: action GO_TO_PARENTS: \"yes\" is not a valid value for \"popup\" in <action key=\"GO_TO_PARENTS\" view=\"PARENTS\" popup=\"yes\" queue=\"true\" />; the element is ignored")]
    [InlineData("XML/Flow.xml", "popup=", "popUp=", "pairs/XML/Flow.xml: action GO_TO_PARENTS: \"popUp\" has no effect (is \"popup\" meant?)")]
    [InlineData("XML/Flow.xml", "</flow>", "<action key=\"A\"><parameter key=\"B\">C</parameter></action></flow>", "pairs/XML/Flow.xml: parameter B: the value is ignored; \"type\" must be string, bool, float or int")]
    [InlineData("XML/Flow.xml", "</flow>", "<acton key=\"A\"/></flow>", "pairs/XML/Flow.xml: flow: \"<acton>\" has no effect (is \"<action>\" meant?)")]
    [InlineData("Scenes/Home.scene.json", "\"ParentsDoor\"", "\"ParentDoor\"",
        "pairs/Scenes/Home.scene.json: Home/Canvas/ForParents: components: \"ParentDoor\" is not the name of a Component (is \"ParentsDoor\" meant?)")]
    [InlineData("Scenes/Home.scene.json", "\"ParentsDoor\"", "\"AutoSelectCloseButton\"",
        "pairs/Scenes/Home.scene.json: Home/Canvas/ForParents: components: \"AutoSelectCloseButton\" may be Kestry.AgeGates.AutoSelectCloseButton or Kestry.UI.AutoSelectCloseButton: write the full name")]
    [InlineData("Scenes/Home.scene.json", "\"name\": \"Home\",", "\"name\": \"Home\"", "pairs/Scenes/Home.scene.json: line 4: '\"' is invalid after a value. Expected either ',', '}', or ']'; the file is ignored")]
    [InlineData("Scenes/Home.scene.json", "[\"Default\"]", "[\"Default\", \"UI\"]",
        "Camera: this camera also renders the UI layer, which hides the scene. Set its \"CullingMask\" to the layers that it should render, such as [\"Default\"]")]
    [InlineData("Scenes/Home.scene.json", "{\"type\": \"SceneLighting\", \"Haze\": \"CFE6E4\"}", "{\"type\": \"UIButton\"}", "Light: add a collider to this object, or it receives no touches")]
    [InlineData("Scenes/Home.scene.json", ", {\"type\": \"BoxCollider\", \"Center\": [0, -0.05, 0], \"Size\": [4.6, 0.1, 4.6]}", "", "Lawn: add a collider to this object, or it receives no touches")]
    [InlineData("Scenes/Home.scene.json", "{\"type\": \"SceneLighting\",", "{\"type\": \"Rigidbody\"}, {\"type\": \"SceneLighting\",", "Light: a Rigidbody without a collider on it or below it falls through the ground")]
    [InlineData("Scenes/Home.scene.json", "\"template\": \"Interface/Canvas\"",
        "\"layer\": \"UI\", \"rect\": {}, \"components\": [{\"type\": \"Canvas\", \"Mode\": \"ScreenCamera\"}, {\"type\": \"CanvasScaler\"}, {\"type\": \"KUICanvas\", \"_renderModeOnEnable\": \"ScreenCamera\"}]", "Canvas: a Canvas without a CanvasRaycaster receives no touches, so its controls don't work")]
    [InlineData("Scenes/Home.scene.json", "{\"type\": \"SceneLighting\",", "{\"type\": \"FlowButtonEffect\", \"_action\": \"CLOSE\"}, {\"type\": \"SceneLighting\",", "Light: the FlowButtonEffect does nothing, because there is no button on the same object")]
    [InlineData("Scenes/Home.scene.json", ", \"_action\": \"NEXT_ACTION\"", "", "Play: the FlowButtonEffect has no \"_action\", so the button opens nothing")]
    [InlineData("Scenes/Home.scene.json", "{\"type\": \"SceneLighting\",", "{\"type\": \"GameObjectTags\", \"_tags\": [\"Nowhere\"]}, {\"type\": \"SceneLighting\",",
        "pairs/Scenes/Home.scene.json: Home/Light: GameObjectTags: _tags: no class or \"Tags.json\" declares the tag \"Nowhere\"")]
    [InlineData("Scenes/Home.scene.json", "{\"type\": \"SceneLighting\",", "{\"type\": \"PointerTrigger\"}, {\"type\": \"SceneLighting\",", "Light: PointerTrigger without \"_eventMask\" raises no events")]
    [InlineData("Scenes/Home.scene.json", "{\"type\": \"SceneLighting\",", "{\"type\": \"IntersectionTrigger\", \"_eventMask\": [\"Entered\"]}, {\"type\": \"SceneLighting\",",
        "Light: IntersectionTrigger raises no events until both \"_eventMask\" and \"_layerMask\" are set")]
    [InlineData("Configs/Pairs.json", "SecondsToLook", "SecondToLook", "document \"Pairs\": \"SecondToLook\" has no effect (is \"SecondsToLook\" meant?)")]
    [InlineData("Configs/Localization_GooglePlay.json", null, """{"SuportedLocales": ["en", "de"]}""", "document \"Localization\": \"SuportedLocales\" has no effect (is \"SupportedLocales\" meant?)\n"
        + "pairs/Configs/Localization/de/strings.json is not used. Texts belong in \"Configs/Localization/LANGUAGE\", and the languages in the configuration \"Localization\" are en")]
    [InlineData("Configs/Localization_GooglePlay.json", null, """{"SupportedLocales": ["en", "de"], "DefaultLocale": "en"}""", null, true)]
    [InlineData("Configs/PrivacyPolicy_GooglePlay.json", null, """{"en": {"Contnt": ["All stays here."]}}""", "Could not load PrivacyPolicy from config file.\ndocument \"PrivacyPolicy\": en: \"Contnt\" has no effect (is \"Content\" meant?)")]
    [InlineData("Configs/Localization_Googleplay.json", null, """{"SupportedLocales": ["en"]}""", "pairs/Configs/Localization_Googleplay.json is not used (is \"Configs/Localization_GooglePlay\" meant?)")]
    [InlineData("Configs/Localisation_GooglePlay.json", null, """{"SupportedLocales": ["en"]}""", "pairs/Configs/Localisation_GooglePlay.json is not used (is \"Configs/Localization_GooglePlay\" meant?)")]
    [InlineData("Configs/Localization_Moons.json", null, "{}", null)]
    [InlineData("Configs/Pairs_GooglePlay.json", null, """{"SecondsToLook": 2}""", null)]
    [InlineData("Configs/Credit.json", null, "{}", "CreditsConfiguration: document \"Configs/Credits.json\" not found (is \"Credit\" meant?), nor received from the servers; the default values are used")]
    [InlineData("Configs/Help.json", null, """{"HowToPlay": [{"Qestion": "APP_TITLE", "Answer": "PLAY", "Platforms": ["ANDROID"]}]}""", "document \"Help\": HowToPlay[0]: \"Qestion\" has no effect (is \"Question\" meant?)")]
    [InlineData("Configs/Credits.json", null, """{"Credits": [{"Name": "Studio", "Entrys": ["Ada"]}]}""", "document \"Credits\": Credits[0]: \"Entrys\" has no effect; known names: Name, Children, Entries")]
    [InlineData("Configs/Pairs.json", "1", "\"soon\"", "document \"Pairs\": \"SecondsToLook\" is \"soon\" and should be a number; it stays 1")]
    [InlineData("Configs/Pairs.json", "{", "{\"SecondsToLook\": 2, ", "\"pairs/Configs/Pairs.json\": \"SecondsToLook\" is given twice; the last one counts")]
    [InlineData("CloudSaving/CloudSaveKeys.asset.json", "STRING", "string", null)]
    [InlineData("CloudSaving/CloudSaveKeys.asset.json", "STRING", "TEXT",
        "\"Pairs_Cards\" is not synchronized with other devices: its value is not of type TEXT. Check the type in \"CloudSaving/CloudSaveKeys\": INT (the default), FLOAT or STRING")]
    [InlineData("Interface/PairsCard.template.json", "Plum", "Plumm", "there is no dye \"Sprites/Interface/Disc/Plumm\" (is \"Sprites/Interface/Disc/Plum\" meant?); controls that use it are invisible")]
    [InlineData("Configs/Localization/de/strings.json", "{", "{\"APP_TITLE\": \"Karten\", ", "pairs/Configs/Localization/de/strings.json: \"APP_TITLE\" is given twice; the last one counts")]
    [InlineData("Configs/Localization/de/strings.json", "APP_TITLE", "APP_TITEL", "\"Configs/Localization/de/strings\": no other language has a text \"APP_TITEL\" (is \"APP_TITLE\" meant?)")]
    [InlineData("Configs/Localization/jp/strings.json", null, "{}",
        "pairs/Configs/Localization/jp/strings.json is not used. Texts belong in \"Configs/Localization/LANGUAGE\", and the languages in the configuration \"Localization\" are en, fr, es, de, pt-BR, pt, ja")]
    [InlineData("Configs/Localization/de/strings.json", null, "", "pairs/Configs/Localization/de/strings.json: it is empty; its texts are missing in de")]
    [InlineData("Configs/Localization/de/strings.json", "Paare\"", "Paare", "pairs/Configs/Localization/de/strings.json: line 1 is invalid or incomplete; its texts are missing in de")]
    public void Content_mistake_logs_only_the_expected_lines_and_valid_content_logs_nothing(
        string path, string? oldText, string newText, string? expected, bool isPacked = false)
    {
        _play.ExpectErrors();
        using var content = ContentWith(path, oldText, newText);
        if (isPacked) Pack(content);
        Phone.Current.LocaleId = "de";
        var lines = new List<string>();
        Log.Line += AddLine;
        AppPlay.Begin(_play);
        _play.StepFor(3);
        if (Objects.Find("Play") is not null) _play.Tap("Play");
        _play.StepFor(1);
        Log.Line -= AddLine;
        Assert.Equal(expected?.Split('\n') ?? [], lines);

        void AddLine(string text, string trace, LogKind kind)
        {
            if (kind != LogKind.Debug) lines.Add(text);
        }
    }

    [Fact]
    public void Unused_settings_file_is_logged_with_the_expected_path()
    {
        using var content = ContentWith("CloudSaving/CloudKeys.asset.json", null, """{"type": "CloudKeys"}""");
        File.Delete(Path.Combine(content.Path, "pairs/CloudSaving/CloudSaveKeys.asset.json"));
        AppPlay.Begin(_play);
        Assert.Contains("pairs/CloudSaving/CloudKeys.asset.json is not used; the asset is expected at \"CloudSaving/CloudSaveKeys\"", _play.LogLines);
    }

    [Fact]
    public void Closing_the_settings_view_restores_the_cameras_of_the_app()
    {
        Start();
        var cameras = Camera.All.ToArray();
        _play.Tap("Gear");
        _play.AwaitView("AGE_GATE");
        FlowManager.Instance.TriggerAction("CLOSE");
        _play.AwaitView("HOME");
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        _play.AwaitView("SETTINGS");
        Assert.Empty(Objects.FindActive<TextSection>());    // this app has neither credits nor help texts
        FlowManager.Instance.TriggerAction("CLOSE");
        _play.AwaitView("HOME");
        Assert.Equal(cameras, Camera.All);
    }

    [Fact]
    public void Slow_machine_gets_the_lowest_quality_level()
    {
        AppPlay.Open<Table>();
        Kestry.StartHooks.Add();
        Scene.LoadAsync("0");
        _play.StepUntil(static () => Objects.Find("Lawn") is not null, seconds: 30, delta: 0.1f);
        Assert.Equal("Low", Quality.Name);
    }

    [Fact]
    public void Prefix_of_advertising_campaign_tokens_is_configured_by_the_app()
    {
        Start();
        Assert.Equal("KQ_PRS", KestryNetworkConfiguration.CampaignTokenPrefix);
    }

    [Fact]
    public void Content_folders_of_the_framework_load_without_those_of_the_game()
    {
        AppPlay.Open<Table>();
        foreach (var file in Files.All)
            if (file.Kind == ".scene.json") Blueprint.Read(file).MakeRoots();
            else Resources.Load(file);
    }

    [Fact]
    public void App_and_game_run_side_by_side_with_separate_user_folders()
    {
        using var home = new TestContent();
        using var game = SingleInstance.Begin(Path.Combine(home.Path, "Trotlings"));
        DevelopmentServers.Folder = Path.Combine(home.Path, "Kestry servers");
        bool hasReceivedEvents = false;
        var servers = new PublisherServers(Path.Combine(_originalRoot, "../tests/Servers"));
        using var listener = servers.Open(told: (call, answer) =>
            hasReceivedEvents |= call.Address.AbsolutePath == "/events" && answer.Status == 200);
        string[] arguments = [s_program + ".dll", "--size", "640x360", "--quality", "Low", "--servers"];
        var start = new ProcessStartInfo("dotnet", arguments);
        start.Environment["XDG_DATA_HOME"] = home.Path;
        using var app = Process.Start(start)!;
        RealTimeWait.Until(() => app.HasExited || hasReceivedEvents);
        Assert.False(app.HasExited);
        Process.Start("kill", [app.Id.ToString()]).WaitForExit();
        app.WaitForExit();
        Assert.Equal(0, app.ExitCode);
        Assert.True(File.Exists(Path.Combine(home.Path, "Käthe's Pairs/files/Preferences.json")));
        Assert.EndsWith("The program was closed normally\n", File.ReadAllText(Path.Combine(home.Path, "Käthe's Pairs/Log.txt")));
        Assert.False(game!.WasLaunchedAgain());
        Assert.Equal(["Computer", "Playing"], Directory.GetFileSystemEntries(Path.Combine(home.Path, "Trotlings")).Select(Path.GetFileName).Order());
    }

    /// <summary>Makes the publisher's servers available from the start.</summary>
    private void ConnectToServers(params string[] ownFolders)
    {
        var servers = new PublisherServers([.. ownFolders, Path.Combine(_originalRoot, "../tests/Servers")]);
        WebHosts.Serve("maker.example", servers.Answer);
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        App.Starting += () =>
        {
            var publicKey = servers.Key.ToXmlString(includePrivateParameters: false);
            DevelopmentServers.Connect(new("https://maker.example/"), publicKey);
        };
    }

    /// <summary>Copies the app's own content, and replaces a text in one of its files.</summary>
    private static TestContent ContentWith(string path, string? oldText, string newText)
    {
        var content = new TestContent();
        AppPlay.Open<Table>();
        var ownFiles = Files.All.Where(static file => file.FullName.StartsWith(Files.Root, StringComparison.Ordinal));
        foreach (var file in ownFiles.ToArray())
        {
            var copy = Path.Combine(content.Path, Path.GetRelativePath(Files.Root, file.FullName));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file.FullName, copy);
        }
        var changedFile = Path.Combine(content.Path, "pairs", path);
        var text = oldText is null ? newText : File.ReadAllText(changedFile).Replace(oldText, newText);
        content.Write("pairs/" + path, text);
        return content;
    }

    /// <summary>
    /// Arranges the content as in a packaged program, where the framework's content folders are next to the app's own.
    /// </summary>
    private static void Pack(TestContent content)
    {
        foreach (var folder in Files.SharedFolders)
        {
            var link = Path.Combine(content.Path, "+framework." + Path.GetFileName(folder));
            Directory.CreateSymbolicLink(link, folder);
        }
        Files.SharedFolders = [];
    }

    private void Start() => _play.Start<Table>();

    private void StartAtTable()
    {
        Start();
        _play.Tap("Play");
        _play.AwaitView("TABLE");
    }

    private static List<Card> Cards() =>
        [.. Objects.FindActive<Card>().OrderBy(static card => card.Name.Length).ThenBy(static card => card.Name)];

    /// <summary>Returns a letter for each card. It is a capital if the card is face up.</summary>
    private static string DescribeCards() => string.Concat(Cards().Select(Describe));

    private static char Describe(Card card) => card.IsUp ? char.ToUpperInvariant(card.Picture) : card.Picture;

    private static (Card, Card) FindPair()
    {
        var hidden = Cards().Where(static card => !card.IsUp);
        var pair = hidden.GroupBy(static card => card.Picture).First();
        return (pair.First(), pair.Last());
    }

    private void TurnCard(Card card)
    {
        _play.Tap(card.Name);
        _play.Step(2);
    }

    private sealed record Game(string Player, int Turns);

    internal sealed class StickerData : ItemData
    {
        public string? Colour { get; set; }
    }

    internal sealed class StickerDataFormatter() : ItemDataFormatter<StickerData>(
        new Member<string?>("Colour", r => r.Colour, (r, v) => r.Colour = v));

    private sealed class Sticker : Item<StickerData>
    {
        public string? Colour { get => Data.Colour; set => Data.Colour = value; }
    }
}
