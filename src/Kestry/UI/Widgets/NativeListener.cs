namespace Kestry.UI;

/// <summary>Hears the device's messages under the name of its type, and can answer with a dialog or another screen.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public abstract class NativeListener : Component
{
    public static class FlowActions
    {
        public const string Close = "CLOSE";
    }

    public static void RegisterListener<T>() where T : NativeListener, new() => Objects.New(typeof(T).Name).Add<T>();

    protected void BuildDialogBox(string confirmationButtonText, string message) =>
        new DialogBuilder { IsLocalized = true, ConfirmButtonText = confirmationButtonText, MessageText = message }.ShowDialog();

    protected static void TriggerFlowAction(string action, Dictionary<string, object?>? parameters) => DialogBuilder.TriggerFlowAction(action, parameters);
}
