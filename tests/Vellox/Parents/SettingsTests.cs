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
    public void Language_and_muted_music_persist_after_a_restart()
    {
        using var play = new Play();
        play.Start();
        var localization = CoreServices.Get<ILocalizationService>()!;
        Assert.Equal((true, false), (localization.Locale!.ID == "en", AudioManager.Instance.IsMusicMuted));

        play.OpenSettings();
        play.Tap(In("Row00Music", "Switch"));
        Assert.True(AudioManager.Instance.IsMusicMuted);
        foreach (var row in (string[])["Row05HowToPlay", "Row09Credits"]) In(row, "Heading").Need<KUIToggleButton>().Value = true;
        play.StepFor(1);
        // Back up to the languages.
        Objects.FindActive<KUIScrollRect>().Single(static list => list.Name == "List").VerticalNormalized = 1;
        foreach (var language in (string[])["ja", "fr", "de"])
        {
            play.Tap(language);
            play.Step(2);
            var texts = CoreServices.Get<ILocalizationService>()!;
            var visibleTexts = Objects.FindActive<KUIText>();
            var localizedTexts = visibleTexts.Where(static text => text.IsLocalized);
            Assert.All(localizedTexts, text => Assert.Equal(texts.GetText(text.LocalizationKey, null), text.Value));
            foreach (var key in (string[])["HOW_TO_PLAY_SAVING_ANSWER", "CREDITS_LIBRARIES"])
                foreach (var line in texts.GetText(key, null)!.Split('\n'))
                    Assert.Contains(visibleTexts, text => text.Value == line);
        }
        Assert.Equal("Einstellungen", Objects.Find("Title")!.Need<KUIText>().Value);

        play.Tap("Home");
        play.AwaitView("LandingPage");
        play.Restart();
        play.Start();
        localization = CoreServices.Get<ILocalizationService>()!;
        Assert.Equal(("de", true), (localization.Locale!.ID, AudioManager.Instance.IsMusicMuted));
        play.OpenSettings();
        Assert.Equal((false, true), (In("Row00Music", "Switch").Need<KUIToggleSwitch>().Value, In("Row01Sounds", "Switch").Need<KUIToggleSwitch>().Value));
    }

    [Fact]
    public void Section_has_the_right_height_if_the_language_changes_while_it_expands()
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

    [Theory, InlineData("SaltmereBay"), InlineData("CrystalLumenhall")]
    public void Closing_the_settings_and_the_map_restores_the_cameras(string location)
    {
        using var play = new Play();
        play.StartIn(location);
        var cameras = GetActiveCameras();
        play.OpenMap();
        var camerasOfMap = GetActiveCameras();
        Assert.True(camerasOfMap.Count < cameras.Count);
        play.OpenSettings();
        play.Hand.PressKey(Key.Escape);
        play.AwaitView("WorldMap");
        Assert.Equal(camerasOfMap, GetActiveCameras());
        play.TapOnMap("Back");
        play.AwaitView(location + "_Stage");
        Assert.Equal(cameras, GetActiveCameras());
        play.Travel("Beach");

        static List<string> GetActiveCameras()
        {
            var active = Objects.FindActive<Camera>().Where(static camera => camera.Enabled);
            return [.. active.Select(static camera => camera.Name).Order()];
        }
    }

    [Fact]
    public void Settings_button_opens_the_age_gate_unless_dragged_or_other_apps_are_shown()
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
        play.AwaitView("AgeGate");
    }

    [Fact]
    public void Advertisements_can_be_disabled_if_the_configuration_allows_it()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        Assert.Null(Objects.FindActive<AdvertisementsSection>().SingleOrDefault());
        play.Tap("Home");
        play.AwaitView("LandingPage");

        KestryNetworkHubWrapper.Load();
        AdvertisementHelper.Configuration.LoadFromJsonString("""{"Enabled": true, "CanToggleAdvertisement": true}""");
        play.OpenSettings();
        play.Tap(In("Row03Advertisements", "Switch"));
        Assert.False(UserPreferences.AreAdvertisementsEnabled());
    }

    [Fact]
    public void Settings_can_be_used_with_the_keyboard_alone()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        play.Hand.PressKey(Key.Enter);                       // as if to confirm the numbers of the age gate
        Assert.True(UserPreferences.MusicEnabled);
        play.Hand.PressKey(Key.Enter);
        Assert.False(UserPreferences.MusicEnabled);
        for (int i = 0; i < 20 && EventSystem.Current!.Selected!.Name != "Row06Help"; i++) play.Hand.PressKey(Key.Down);
        play.Hand.PressKey(Key.Enter);
        play.AwaitView("DialogPrompt");
        play.Hand.PressKey(Key.Enter);
        play.AwaitView("Settings");
        Assert.Equal("Row06Help", EventSystem.Current!.Selected!.Name);
    }

    [Fact]
    public void Enter_after_a_click_outlines_the_control_and_does_not_press_it()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        var music = In("Row00Music", "Switch");
        play.Tap(music);
        foreach (bool isEnabled in (bool[])[false, true])
        {
            Assert.Null(Objects.Find("SelectionFrame"));
            play.Hand.PressKey(Key.Enter);
            Assert.Equal(isEnabled, UserPreferences.MusicEnabled);
            Assert.Same(music.Transform, Objects.Find("SelectionFrame")!.Transform.Parent);
            play.StepFor(1);                                 // otherwise, both taps would count as one
            play.Tap(music);
        }

        Objects.FindActive<KUIScrollRect>().Single(static list => list.Name == "List").VerticalNormalized = 0;
        play.StepFor(0.5f);
        play.Tap("Row06Help");
        play.AwaitView("DialogPrompt");
        play.Hand.PressKey(Key.Enter);
        play.Hand.PressKey(Key.Enter);
        play.AwaitView("Settings");
    }

    [Fact]
    public void Arrow_keys_select_only_visible_controls_of_the_settings()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        SettingsInitializer.Configuration!.LoadFromJsonString("""{"DisabledSections": ["CREDITS"]}""");
        play.Step(2);
        play.Tap(In("Row00Music", "Switch"));
        var view = Objects.Find("Settings")!.Transform;
        var list = Objects.FindActive<KUIScrollRect>().Single(static list => list.Name == "List");
        var selectedNames = new HashSet<string>();
        foreach (var key in (Key[])[Key.Down, Key.Right, Key.Up, Key.Left])
            for (int i = 0; i < 14; i++)
            {
                play.Hand.PressKey(key);
                var selected = EventSystem.Current!.Selected!.Transform;
                selectedNames.Add(selected.Name);
                Assert.True(selected.IsChildOf(view), $"{key} selects {selected.Name}, which is not part of the settings");
                if (!selected.IsChildOf(list.Transform)) continue;
                play.StepFor(0.6f);
                var position = list.View.ToLocal(selected.Position).XY();
                Assert.True(list.View.Rect.Contains(position), $"{key} selects {selected.Name}, which is not visible");
            }
        // However many languages there are, the selection passes the one at the end of the second row.
        var languages = Objects.FindActive<LanguageToggleButton>();
        var language = languages.OrderBy(static button => button.Transform.SiblingIndex).ElementAt(5).Name;
        Assert.Superset(new HashSet<string> { language, "Row08Agreement", "Home" }, selectedNames);
    }

    [Fact]
    public void Configuration_shows_and_hides_rows_while_the_settings_are_open()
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

    /// <summary>Tests all text rows that are visible in the settings.</summary>
    [Fact]
    public void Each_text_row_expands_or_opens_a_dialog_and_closes_again()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        var list = Objects.FindActive<KUIScrollRect>().Single(static list => list.Name == "List");
        foreach (var name in (string[])["Row05HowToPlay", "Row09Credits"])
        {
            var row = Row(name);
            ScrollTo(row);
            float collapsedHeight = Height(row);
            play.Tap(In(name, "Heading"));
            play.StepFor(0.5f);
            Assert.True(Height(row) > collapsedHeight + 200, $"{name} is only {Height(row)} high after it was expanded");
            ScrollTo(row);
            play.Hand.Tap(Play.PointOf(In(name, "Heading")));
            play.StepFor(0.5f);
            Assert.Equal(collapsedHeight, Height(row));
        }
        foreach (var name in (string[])["Row06Help", "Row07Privacy", "Row08Agreement"])
        {
            ScrollTo(Row(name));
            play.Tap(name);
            play.AwaitView("DialogPrompt");
            Assert.Contains(Objects.FindActive<KUIText>(), static text =>
                text.Object.InParents<KUITextContent>() is not null && text.Value!.Length > 30);
            play.Hand.PressKey(Key.Escape);
            play.AwaitView("Settings");
        }

        static SceneObject Row(string name) => Objects.Find(name) ?? throw new KeyNotFoundException(name);
        static float Height(SceneObject row) => ((LayoutRect)row.Transform).Size.Y;

        // Scrolls until the top of the row is at the upper edge, or to the end of the list.
        void ScrollTo(SceneObject row)
        {
            var content = list.Content!;
            var rectangle = (LayoutRect)row.Transform;
            float maxScroll = content.Size.Y - ((LayoutRect)content.Parent!).Size.Y;
            float top = -rectangle.LocalPosition.Y - rectangle.Rect.Max.Y;
            content.AnchoredPosition = new(content.AnchoredPosition.X, Math.Clamp(top, 0, Math.Max(0, maxScroll)));
            play.StepFor(0.3f);
        }
    }

    [Fact]
    public void Opened_text_is_visible_even_below_the_last_visible_row()
    {
        using var play = new Play();
        play.Start();
        play.OpenSettings();
        var list = Objects.FindActive<KUIScrollRect>().Single(static list => list.Name == "List");
        foreach (var row in (string[])["Row05HowToPlay", "Row09Credits"])
        {
            var rectangle = (LayoutRect)Objects.Find(row)!.Transform;
            float bottom = -rectangle.LocalPosition.Y - rectangle.Rect.Min.Y;
            float scroll = Math.Max(0, bottom - list.View.Size.Y);
            list.Content!.AnchoredPosition = new(list.Content.AnchoredPosition.X, scroll);
            play.StepFor(0.3f);
            play.Hand.Tap(Play.PointOf(In(row, "Heading")));
            play.StepFor(0.6f);
            Assert.All(Objects.Find(row)!.AllInChildren<KUIText>().Take(5), text =>
            {
                var position = list.View.ToLocal(text.Transform.Position).XY();
                Assert.True(list.View.Rect.Contains(position), $"\"{text.Value}\" is not visible");
            });
        }
    }

    private static SceneObject In(string row, string name) => Objects.Find(row)!.Transform.FindBelow(name)!.Object;
}

internal static class SettingsExtensions
{
    /// <summary>Taps the gear and passes the age gate.</summary>
    public static void OpenSettings(this Play play)
    {
        play.Tap("Gear");
        play.AwaitView("AgeGate");
        var challenge = (IAnswerableChallenge)Objects.FindActive<AgeGate>().Single().Challenge!;
        foreach (char digit in challenge.Answer) play.Tap("Key" + digit);
        play.AwaitView("Settings");
        play.Step(3);
    }
}
