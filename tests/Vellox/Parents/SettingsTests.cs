using Kestry.Advertisements;
using Kestry.AgeGates;
using Kestry.Audio;
using Kestry.Core;
using Kestry.KestryNetwork;
using Kestry.Localization;
using Kestry.Settings;
using Kestry.Settings.Configurations;
using Kestry.UI;

namespace Kestry.Vellox.Tests.Parents;

public sealed class SettingsTests
{
    [Fact]
    public void A_parent_finds_another_language_and_silence_and_both_last()
    {
        using var play = new Play();
        play.Start();
        Assert.Equal((true, false), (CoreServices.Get<ILocalizationService>()!.Locale!.ID == "en", AudioManager.Instance.IsMusicMuted));

        play.OpenSettings();
        play.Hand.Tap(Play.PointOf(In("Row00Music", "Switch")));
        Assert.True(AudioManager.Instance.IsMusicMuted);
        foreach (var row in (string[])["Row05HowToPlay", "Row09Credits"]) In(row, "Heading").Need<KUIToggleButton>().Value = true;
        play.StepFor(0.5f);
        foreach (var language in (string[])["ja", "fr", "de"])
        {
            play.Tap(language);
            play.Step(2);
            var texts = CoreServices.Get<ILocalizationService>()!;
            var seen = Objects.FindActive<KUIText>();
            Assert.All(seen.Where(static text => text.IsLocalized), text => Assert.Equal(texts.GetText(text.LocalizationKey, null), text.Value));
            foreach (var key in (string[])["HOW_TO_PLAY_SAVING_ANSWER", "CREDITS_LIBRARIES"]) Assert.Contains(seen, text => text.Value == texts.GetText(key, null));
        }
        Assert.Equal("Einstellungen", Objects.Find("Title")!.Need<KUIText>().Value);

        play.Tap("Home");
        play.AwaitScreen("LandingPage");
        play.Restart();
        play.Start();
        Assert.Equal(("de", true), (CoreServices.Get<ILocalizationService>()!.Locale!.ID, AudioManager.Instance.IsMusicMuted));
        play.OpenSettings();
        Assert.Equal((false, true), (In("Row00Music", "Switch").Need<KUIToggleSwitch>().Value, In("Row01Sounds", "Switch").Need<KUIToggleSwitch>().Value));
    }

    [Fact]
    public void A_text_that_gets_another_language_while_it_unfolds_has_just_the_room_that_it_needs()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        In("Row05HowToPlay", "Heading").Need<KUIToggleButton>().Value = true;
        play.Step(2);
        CoreServices.Get<ILocalizationService>()!.Locale = Locale.Parse("ja");
        play.StepFor(0.5f);
        var text = (LayoutRect)In("Row05HowToPlay", "Content").Transform;
        Assert.Equal(Engine.Layout.SizesOf(text, 1).Preferred, ((LayoutRect)text.Parent!).Rect.Height, tolerance: 1f);
    }

    [Fact]
    public void From_the_map_to_the_settings_and_back_the_world_is_seen_again()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.OpenMap();
        var cameras = Seeing();
        play.OpenSettings();
        Assert.True(Seeing().Count < cameras.Count);
        play.Hand.PressKey(Key.Escape);
        play.AwaitScreen("WorldMap");
        Assert.Equal(cameras, Seeing());
        play.TapOnMap("Beach");
        play.Arrive("Beach");

        static List<string> Seeing() => [.. Objects.FindActive<Camera>().Where(static camera => camera.Enabled).Select(static camera => camera.Name).Order()];
    }

    [Fact]
    public void A_finger_that_slides_off_the_gear_asks_for_nothing_and_a_button_in_the_world_leads_there_too()
    {
        using var play = new Play();
        play.Start();
        var gear = Play.PointOf(Objects.Find("Gear")!);
        play.Hand.Drag(gear, gear - new Vector2(300, 200));
        play.Hand.Lift();
        play.StepFor(0.5f);
        Assert.Empty(Objects.FindActive<AgeGate>());

        var button = Objects.New("Info").Add<InfoMenuButton>();
        button.OnMoreAppsTapped();
        button.OnButtonFire();
        play.StepFor(0.5f);
        Assert.Empty(Objects.FindActive<AgeGate>());
        button.OnMoreAppsClosed();
        button.OnButtonFire();
        play.AwaitScreen("AgeGate");
    }

    [Fact]
    public void Where_there_are_advertisements_a_parent_can_switch_them_off()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        Assert.Null(Objects.FindActive<AdvertisementsSection>().SingleOrDefault());
        play.Tap("Home");
        play.AwaitScreen("LandingPage");

        KestryNetworkHubWrapper.Load();
        AdvertisementHelper.Configuration.LoadFromJsonString("""{"Enabled": true, "CanToggleAdvertisement": true}""");
        play.OpenSettings();
        play.Hand.Tap(Play.PointOf(In("Row03Advertisements", "Switch")));
        Assert.False(UserPreferences.AreAdvertisementsEnabled());
    }

    [Fact]
    public void Arrow_keys_lead_through_the_settings_and_never_to_what_lies_below()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        SettingsInitializer.Configuration!.LoadFromJsonString("""{"DisabledSections": ["CREDITS"]}""");
        play.Step(2);
        play.Hand.Tap(Play.PointOf(In("Row00Music", "Switch")));
        var screen = Objects.Find("Settings")!.Transform;
        var list = Objects.FindActive<KUIScrollRect>().Single(static list => list.Name == "List");
        var met = new HashSet<string>();
        foreach (var key in (Key[])[Key.Down, Key.Right, Key.Up, Key.Left])
            for (int i = 0; i < 14; i++)
            {
                play.Hand.PressKey(key);
                var selected = EventSystem.Current!.Selected!.Transform;
                met.Add(selected.Name);
                Assert.True(selected.IsChildOf(screen), $"{key} leads to {selected.Name}");
                if (!selected.IsChildOf(list.Transform)) continue;
                play.StepFor(0.6f);
                Assert.True(list.View.Rect.Contains(list.View.ToLocal(selected.Position).XY()), $"{key} leads to {selected.Name}, out of sight");
            }
        Assert.Superset(new HashSet<string> { "ja", "Row08Agreement", "Home" }, met);
    }

    [Fact]
    public void Rows_go_and_come_back_while_the_settings_are_open()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        var credits = Objects.Find("Row09Credits")!;
        foreach (var (document, isShown) in ((string, bool)[])[("""{"DisabledSections": ["CREDITS"]}""", false), ("""{"DisabledSections": ["HELP_AND_FAQ"]}""", true)])
        {
            SettingsInitializer.Configuration!.LoadFromJsonString(document);
            Assert.Equal(isShown, credits.ActiveInHierarchy);
        }
    }

    /// <summary>Whatever stands there can be used; what cannot is not there.</summary>
    [Fact]
    public void Every_text_unfolds_or_opens_and_closes_again()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        var list = Objects.FindActive<KUIScrollRect>().Single(static list => list.Name == "List");
        foreach (var name in (string[])["Row05HowToPlay", "Row09Credits"])
        {
            var row = Row(name);
            ScrollTo(row);
            float folded = Height(row);
            play.Hand.Tap(Play.PointOf(In(name, "Heading")));
            play.StepFor(0.5f);
            Assert.True(Height(row) > folded + 200, $"{name} is {Height(row)} high");
            ScrollTo(row);
            play.Hand.Tap(Play.PointOf(In(name, "Heading")));
            play.StepFor(0.5f);
            Assert.Equal(folded, Height(row));
        }
        foreach (var name in (string[])["Row06Help", "Row07Privacy", "Row08Agreement"])
        {
            ScrollTo(Row(name));
            play.Tap(name);
            play.AwaitScreen("DialogPrompt");
            Assert.Contains(Objects.FindActive<KUIText>(), static text => text.Object.InParents<KUITextContent>() is not null && text.Value!.Length > 30);
            play.Hand.PressKey(Key.Escape);
            play.AwaitScreen("Settings");
        }

        static SceneObject Row(string name) => Objects.Find(name) ?? throw new KeyNotFoundException(name);
        static float Height(SceneObject row) => ((LayoutRect)row.Transform).Size.Y;

        // Until its heading lies at the upper edge, or the list is at its end.
        void ScrollTo(SceneObject row)
        {
            var content = list.Content!;
            float room = content.Size.Y - ((LayoutRect)content.Parent!).Size.Y, top = -((LayoutRect)row.Transform).LocalPosition.Y - ((LayoutRect)row.Transform).Rect.Max.Y;
            content.AnchoredPosition = new(content.AnchoredPosition.X, Math.Clamp(top, 0, Math.Max(0, room)));
            play.StepFor(0.3f);
        }
    }

    private static SceneObject In(string row, string name) => Objects.Find(row)!.Transform.FindBelow(name)!.Object;
}

internal static class SettingsVisit
{
    /// <summary>Taps the gear and answers the question at the door.</summary>
    public static void OpenSettings(this Play play)
    {
        play.Tap("Gear");
        play.AwaitScreen("AgeGate");
        foreach (char digit in ((IAnswerableChallenge)Objects.FindActive<AgeGate>().Single().Challenge!).Answer) play.Tap("Key" + digit);
        play.AwaitScreen("Settings");
        play.Step(3);
    }
}
