namespace Kestry.Debugging.Dashboard;

/// <summary>A UI element for tabs that are built by code.</summary>
public interface IContentElement
{
    string TemplateUri { get; }
    /// <summary>Null until it is loaded.</summary>
    SceneObject? CreatedObject { get; }
    void LoadElement(Transform targetParent);
    /// <summary>Destroys the control and removes the handlers of the element's events.</summary>
    /// <remarks>Add them again if you load the element again.</remarks>
    void UnloadElement();
}

/// <summary>A UI element with a value that the user can change.</summary>
public interface IContentElement<T>
{
    /// <summary>Raised with the new value when the user has changed it.</summary>
    event Action<T>? UpdateStatus;
}

/// <summary>
/// A tab that creates UI elements by code. It can also have a template for other parts of its content.
/// </summary>
/// <remarks>
/// Despite its name, this interface does not affect the layout. It only lets other code read the elements.
/// </remarks>
public interface IAutoLayoutContent
{
    IReadOnlyList<IContentElement> Elements { get; }
}

/// <summary>
/// Base class of elements with a text. The text can be set before the element is loaded. An element is not shown if its
/// template has no suitable control.
/// </summary>
public abstract class ContentElement : IContentElement
{
    private Handle<SceneObject>? _created;
    private Text? _label;
    private string _cachedText = "";

    public abstract string TemplateUri { get; }
    public SceneObject? CreatedObject => _created?.Result;

    protected string LabelText
    {
        get => _label != null ? _label.Value : _cachedText;
        set
        {
            _cachedText = value;
            if (_label != null) _label.Value = value;
        }
    }

    public void LoadElement(Transform targetParent)
    {
        _created ??= Engine.Content.Instantiate(TemplateUri, targetParent).WhenLoaded(made =>
        {
            if (!TryInitialize(made, out _label)) UnloadElement();
            else if (_label != null) _label.Value = _cachedText;
        });
        // Otherwise, elements that load faster would be placed before earlier ones.
        _created.WaitForCompletion();
    }

    public virtual void UnloadElement()
    {
        _created?.Release();
        (_created, _label) = (null, null);
    }

    /// <param name="label">The component that shows the element's text.</param>
    protected abstract bool TryInitialize(SceneObject made, out Text? label);
}

public sealed class TextContentElement : ContentElement
{
    public override string TemplateUri => "com.kestry.debugging.dashboard/ContentElements/TextField.prefab";
    public string Text { get => LabelText; set => LabelText = value; }

    protected override bool TryInitialize(SceneObject made, out Text? label) =>
        (label = made.InChildren<Text>(inactive: true)) is not null;
}

public sealed class ButtonContentElement : ContentElement
{
    public override string TemplateUri => "com.kestry.debugging.dashboard/ContentElements/Button.prefab";
    public string Text { get => LabelText; set => LabelText = value; }

    public event Action? OnClick;

    protected override bool TryInitialize(SceneObject made, out Text? label)
    {
        var button = made.InChildren<Button>();
        label = button?.Object.InChildren<Text>(inactive: true);
        button?.Click.Add(() => Guard.Raise(OnClick));
        return button is not null;
    }

    public override void UnloadElement()
    {
        base.UnloadElement();
        OnClick = null;
    }
}

public class InputContentElement : ContentElement, IContentElement<string>
{
    public override string TemplateUri => "com.kestry.debugging.dashboard/ContentElements/InputField.prefab";
    public string PlaceholderText { get => LabelText; set => LabelText = value; }

    /// <summary>Raised after each change of the text in the input field. The parameter is the whole text.</summary>
    public event Action<string>? UpdateStatus;

    protected override bool TryInitialize(SceneObject made, out Text? label)
    {
        var field = made.InChildren<InputField>();
        label = field?.Placeholder as Text;
        field?.Changed.Add(OnValueChanged);
        return field is not null;
    }

    protected virtual void OnValueChanged(string value) => Guard.Raise(UpdateStatus, value);

    public override void UnloadElement()
    {
        base.UnloadElement();
        UpdateStatus = null;
    }
}
