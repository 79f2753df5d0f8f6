using Kestry.Core;
using Kestry.Flow;
using Kestry.Initialization;
using Kestry.LoadingScreens;
using Kestry.TouchInput;
using Kestry.UI;
using Kestry.Vellox.LoadingScreens;

namespace Kestry.Vellox.Tests.Flow;

/// <summary>Tests two views with the game's own buttons.</summary>
/// <remarks>The loading screen is shown between them, and a popup opens over the second view.</remarks>
public sealed class FlowNavigationTests : IDisposable
{
    private const string Graph = """
        <flow>
            <action key="GO_IN" view="ROOM" loading="true"/> <action key="LOOK" view="PICTURE" popup="true"/> <action key="FAIL" view="MISSING" popup="true"/>
            <view key="DOOR" name="Door"/> <view key="ROOM" name="Room"/> <view key="PICTURE" name="Picture" defaultAction="CLOSE"/> <view key="MISSING" name="Missing"/>
        </flow>
        """;

    private readonly TestContent _content = new TestContent().IncludeGameContent();
    private readonly Play _play = new();

    public FlowNavigationTests()
    {
        _content.Write("test/XML/Flow.xml", Graph);
        Write("Door", "GO_IN", "Forth");
        Write("Room", "LOOK", "Heart");
        Write("Picture", "CLOSE", "Yes");
        // Initializes the framework like the game does, without the modules that are not needed here.
        foreach (var module in (string[])["Platforms", "Permissions", "Hardware", "Flow", "KUI"])
        {
            var initializer = Resources.Load<ModuleInitializer>("Modules/" + module)!;
            initializer.Initialize();
            Assert.True(initializer.IsInitialized, module);
        }
        Flow.Launch(null, "DOOR");
        _play.StepUntil(() => Flow.CurrentView is { State: ViewStateId.Opened });
        _play.Step(2);
    }

    private static FlowManager Flow => FlowManager.Instance;

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private void Write(string name, string action, string icon) => _content.Write($"test/Scenes/{name}.scene.json", $$"""
        {"objects": [{"name": "{{name}}", "components": [{"type": "View"}], "children": [{
          "name": "Canvas", "layer": "UI", "rect": {},
          "components": [{"type": "Canvas", "Mode": "ScreenCamera"}, {"type": "CanvasScaler"}, {"type": "CanvasRaycaster"}, {"type": "KUICanvas", "_renderModeOnEnable": "ScreenCamera"}],
          "children": [{"name": "{{name}}Button", "template": "Interface/RoundButton", "rect": {"SizeDelta": [140, 140]},
            "set": {"Face/Icon:KUIImage": {"Sprite": "Sprites/Interface/Icons/{{icon}}"} }, "components": [{"type": "FlowButtonEffect", "_action": "{{action}}"}]}]}]}]}
        """);

    [Fact]
    public void Flow_button_opens_the_next_view_behind_the_loading_screen()
    {
        _play.Tap("DoorButton");
        _play.StepUntil(() => Objects.Find("LoadingSea(Clone)") is not null);
        Assert.False(TouchManager.Instance.IsHandlingTouches);
        _play.StepUntil(() => Objects.Find("Room") is not null);
        // The next view is already loaded behind the loading screen.
        Assert.True(Flow.LoadingScreen!.Object.ActiveInHierarchy);
        Assert.Null(Objects.Find("Door"));
        _play.StepUntil(() => !Flow.IsBusy && Flow.CurrentView is { State: ViewStateId.Opened });
        bool isLoading = Flow.LoadingScreen!.Object.ActiveInHierarchy;
        bool isHandlingTouches = TouchManager.Instance.IsHandlingTouches;
        Assert.Equal(("ROOM", false, true), (Flow.CurrentView!.Key, isLoading, isHandlingTouches));

        _play.Tap("RoomButton");
        _play.StepUntil(() => Flow.CurrentView is { Key: "PICTURE", State: ViewStateId.Opened });
        Assert.NotNull(Objects.Find("Dimming"));
        _play.Step(2);
        _play.Hand.PressKey(Key.Escape);
        _play.StepUntil(() => Flow.CurrentView is { Key: "ROOM", State: ViewStateId.Opened });
        Assert.Null(Objects.Find("Dimming"));
        Assert.Null(Objects.Find("Picture"));
    }

    [Fact]
    public void Failed_action_does_not_hide_a_loading_screen_that_was_shown_for_another_reason()
    {
        _play.ExpectErrors();
        var screens = new LoadingScreenService(Resources.Load<LoadingScreenDescriptorAsset>("LoadingScreens/Lantern")!);
        CoreServices.Set<ILoadingScreensService>(screens);
        LoadingScreenAction.Trigger("GO_IN");
        _play.StepUntil(() => Flow is { IsBusy: false, CurrentView: { Key: "ROOM", State: ViewStateId.Opened } });

        screens.ShowScreen();
        bool hasFailed = false;
        Flow.ActionFailed += _ => hasFailed = true;
        Flow.TriggerAction("FAIL");
        _play.StepUntil(() => hasFailed);
        _play.StepFor(3);
        Assert.True(screens.IsScreenUp);
    }
}
