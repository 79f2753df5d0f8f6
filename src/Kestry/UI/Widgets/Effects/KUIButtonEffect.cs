namespace Kestry.UI;

/// <summary>Base class for what a button does in addition to its own function, such as playing a sound.</summary>
/// <remarks>Belongs on the same object as the button.</remarks>
public abstract class KUIButtonEffect : Component
{
    // The remote configuration can change the settings of all effects with the same ID.
    [Authored] public string ConfigID = "";

    protected IKUIButton? Button { get; private set; }

    protected override void OnWake()
    {
        Button = Get<IKUIButton>();
        KUIInitializer.ConfigurationUpdated += OnConfigurationUpdated;
        if (KUIInitializer.Configuration is { } configuration) OnConfigurationUpdated(configuration);
    }

    protected override void OnEnabled()
    {
        if (Button is not { } button)
        {
            Log.WarnOnce($"{Name}: the {GetType().Name} does nothing, because there is no button on the same object");
            return;
        }
        button.Deselected += OnButtonDeselected;
        button.Pressed += OnButtonPressed;
        button.Released += OnButtonReleased;
        button.Selected += OnButtonSelected;
    }

    protected override void OnDisabled()
    {
        if (Button is not { } button) return;
        button.Deselected -= OnButtonDeselected;
        button.Pressed -= OnButtonPressed;
        button.Released -= OnButtonReleased;
        button.Selected -= OnButtonSelected;
    }

    protected override void OnDestroyed()
    {
        Button = null;
        KUIInitializer.ConfigurationUpdated -= OnConfigurationUpdated;
    }

    protected virtual void OnButtonDeselected(IKUIButton button) { }
    protected virtual void OnButtonPressed(IKUIButton button) { }
    protected virtual void OnButtonReleased(IKUIButton button) { }
    protected virtual void OnButtonSelected(IKUIButton button) { }
    protected virtual void OnConfigurationUpdated(KestryUIConfiguration configuration) { }
}

[Known]
public sealed class SerializeableKeyValuePair
{
    [Authored] private string _key = "", _value = "";

    public string Key { get => _key; set => _key = value; }
    public string Value { get => _value; set => _value = value; }
}
