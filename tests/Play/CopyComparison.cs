using System.Reflection;

namespace Engine;

/// <summary>
/// Lets a thing live for a while, copies it, and has all happen to both, and to a new one, that may happen to it. A copy does as the first one: what
/// only the copy has, or lacks, is told.
/// </summary>
public sealed class CopyComparison(Play play, SceneObject template)
{
    /// <summary>For what they live through; by itself each is hidden and shown, and tapped in its middle.</summary>
    public Action<SceneObject> Treat { get; init; } = static _ => { };

    public List<string> Compare()
    {
        var ground = template.Transform is LayoutRect && template.Get<Canvas>() is null ? NewCanvas() : Objects.New("Ground");
        var place = Camera.Main!.Transform.Position + Camera.Main.Transform.Forward * 5;
        var first = Make(template);
        play.StepFor(0.2f);
        Live(first);
        var told = new List<string>();
        if (first == null) return told;
        SceneObject[] all = [first, Make(first), Make(template)];
        play.StepFor(0.2f);
        Look();
        foreach (var one in all)
        {
            var others = all.Where(other => other != null && other != one && other.ActiveSelf).ToArray();
            foreach (var other in others) other.SetActive(false);
            Live(one);
            foreach (var other in others) other?.SetActive(true);
        }
        play.StepFor(0.2f);
        Look();
        foreach (var one in all) Objects.Destroy(one);
        Objects.Destroy(ground);
        play.Step(2);
        return told;

        SceneObject Make(SceneObject from) => from.Transform is LayoutRect ? Objects.Copy(from, ground.Transform) : Objects.Copy(from, place, Quaternion.Identity, ground.Transform);

        void Look()
        {
            if (Array.Exists(all, static one => one == null)) return;            // some go by themselves
            var looks = all.Select(Describe).ToArray();
            var missing = new List<string>();
            foreach (var what in looks.SelectMany(static look => look.Keys).Distinct().Order(StringComparer.Ordinal))
            {
                string?[] are = [.. looks.Select(look => look.GetValueOrDefault(what))];
                if (are[1] == are[0] || are[1] == are[2] || missing.Exists(what.StartsWith)) continue;
                if (are.Contains(null)) missing.AddRange([what + "/", what + ":", what + "."]);          // its parts go without saying
                told.Add($"{what}: {are[0] ?? "none"}, of the copy {are[1] ?? "none"}, of a new one {are[2] ?? "none"}");
            }
        }
    }

    private static SceneObject NewCanvas()
    {
        var canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        canvas.Mode = RenderMode.ScreenOverlay;
        return canvas.Object.Add<CanvasRaycaster>().Object;
    }

    private void Live(SceneObject one)
    {
        foreach (bool isShown in (bool[])[false, true])
        {
            if (one != null && one.ActiveSelf != isShown) one.SetActive(isShown);
            play.StepFor(0.1f);
        }
        if (one != null && ScreenBounds.Of(one) is { } seen) play.Hand.Tap(Vector2.Clamp(seen.Middle, Vector2.One, Display.Main.RenderingSize - Vector2.One));
        if (one != null) Treat(one);
        play.StepFor(0.1f);
    }

    // ---- What it is ----

    /// <summary>All objects by their paths, their components, and what content may set of those, as far as it does not change by itself.</summary>
    private static Dictionary<string, string> Describe(SceneObject root)
    {
        var paths = new Dictionary<SceneObject, string>();
        Name(root, "");
        var look = new Dictionary<string, string>();
        foreach (var (o, path) in paths)
        {
            if (o != root) look[path] = o.ActiveSelf ? "on" : "off";
            foreach (var part in Counted(o.GetAll<Component>(), static part => part.GetType().Name))
            {
                look[$"{path}:{part.Name}"] = part.Item.Enabled ? "on" : "off";
                if (part.Item is Transform) continue;
                foreach (var member in Authored(part.Item.GetType()))
                    if (Say(Read(member, part.Item)) is { } value) look[$"{path}:{part.Name}.{member.Name}"] = value;
            }
        }
        return look;

        void Name(SceneObject o, string path)
        {
            paths[o] = path;
            foreach (var child in Counted(o.Transform.Children, static child => Plain(child.Name))) Name(child.Item.Object, $"{path}/{child.Name}");
        }

        string? Say(object? value) => value switch
        {
            string text => Plain(text),
            bool or int or Enum => value.ToString(),
            EngineObject o when EngineObject.IsMissing(o) => "none",
            Component part => paths.GetValueOrDefault(part.Object, "elsewhere"),
            SceneObject o => paths.GetValueOrDefault(o, "elsewhere"),
            System.Collections.IList list => string.Join(", ", list.Cast<object?>().Select(Say)),
            _ => null
        };
    }

    private static string Plain(string name) => name.Replace("(Clone)", "");

    /// <summary>The second one of a name is "Name 2".</summary>
    private static IEnumerable<(string Name, T Item)> Counted<T>(IEnumerable<T> items, Func<T, string> name) =>
        items.GroupBy(name).SelectMany(static same => same.Select((item, i) => (i == 0 ? same.Key : $"{same.Key} {i + 1}", item)));

    public static IEnumerable<MemberInfo> Authored(Type type)
    {
        const BindingFlags Own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        var all = new List<MemberInfo>();
        for (var t = type; t is not null; t = t.BaseType) all.AddRange([.. t.GetFields(Own), .. t.GetProperties(Own)]);
        return all.Where(static member => member.IsDefined(typeof(AuthoredAttribute), false)).DistinctBy(static member => member.Name);
    }

    public static object? Read(MemberInfo member, object of) => member is FieldInfo field ? field.GetValue(of) : ((PropertyInfo)member).GetValue(of);
}
