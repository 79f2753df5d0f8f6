namespace Kestry.Debugging.Dashboard;

/// <summary>A piece from which a tab can be put together in code.</summary>
public interface IContentElement
{
    string TemplateUri { get; }
    /// <summary>None until it has come.</summary>
    SceneObject? CreatedObject { get; }
    void LoadElement(Transform targetParent);
    void UnloadElement();
}

/// <summary>One that somebody can set.</summary>
public interface IContentElement<T>
{
    event Action<T>? UpdateStatus;
}

/// <summary>A tab that is made of such pieces.</summary>
public interface IAutoLayoutContent
{
    IReadOnlyList<IContentElement> Elements { get; }
}

/// <summary>One with words on it, which can be set before it is there. Whose template lacks the control is not shown.</summary>
public abstract class ContentElement : IContentElement
{
    private Handle<SceneObject>? _created;
    private Text? _label;
    private string _cachedText = "";

    public abstract string TemplateUri { get; }
    public SceneObject? CreatedObject => _created?.Result;

    protected string Words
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
            if (!TryTake(made, out _label)) UnloadElement();
            else if (_label != null) _label.Value = _cachedText;
        });
        _created.WaitForCompletion();                        // or a tab's pieces would stand in the order in which they come
    }

    public virtual void UnloadElement()
    {
        _created?.Release();
        (_created, _label) = (null, null);
    }

    /// <param name="label">Shows its words.</param>
    protected abstract bool TryTake(SceneObject made, out Text? label);
}

public sealed class TextContentElement : ContentElement
{
    public override string TemplateUri => "com.kestry.debugging.dashboard/ContentElements/TextField.prefab";
    public string Text { get => Words; set => Words = value; }

    protected override bool TryTake(SceneObject made, out Text? label) => (label = made.InChildren<Text>(inactive: true)) is not null;
}

public sealed class ButtonContentElement : ContentElement
{
    public override string TemplateUri => "com.kestry.debugging.dashboard/ContentElements/Button.prefab";
    public string Text { get => Words; set => Words = value; }

    public event Action? OnClick;

    protected override bool TryTake(SceneObject made, out Text? label)
    {
        var button = made.InChildren<Button>();
        label = button?.Object.InChildren<Text>(inactive: true);
        button?.Click.Add(() => Guard.Raise(OnClick));
        return button is not null;
    }
}

public class InputContentElement : ContentElement, IContentElement<string>
{
    public override string TemplateUri => "com.kestry.debugging.dashboard/ContentElements/InputField.prefab";
    public string PlaceholderText { get => Words; set => Words = value; }

    /// <summary>The whole text, at each change.</summary>
    public event Action<string>? UpdateStatus;

    protected override bool TryTake(SceneObject made, out Text? label)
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
