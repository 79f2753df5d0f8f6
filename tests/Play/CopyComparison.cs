using System.Reflection;

namespace Engine;

/// <summary>
/// Finds state that <c>Objects.Copy</c> does not copy. Uses an object for a while and copies it. Then does the same
/// things with the original, the copy and a new object, and reports each value of the copy that differs from both
/// others.
/// </summary>
public sealed class CopyComparison(Play play, SceneObject template)
{
    /// <summary>An additional test step for each object.</summary>
    /// <remarks>By default, an object is only deactivated, activated and tapped in its center.</remarks>
    public Action<SceneObject> AdditionalStep { get; init; } = static _ => { };

    public List<string> Compare()
    {
        var parent = template.Transform is LayoutRect && template.Get<Canvas>() is null ? NewCanvas() : Objects.New("Ground");
        var position = Camera.Main!.Transform.Position + Camera.Main.Transform.Forward * 5;
        var original = Create(template);
        play.StepFor(0.2f);
        Exercise(original);
        var differences = new List<string>();
        if (original == null) return differences;
        SceneObject[] objects = [original, Create(original), Create(template)];
        play.StepFor(0.2f);
        CompareStates();
        foreach (var current in objects)
        {
            var others = objects.Where(other => other != null && other != current && other.ActiveSelf).ToArray();
            foreach (var other in others) other.SetActive(false);
            Exercise(current);
            foreach (var other in others) other?.SetActive(true);
        }
        play.StepFor(0.2f);
        CompareStates();
        foreach (var current in objects) Objects.Destroy(current);
        Objects.Destroy(parent);
        play.Step(2);
        return differences;

        SceneObject Create(SceneObject from) => from.Transform is LayoutRect
            ? Objects.Copy(from, parent.Transform)
            : Objects.Copy(from, position, Quaternion.Identity, parent.Transform);

        void CompareStates()
        {
            if (Array.Exists(objects, static o => o == null)) return;            // some objects destroy themselves
            var states = objects.Select(Describe).ToArray();
            var skipped = new List<string>();
            foreach (var key in states.SelectMany(static state => state.Keys).Distinct().Order(StringComparer.Ordinal))
            {
                string?[] values = [.. states.Select(state => state.GetValueOrDefault(key))];
                if (values[1] == values[0] || values[1] == values[2] || skipped.Exists(key.StartsWith)) continue;
                // Report a missing object once, without its members.
                if (values.Contains(null)) skipped.AddRange([key + "/", key + ":", key + "."]);
                differences.Add($"{key}: {values[0] ?? "none"} in the original, {values[1] ?? "none"} in the copy, {values[2] ?? "none"} in a new object");
            }
        }
    }

    private static SceneObject NewCanvas()
    {
        var canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        canvas.Mode = RenderMode.ScreenOverlay;
        return canvas.Object.Add<CanvasRaycaster>().Object;
    }

    private void Exercise(SceneObject target)
    {
        foreach (bool isShown in (bool[])[false, true])
        {
            if (target != null && target.ActiveSelf != isShown) target.SetActive(isShown);
            play.StepFor(0.1f);
        }
        if (target != null && ScreenBounds.Of(target) is { } bounds)
        {
            var lastPixel = Display.Main.RenderingSize - Vector2.One;
            play.Hand.Tap(Vector2.Clamp(bounds.Middle, Vector2.One, lastPixel));
        }
        if (target != null) AdditionalStep(target);
        play.StepFor(0.1f);
    }

    // ---- State ----

    /// <summary>
    /// Returns the state of all objects and their components, including the members that content files can set
    /// (<see cref="AuthoredAttribute"/>). Each key is the path of a value. Leaves out members that can change by
    /// themselves, such as floating-point numbers.
    /// </summary>
    private static Dictionary<string, string> Describe(SceneObject root)
    {
        var paths = new Dictionary<SceneObject, string>();
        AddPaths(root, "");
        var state = new Dictionary<string, string>();
        foreach (var (o, path) in paths)
        {
            if (o != root) state[path] = o.ActiveSelf ? "on" : "off";
            var components = NumberDuplicates(o.GetAll<Component>(), static component => component.GetType().Name);
            foreach (var component in components)
            {
                state[$"{path}:{component.Name}"] = component.Item.Enabled ? "on" : "off";
                if (component.Item is Transform) continue;
                foreach (var member in Authored(component.Item.GetType()))
                    if (Format(Read(member, component.Item)) is { } value)
                        state[$"{path}:{component.Name}.{member.Name}"] = value;
            }
        }
        return state;

        void AddPaths(SceneObject o, string path)
        {
            paths[o] = path;
            var children = NumberDuplicates(o.Transform.Children, static child => RemoveCloneSuffix(child.Name));
            foreach (var child in children) AddPaths(child.Item.Object, $"{path}/{child.Name}");
        }

        string? Format(object? value) => value switch
        {
            string text => RemoveCloneSuffix(text),
            bool or int or Enum => value.ToString(),
            EngineObject o when EngineObject.IsMissing(o) => "none",
            Component component => paths.GetValueOrDefault(component.Object, "elsewhere"),
            SceneObject o => paths.GetValueOrDefault(o, "elsewhere"),
            System.Collections.IList list => string.Join(", ", list.Cast<object?>().Select(Format)),
            _ => null
        };
    }

    private static string RemoveCloneSuffix(string name) => name.Replace("(Clone)", "");

    /// <summary>Makes the names unique: the second item called "Name" becomes "Name 2".</summary>
    private static IEnumerable<(string Name, T Item)> NumberDuplicates<T>(IEnumerable<T> items, Func<T, string> name)
    {
        foreach (var group in items.GroupBy(name))
        {
            int number = 0;
            foreach (var item in group)
            {
                number++;
                yield return (number == 1 ? group.Key : $"{group.Key} {number}", item);
            }
        }
    }

    public static IEnumerable<MemberInfo> Authored(Type type)
    {
        const BindingFlags InstanceMembers = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        const BindingFlags Flags = InstanceMembers | BindingFlags.DeclaredOnly;
        var all = new List<MemberInfo>();
        for (var t = type; t is not null; t = t.BaseType)
        {
            all.AddRange(t.GetFields(Flags));
            all.AddRange(t.GetProperties(Flags));
        }
        return all
            .Where(static member => member.IsDefined(typeof(AuthoredAttribute), false))
            .DistinctBy(static member => member.Name);
    }

    public static object? Read(MemberInfo member, object owner) => member is FieldInfo field
        ? field.GetValue(owner)
        : ((PropertyInfo)member).GetValue(owner);
}
