namespace Kestry.UI;

/// <summary>
/// Base class for components that receive messages from the native platform, and can respond with a dialog or a flow
/// action.
/// </summary>
/// <remarks>
/// Not used by this app. The platform sends messages to an object by its name, so the object of a listener must have
/// the name of the listener's type.
/// </remarks>
public abstract class NativeListener : Component
{
    public static class FlowActions
    {
        public const string Close = "CLOSE";
    }

    public static void RegisterListener<T>() where T : NativeListener, new() => Objects.New(typeof(T).Name).Add<T>();

    protected void BuildDialogBox(string confirmationButtonText, string message) =>
        new DialogBuilder
        {
            IsLocalized = true,
            ConfirmButtonText = confirmationButtonText,
            MessageText = message
        }.ShowDialog();

    protected static void TriggerFlowAction(string action, Dictionary<string, object?>? parameters) =>
        DialogBuilder.TriggerFlowAction(action, parameters);
}
