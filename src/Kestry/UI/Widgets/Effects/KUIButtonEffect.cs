namespace Kestry.UI;

/// <summary>What a button does besides being pressed. It stands beside the button, and can be tuned from afar by its <see cref="ConfigID"/>.</summary>
public abstract class KUIButtonEffect : Component
{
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
            Log.WarnOnce($"{Name}: a {GetType().Name} without a button on the same object is never pressed");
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
