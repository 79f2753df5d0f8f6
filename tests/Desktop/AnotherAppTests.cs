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

/// <summary>A small app with nothing of the game: it keeps the framework from leaning on that, in code and in content.</summary>
public sealed class AnotherAppTests : IDisposable
{
    private static readonly string program = Path.Combine(AppContext.BaseDirectory, "Pairs");

    private readonly string usual = Files.Root, usualServers = DevelopmentServers.Folder;
    private readonly Play play = new();

    public void Dispose()
    {
        (Files.Root, Files.SharedFolders, DevelopmentServers.Folder) = (usual, [], usualServers);
        play.Dispose();
    }

    [Fact]
    public void Who_has_found_a_pair_finds_it_there_again_and_may_win_in_the_next_game()
    {
        StartAtTable();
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
        StartAtTable();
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
        StartAtTable();
        Assert.Equal("1", Objects.Find("Won")!.Get<KUIText>()!.Value);
    }

    [Fact]
    public void Its_own_records_and_things_outlive_a_kill_and_other_devices_get_what_it_declares()
    {
        DevelopmentServers.Folder = Path.Combine(App.UserFolder, "servers");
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

        // From then on only who asks hears what the others have changed.
        SaveManager.Instance.Save("Pairs_Won", 4);
        play.StepFor(40);
        var won = "";
        CloudRequest.Read(OnlineServices.Instance!.AccountsURL, CloudUserData.Instance.PublicId, new TableKey { TableName = "Pairs" }, table => won = $"{table.GetKeyValue("Pairs_Won")!.Value}", static _ => { });
        play.StepUntil(() => won == "4");
    }

    [Fact]
    public void Its_duckling_walks_to_where_somebody_taps_the_lawn()
    {
        Start();
        var duckling = Objects.Find("Duckling")!.Transform;
        var middle = Objects.Find("Lawn")!.Transform.Position;
        Assert.True(Vector3.Distance(duckling.Position, middle) > 0.5f);
        Assert.Equal("Camera", Camera.Main!.Name);           // its own, not the one that the framework has for flat things
        play.Tap("Lawn");
        play.StepUntil(() => Vector3.Distance(duckling.Position, middle) < 0.2f, seconds: 3);
    }

    [Fact]
    public void Whoever_presses_a_button_or_touches_a_film_sends_nobody_to_what_lies_behind_it()
    {
        using var films = new TestVideos();
        Start();
        var duckling = Objects.Find("Duckling")!.Get<Navigator>()!;
        var place = duckling.Destination;
        var film = Resources.Create<VideoResource>();
        film.SetClip(new VideoClip(films.Make(frames: 30)));
        KestryVideoPlayer.TriggerVideoView(film, null);
        play.AwaitScreen("VIDEO_PLAYER");
        play.Tap("Lawn");
        play.AwaitScreen("HOME");
        Assert.Equal(place, duckling.Destination);
        play.Tap("Play");
        Assert.Equal(place, duckling.Destination);
    }

    [Fact]
    public void Only_who_answers_the_question_for_grown_ups_gets_to_their_page()
    {
        SaveManager.Instance.Save(Table.Won, 3);
        Start();
        play.Tap("ForParents");
        play.AwaitScreen("AGE_GATE");
        foreach (char digit in ((IAnswerableChallenge)Objects.FindFirst<AgeGate>()!.Challenge!).Answer) play.Tap("Key" + digit);
        play.AwaitScreen("PARENTS");
        Assert.Equal("3", Objects.Find("Won")!.Get<KUIText>()!.Value);
        play.Tap("BeginAnew");
        Assert.Equal("0", Objects.Find("Won")!.Get<KUIText>()!.Value);
        play.Tap("Close");
        play.AwaitScreen("HOME");
    }

    [Fact]
    public void Who_has_it_begin_all_over_again_has_the_first_day_at_the_next_start()
    {
        SaveManager.Instance.Save(Table.Won, 3);
        Start();
        SettingsConfiguration.ResetHandler = new(App.QuitAndClearData);
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        play.AwaitScreen("SETTINGS");
        for (int i = 0; i < 3; i++)
        {
            play.Hand.Drag(new(640, 150), new(640, 600));
            play.Hand.Lift();
            play.StepFor(1);
        }
        play.Tap("Row11Reset");
        play.AwaitScreen("DIALOG_PROMPT");
        play.Tap("Yes");
        play.StepUntil(static () => App.HasQuit);
        Assert.Empty(Directory.GetFileSystemEntries(App.UserFolder));
        play.Crash();
        Start();
        Assert.Equal(0, SaveManager.Instance.Load(Table.Won, 0));
    }

    [Fact]
    public void Its_maker_tunes_it_by_a_document_and_has_all_others_as_they_were()
    {
        var own = Directory.CreateDirectory(Path.Combine(App.UserFolder, "own", "Documents")).FullName;
        File.WriteAllText(Path.Combine(own, "Pairs.json"), """{"SecondsToLook": 1, "SecondsToLok": 2, "Filters": {"DateTimeFilter": {"Content": [{"StartTime": "12/01/2020 00:00:00", "Overrides": {"SecondsToLook": 3}}]}}}""");
        Join(Path.GetDirectoryName(own)!);
        StartAtTable();
        play.StepFor(3);
        var (one, _) = Pair();
        Turn(one);
        Turn(Cards().First(card => !card.IsUp && card.Picture != one.Picture));
        play.StepFor(2);
        Assert.Equal(2, Look().Count(char.IsUpper));
        play.StepUntil(static () => Look().All(char.IsLower), seconds: 2);
        Assert.NotEmpty(CrossPromoDrawer.Instance.Configuration!.AppDetails);
        Assert.Contains("document \"Pairs\": nobody reads \"SecondsToLok\" (is \"SecondsToLook\" meant?)", play.LogLines);
    }

    [Fact]
    public void However_many_toys_its_maker_has_each_can_be_reached_on_the_shelf()
    {
        var own = Directory.CreateDirectory(Path.Combine(App.UserFolder, "own", "Documents")).FullName;
        File.WriteAllText(Path.Combine(own, "KestryNetworkHubButton.json"), """{"Apps": ["CCO"], "Locations": {"Home": {"EnabledForPaidUser": true}}}""");
        File.WriteAllText(Path.Combine(own, "KestryNetworkHubCampaign.json"), """{"Campaigns": {"Shelf": {"Locations": ["HubButton"], "Apps": ["CCO", "LLO", "MGA", "PPO", "CCO", "LLO", "MGA", "PPO", "CCO", "NTR"]}}}""");
        var known = File.ReadAllText(Path.Combine(usual, "../tests/Servers/Documents/KestryNetworkCreatives.json"));
        File.WriteAllText(Path.Combine(own, "KestryNetworkCreatives.json"), known.Replace("\"TWH\"", "\"NTR\""));                // a new one
        Join(Path.GetDirectoryName(own)!);
        Start();
        var button = KestryNetworkHubButtonManager.Instance;
        button.ShowHubButton("Home");
        play.StepUntil(button.IsKestryNetworkHubButtonVisible, seconds: 30);
        button.OpenKestryNetworkHub();
        play.StepUntil(static () => Objects.FindActive<UIIcon>().Any());
        play.StepFor(0.5f);
        play.Hand.Drag(new(640, 200), new(640, 600));
        play.Hand.Lift();
        play.StepFor(1);
        play.Hand.Tap(Play.PointOf(Objects.FindActive<UIIcon>().Single(static toy => toy.Name == "NTR").Object));
        play.AwaitScreen("AGE_GATE");
    }

    [Fact]
    public void The_button_of_other_toys_that_went_with_the_net_under_another_page_is_back_on_its_own()
    {
        var own = Directory.CreateDirectory(Path.Combine(App.UserFolder, "own", "Documents")).FullName;
        File.WriteAllText(Path.Combine(own, "KestryNetworkHubButton.json"), """{"Apps": ["CCO"], "Locations": {"Home": {"EnabledForPaidUser": true}}}""");
        Join(Path.GetDirectoryName(own)!);
        Start();
        var button = KestryNetworkHubButtonManager.Instance;
        button.ShowHubButton("Home");
        play.StepUntil(button.IsKestryNetworkHubButtonVisible, seconds: 30);
        OpenParents();
        foreach (var reachability in (Reachability[])[Reachability.None, Reachability.LocalNetwork])
        {
            App.ReachabilitySource = () => reachability;
            KestryInternetReachability.Refresh();
            play.StepFor(1);
        }
        play.Tap("Close");
        play.StepUntil(button.IsKestryNetworkHubButtonVisible);
    }

    [Fact]
    public void What_lies_over_a_page_lies_over_its_shelf_too()
    {
        StartWithShelf();
        Assert.True(IsInReach());
        OpenParents();
        play.StepFor(5);
        Assert.Equal((false, CrossPromoController.eState.HIDE_WITH_TRAY_BUTTON), (IsInReach(), CrossPromoDrawer.Instance.CurrentState));
        play.Tap("Close");
        play.AwaitScreen("HOME");
        Assert.True(IsInReach());
        play.StepUntil(IsShelfOpen);
    }

    [Fact]
    public void A_page_over_another_has_the_shelf_in_reach_and_gives_it_back()
    {
        using var content = ContentWith("XML/Flow.xml", "view=\"TABLE\"", "view=\"TABLE\" popup=\"true\"");
        content.Write("pairs/Scenes/Table.scene.json", """{"objects": [{"name": "Table", "components": [{"type": "CrossPromoView"}]}]}""");
        Join();
        AppPlay.Begin(play);
        play.StepUntil(static () => Objects.Find("Tab") is not null, seconds: 30);
        foreach (var (action, screen) in (ReadOnlySpan<(string, string)>)[("NEXT_ACTION", "TABLE"), ("GO_HOME", "HOME")])
        {
            FlowManager.Instance.TriggerAction(action);
            play.AwaitScreen(screen);
            Assert.True(IsInReach());
        }
    }

    private static bool IsInReach() => Objects.Find("Tab") is { } tab && EventSystem.FindFirst(Play.PointOf(tab))?.Name == "Tab";

    [Fact]
    public void The_back_button_closes_what_lies_over_the_shelf_then_the_shelf_and_only_then_asks_whether_to_leave()
    {
        StartWithShelf();
        play.StepUntil(IsShelfOpen);
        OpenParents();
        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("HOME");
        Assert.True(IsShelfOpen());
        play.StepFor(0.1f);
        play.Hand.PressKey(Key.Escape);
        play.StepFor(1);
        Assert.Equal(("HOME", false), (FlowManager.Instance.CurrentView!.Key, IsShelfOpen()));
        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("DIALOG_PROMPT");
    }

    private static bool IsShelfOpen() => CrossPromoDrawer.Instance.CurrentState == CrossPromoController.eState.SHOW;

    private void OpenParents()
    {
        FlowManager.Instance.TriggerAction("GO_TO_PARENTS");
        play.AwaitScreen("PARENTS");
    }

    /// <summary>It opens by itself when nobody has done anything for three seconds.</summary>
    private void StartWithShelf()
    {
        var own = Directory.CreateDirectory(Path.Combine(App.UserFolder, "own", "Documents")).FullName;
        var usually = File.ReadAllText(Path.Combine(usual, "../tests/Servers/Documents/KestryNetworkDrawer.json"));
        File.WriteAllText(Path.Combine(own, "KestryNetworkDrawer.json"), usually.Replace("\"AutoOpenTime\": 0", "\"AutoOpenTime\": 3"));
        Join(Path.GetDirectoryName(own)!);
        Start();
        play.StepFor(5);
        play.Restart();                                      // the toys' pictures have come for the next start
        Join(Path.GetDirectoryName(own)!);
        Start();
        play.StepUntil(static () => Objects.Find("Tab") is not null, seconds: 30);
    }

    /// <summary>It asks long before anybody knows which toys there are.</summary>
    private sealed class ShelfAtTimes : View
    {
        public override void OnViewLoaded(Dictionary<string, object?>? parameters)
        {
            base.OnViewLoaded(parameters);
            CrossPromoDrawer.Instance.Enable("LandingPage");
        }

        protected override void OnRemoved() => CrossPromoDrawer.Instance.Disable();
    }

    [Fact]
    public void Any_first_screen_that_asks_for_the_shelf_has_it_full_from_the_first_start_on()
    {
        using var content = ContentWith("Scenes/Home.scene.json", "CrossPromoView", nameof(ShelfAtTimes));
        KnownTypes.Add(typeof(ShelfAtTimes).Assembly);
        Join();
        AppPlay.Begin(play);
        play.StepUntil(static () => Objects.Find("Tab") is not null, seconds: 30);
        Assert.Equal(6, Objects.FindActive<CrossPromoItem>().Length);
    }

    /// <param name="told">All that stands in its terminal.</param>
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
    [InlineData("XML/Flow.xml", "popup=", "popUp=", "pairs/XML/Flow.xml: action GO_TO_PARENTS: nobody reads \"popUp\" (is \"popup\" meant?)")]
    [InlineData("XML/Flow.xml", "</flow>", "<action key=\"A\"><parameter key=\"B\">C</parameter></action></flow>", "pairs/XML/Flow.xml: parameter B: the value is ignored; \"type\" must be string, bool, float or int")]
    [InlineData("XML/Flow.xml", "</flow>", "<acton key=\"A\"/></flow>", "pairs/XML/Flow.xml: flow: nobody reads \"<acton>\" (is \"<action>\" meant?)")]
    [InlineData("Scenes/Home.scene.json", "\"ParentsDoor\"", "\"ParentDoor\"",
        "pairs/Scenes/Home.scene.json: Home/Canvas/ForParents: components: no type \"ParentDoor\" is known that is a Component (is \"ParentsDoor\" meant?)")]
    [InlineData("Scenes/Home.scene.json", "\"ParentsDoor\"", "\"AutoSelectCloseButton\"",
        "pairs/Scenes/Home.scene.json: Home/Canvas/ForParents: components: \"AutoSelectCloseButton\" may be Kestry.AgeGates.AutoSelectCloseButton or Kestry.UI.AutoSelectCloseButton: write the whole name")]
    [InlineData("Scenes/Home.scene.json", "\"name\": \"Home\",", "\"name\": \"Home\"", "pairs/Scenes/Home.scene.json: line 4: '\"' is invalid after a value. Expected either ',', '}', or ']'; it is left out")]
    [InlineData("Scenes/Home.scene.json", "[\"Default\"]", "[\"Default\", \"UI\"]",
        "Camera: this camera also renders the UI layer, which hides the scene. Set its \"CullingMask\" to the layers that it should render, such as [\"Default\"]")]
    [InlineData("Scenes/Home.scene.json", "{\"type\": \"ParentsDoor\", \"_showLeavingAgeGate\": false}", "{\"type\": \"UIButton\"}", "ForParents: add a collider to this object, or it receives no touches")]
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
    [InlineData("Configs/Pairs.json", "SecondsToLook", "SecondToLook", "document \"Pairs\": nobody reads \"SecondToLook\" (is \"SecondsToLook\" meant?)")]
    [InlineData("Configs/Localization_GooglePlay.json", null, """{"SuportedLocales": ["en", "de"]}""", "document \"Localization\": nobody reads \"SuportedLocales\" (is \"SupportedLocales\" meant?)\n"
        + "pairs/Configs/Localization/de/strings.json is not used. Texts belong in \"Configs/Localization/LANGUAGE\", and the languages in the configuration \"Localization\" are en")]
    [InlineData("Configs/Localization_GooglePlay.json", null, """{"SupportedLocales": ["en", "de"], "DefaultLocale": "en"}""", null, true)]
    [InlineData("Configs/PrivacyPolicy_GooglePlay.json", null, """{"en": {"Contnt": ["All stays here."]}}""", "Could not load PrivacyPolicy from config file.\ndocument \"PrivacyPolicy\": en: nobody reads \"Contnt\" (is \"Content\" meant?)")]
    [InlineData("Configs/Localization_Googleplay.json", null, """{"SupportedLocales": ["en"]}""", "pairs/Configs/Localization_Googleplay.json is not used (is \"Configs/Localization_GooglePlay\" meant?)")]
    [InlineData("Configs/Localisation_GooglePlay.json", null, """{"SupportedLocales": ["en"]}""", "pairs/Configs/Localisation_GooglePlay.json is not used (is \"Configs/Localization_GooglePlay\" meant?)")]
    [InlineData("Configs/Localization_Moons.json", null, "{}", null)]
    [InlineData("Configs/Pairs_GooglePlay.json", null, """{"SecondsToLook": 2}""", null)]
    [InlineData("Configs/Credit.json", null, "{}", "CreditsConfiguration: document \"Configs/Credits.json\" not found (is \"Credit\" meant?), nor received from the servers; the default values are used")]
    [InlineData("Configs/Help.json", null, """{"HowToPlay": [{"Qestion": "APP_TITLE", "Answer": "PLAY", "Platforms": ["ANDROID"]}]}""", "document \"Help\": HowToPlay[0]: nobody reads \"Qestion\" (is \"Question\" meant?)")]
    [InlineData("Configs/Credits.json", null, """{"Credits": [{"Name": "Studio", "Entrys": ["Ada"]}]}""", "document \"Credits\": Credits[0]: nobody reads \"Entrys\"; it knows Name, Children, Entries")]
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
    public void A_makers_mistake_is_told_in_one_line_and_what_is_none_is_not(string path, string? right, string wrong, string? told, bool isPacked = false)
    {
        play.ExpectErrors();
        using var content = ContentWith(path, right, wrong);
        if (isPacked) Pack(content);
        Phone.Current.LocaleId = "de";
        var lines = new List<string>();
        Log.Line += Hear;
        AppPlay.Begin(play);
        play.StepFor(3);
        if (Objects.Find("Play") is not null) play.Tap("Play");
        play.StepFor(1);
        Log.Line -= Hear;
        Assert.Equal(told?.Split('\n') ?? [], lines);

        void Hear(string text, string trace, LogKind kind)
        {
            if (kind != LogKind.Debug) lines.Add(text);
        }
    }

    [Fact]
    public void What_only_one_place_is_asked_for_is_told_where_it_lies_elsewhere()
    {
        using var content = ContentWith("CloudSaving/CloudKeys.asset.json", null, """{"type": "CloudKeys"}""");
        File.Delete(Path.Combine(content.Path, "pairs/CloudSaving/CloudSaveKeys.asset.json"));
        AppPlay.Begin(play);
        Assert.Contains("pairs/CloudSaving/CloudKeys.asset.json is not used; the asset is expected at \"CloudSaving/CloudSaveKeys\"", play.LogLines);
    }

    [Fact]
    public void Grown_ups_get_into_the_settings_of_any_app_and_back_into_its_world()
    {
        Start();
        var seen = Camera.All.ToArray();
        play.Tap("Gear");
        play.AwaitScreen("AGE_GATE");
        FlowManager.Instance.TriggerAction("CLOSE");
        play.AwaitScreen("HOME");
        FlowManager.Instance.TriggerAction("GO_TO_SETTINGS");
        play.AwaitScreen("SETTINGS");
        Assert.Empty(Objects.FindActive<TextSection>());     // it has no credits, and no questions and answers
        FlowManager.Instance.TriggerAction("CLOSE");
        play.AwaitScreen("HOME");
        Assert.Equal(seen, Camera.All);
    }

    [Fact]
    public void A_slow_machine_gets_the_plain_look_in_any_app()
    {
        AppPlay.Open<Table>();
        Kestry.StartHooks.Add();
        Scene.LoadAsync("0");
        play.StepUntil(static () => Objects.Find("Lawn") is not null, seconds: 30, delta: 0.1f);
        Assert.Equal("Low", Quality.Name);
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
        AppPlay.Open<Table>();
        foreach (var file in Files.All)
            if (file.Kind == ".scene.json") Blueprint.Read(file).MakeRoots();
            else Resources.Load(file);
    }

    [Fact]
    public void It_runs_beside_the_game_keeps_its_files_to_itself_and_reaches_its_maker()
    {
        using var home = new TestContent();
        using var game = SingleInstance.Begin(Path.Combine(home.Path, "Trotlings"));
        DevelopmentServers.Folder = Path.Combine(home.Path, "Kestry servers");
        bool isHeard = false;
        using var listener = new PublisherServers(Path.Combine(usual, "../tests/Servers")).Open(told: (call, answer) => isHeard |= call.Address.AbsolutePath == "/events" && answer.Status == 200);
        using var app = Process.Start(new ProcessStartInfo("dotnet", [program + ".dll", "size=640x360", "level=Low", "servers=yes"]) { Environment = { ["XDG_DATA_HOME"] = home.Path } })!;
        RealTimeWait.Until(() => app.HasExited || isHeard);
        Assert.False(app.HasExited);
        Process.Start("kill", [app.Id.ToString()]).WaitForExit();
        app.WaitForExit();
        Assert.Equal(0, app.ExitCode);
        Assert.True(File.Exists(Path.Combine(home.Path, "Käthe's Pairs/files/Preferences.json")));
        Assert.False(game!.WasLaunchedAgain());
        Assert.Equal(["Playing"], Directory.GetFileSystemEntries(Path.Combine(home.Path, "Trotlings")).Select(Path.GetFileName));
    }

    /// <summary>The maker's servers are there from the start.</summary>
    private void Join(params string[] own)
    {
        var servers = new PublisherServers([.. own, Path.Combine(usual, "../tests/Servers")]);
        WebHosts.Serve("maker.example", servers.Answer);
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        App.Starting += () => DevelopmentServers.Connect(new("https://maker.example/"), servers.Key.ToXmlString(includePrivateParameters: false));
    }

    /// <summary>The app's own, with another word in one of its files.</summary>
    private static TestContent ContentWith(string path, string? right, string wrong)
    {
        var content = new TestContent();
        AppPlay.Open<Table>();
        foreach (var file in Files.All.Where(static file => file.FullName.StartsWith(Files.Root, StringComparison.Ordinal)).ToArray())
        {
            var copy = Path.Combine(content.Path, Path.GetRelativePath(Files.Root, file.FullName));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(file.FullName, copy);
        }
        content.Write("pairs/" + path, right is null ? wrong : File.ReadAllText(Path.Combine(content.Path, "pairs", path)).Replace(right, wrong));
        return content;
    }

    /// <summary>As families get it: the framework's rooms lie among the app's own.</summary>
    private static void Pack(TestContent content)
    {
        foreach (var room in Files.SharedFolders) Directory.CreateSymbolicLink(Path.Combine(content.Path, "+framework." + Path.GetFileName(room)), room);
        Files.SharedFolders = [];
    }

    private void Start() => play.Start<Table>();

    private void StartAtTable()
    {
        Start();
        play.Tap("Play");
        play.AwaitScreen("TABLE");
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
