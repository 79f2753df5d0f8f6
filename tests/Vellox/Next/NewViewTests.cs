using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Initialization;
using Kestry.Localization;
using Kestry.Settings;
using Kestry.UI;
using Kestry.Utilities;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Tests.Parents;

namespace Kestry.Vellox.Tests;

/// <summary>Adds a view, a minigame, a language and a module as described in the guides.</summary>
public sealed class NewViewTests : IDisposable
{
    private readonly TestContent _content = new TestContent().IncludeGameContent();
    private readonly Play _play = new();

    public void Dispose()
    {
        using (_content) _play.Dispose();                   // throws an exception if errors were logged
    }

    [Fact]
    public void View_added_as_in_the_guide_opens_and_closes()
    {
        _content.Follow("Screens", ("Shop", "Stall"));
        _play.Start();
        FlowManager.Instance.TriggerAction("GO_TO_STALL");
        _play.AwaitView("Stall");
        _play.Tap("Shut");
        _play.AwaitView("LandingPage");
        FlowManager.Instance.TriggerAction("GO_TO_STALL");
        _play.AwaitView("Stall");
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("LandingPage");
    }

    private sealed class FlyDragon : MinigameStep
    {
        public override void StartStep()
        {
            base.StartStep();
            DelayCall.BySeconds(5, EndStep);
        }
    }

    private sealed class Dragons : SelfManagedMinigame
    {
        public Dragons() => Steps.Add(new FlyDragon());
    }

    private sealed class DragonsAsset : MinigameAsset<Dragons>;

    [Fact]
    public void Minigame_added_as_in_the_guide_starts_and_returns_to_the_location()
    {
        _content.Follow("Add a minigame", ("Kite", "Dragon"));
        _play.StartIn("Beach", "Tansy");
        var entrance = Objects.Copy(Resources.Load<SceneObject>("Dragons/Entry")!, Game.ActiveStage!.Transform);
        entrance.Transform.Position = new(2.7f, 0, -3.1f);
        _play.LeadCharacter(() => entrance.Transform.Position, until: static () => Game.IsCovered);
        _play.AwaitView("Dragons");
        _play.StepFor(4);
        Assert.Equal("Dragons", FlowManager.Instance.CurrentView!.Name);
        _play.Arrive("Beach");
    }

    [Fact]
    public void Language_added_as_in_the_guide_can_be_chosen_and_is_saved()
    {
        _content.Follow("Texts and languages");
        _play.Start();
        _play.OpenSettings();
        Assert.Equal("Italiano", Objects.Find("it")!.Get<KUIToggleButton>()!.Text);
        var languages = Objects.FindActive<LanguageToggleButton>();
        Assert.Equal("en", languages.MinBy(static button => button.Transform.SiblingIndex)!.Name);
        _play.Tap("it");
        _play.Step(2);
        Assert.Equal("Impostazioni", Objects.Find("Title")!.Get<KUIText>()!.Value);
        Assert.Equal("Language", Objects.Find("Row04Language")!.Transform.Find("Label")!.Object.Get<KUIText>()!.Value);
        _play.Restart();
        _play.Start();
        Assert.Equal("it", CoreServices.Get<ILocalizationService>()!.Locale!.ID);
    }

    private sealed class TideSettings : ModuleSettings
    {
        [Authored] public float Wind { get; private set; } = 1;
    }

    private sealed class TideInitializer : ModuleInitializer<TideSettings>
    {
        public override bool IsModuleInitialized => CoreServices.Get<TideSettings>() is not null;

        protected override void InitializeModule()
        {
            CoreServices.Set(Settings!);
            OnSuccess();
        }
    }

    [Fact]
    public void Module_added_as_in_the_guide_is_initialized_with_its_settings()
    {
        _content.Follow("Modules", ("Weather", "Tide"));
        _play.Start();
        Assert.Equal(3, CoreServices.Get<TideSettings>()!.Wind);
    }
}
