using Kestry.Debugging.Dashboard;
using Kestry.Flow;

namespace Kestry.Vellox.Tests.DevTools;

/// <summary>Operates the developer dashboard like a developer would.</summary>
internal static class Panel
{
    private const string Code = "12345";

    private static Transform Root => Objects.FindFirst<Dashboard>()!.Transform;

    public static bool IsOpen => Root.Find("Display")!.Object.ActiveSelf;

    /// <summary>Call this before the game starts.</summary>
    public static void Allow() => DashboardActivator.Allow(Code);

    /// <summary>Also enters the access code when the dashboard is opened for the first time.</summary>
    public static void OpenPanel(this Play play)
    {
        play.ClickCorner();
        if (FlowManager.Instance.IsBusy)
        {
            play.AwaitView("AgeGate");
            foreach (char digit in Code) play.Tap("Key" + digit);
        }
        play.StepUntil(static () => Objects.Find("HomeTab(Clone)") is not null);
    }

    public static void ClickCorner(this Play play)
    {
        for (int i = 0; i < 3; i++) play.Hand.Tap(Display.Main.RenderingSize - Vector2.One);
    }

    /// <summary>Selects an open tab, or opens it from the list of all tabs.</summary>
    public static void ShowTab(this Play play, string name)
    {
        if (Root.FindBelow("Tabs")!.Find(name) is null) play.Tap("TabChoice");
        play.Step();
        play.Tap(Root.FindBelow(name)!.Object);
        play.Step(5);
    }

    /// <summary>Names of the open tabs, in their order.</summary>
    public static string Tabs => string.Join(" ", Root.FindBelow("Tabs")!.Children.Select(static tab => tab.Name));
}
