using System.Reflection;

namespace Kestry.Debugging.Dashboard;

/// <summary>Edits the strings of components in the loaded scenes.</summary>
/// <remarks>The tab is empty unless <see cref="SelectTypes"/> has been set.</remarks>
public sealed class SceneObjectTab : SerializableTab, IScrollableContent, IAutoLayoutContent
{
    private const BindingFlags OwnMembers =
        BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    private static readonly HashSet<Type> s_editable =
        [typeof(string), typeof(bool), typeof(int), typeof(float), typeof(double)];

    private readonly List<IContentElement> _elements = [];

    static SceneObjectTab() => Statics.Resetting += static () => SelectTypes = static () => [];

    /// <summary>Returns the types of the components that can be edited.</summary>
    public static Func<IReadOnlyCollection<Type>> SelectTypes { get; set; } = static () => [];

    public override string ContentName => "Scene Object Editor";
    public override bool DisplayInDashboard => false;
    public ScrollContentType ScrollContentType => ScrollContentType.VerticalLayoutGroup;
    public IReadOnlyList<IContentElement> Elements => _elements;

    public override void LoadElements(LayoutRect targetParent)
    {
        var types = SelectTypes();
        Log.Info($"Types for attribtue count side is: {types.Count}");
        var targets = Objects.FindActive<Component>().Where(component => types.Contains(component.GetType())).ToArray();
        Log.Info($"Target object count side is: {targets.Length}");
        foreach (var target in targets)
        {
            // Only edit members with the [Authored] attribute, which are those that scene files can set.
            var members = target.GetType().GetMembers(OwnMembers)
                .Where(static member => member.IsDefined(typeof(AuthoredAttribute))).ToArray();
            var fields = members.OfType<FieldInfo>().ToArray();
            var properties = members.OfType<PropertyInfo>().ToArray();
            Log.Info($"Found field info count: {fields.Length}");
            Log.Info($"Found prop info count: {properties.Length}");
            foreach (var field in fields)
            {
                void SetField(string text) => Write("FIELD", text, () => field.SetValue(target, text));
                CreateContentElement(field.FieldType, targetParent, SetField);
            }
            foreach (var property in properties)
            {
                void SetProperty(string text) => Write("PROPTERY", text, () => property.SetValue(target, text));
                CreateContentElement(property.PropertyType, targetParent, SetProperty);
            }
        }
    }

    public override void UnloadElements()
    {
        foreach (var element in _elements) element.UnloadElement();
        _elements.Clear();
    }

    /// <summary>Adds an input field for a string. Other types have no UI element yet.</summary>
    private void CreateContentElement(Type type, Transform parent, Action<string> write)
    {
        Log.Info($"Create content element : {type.Name}");
        if (!s_editable.Contains(type)) return;
        Log.Info("Create content element SUCCESS");
        if (type != typeof(string)) return;
        var input = new InputContentElement();
        input.UpdateStatus += write;
        input.LoadElement(parent);
        _elements.Add(input);
    }

    private static void Write(string kind, string text, Action write)
    {
        write();
        Log.Info($"Test {kind}: {text}");
    }
}
