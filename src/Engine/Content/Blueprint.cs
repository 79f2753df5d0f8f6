using System.Reflection;
using System.Text.Json;
using System.Threading.Tasks;

namespace Engine;

/// <summary>
/// Creates the objects that a scene, template or settings file describes. See <c>content/README.md</c> for the format
/// of these files.
/// </summary>
/// <remarks>
/// All objects are created before their fields are set, so a field can refer to any object in the file. If a part of
/// the file is invalid, the error is logged and the rest is still created.
/// </remarks>
public sealed class Blueprint
{
    internal static readonly JsonDocumentOptions Options = new()
    {
        CommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true
    };

    private static readonly HashSet<string> s_transformKeys =
        ["active", "static", "layer", "position", "rotation", "scale", "rect"];
    private static readonly HashSet<string> s_objectKeys =
        [.. s_transformKeys, "name", "template", "set", "components", "children"];

    private readonly JsonDocument _document;
    private readonly List<(EngineObject Target, JsonElement Fields, string Where)> _toFill = [];
    private Dictionary<ContentFile, object> _dependencies = [];
    private readonly HashSet<string> _seenKeys = [];
    private IReadOnlyList<SceneObject> _roots = [];
    private ILookup<string, SceneObject>? _byName;

    private Blueprint(ContentFile file, JsonDocument document) => (File, _document) = (file, document);

    public ContentFile File { get; }

    /// <summary>Can be called on any thread.</summary>
    public static Blueprint Read(ContentFile file) => new(file, JsonDocument.Parse(file.ReadBytes(), Options));

    /// <summary>
    /// Reads all files that this one refers to, directly or indirectly, so that the main thread only has to create the
    /// objects. Can be called on any thread.
    /// </summary>
    internal void ReadDependencies()
    {
        var read = new Dictionary<ContentFile, object>();
        var requested = new HashSet<ContentFile> { File };
        for (var next = FindReferences(requested); next.Count > 0;)
        {
            var found = new object[next.Count];
            Parallel.For(0, next.Count, i => found[i] = Resources.ReadOnce(next[i]));
            var further = new List<ContentFile>();
            for (int i = 0; i < found.Length; i++)
            {
                read[next[i]] = found[i];
                if (found[i] is Blueprint inner) further.AddRange(inner.FindReferences(requested));
            }
            next = further;
        }
        // Set only when complete, because the main thread may already be creating objects from this file.
        _dependencies = read;
    }

    /// <summary>Returns the files that this one refers to, except those that were read or requested already.</summary>
    private List<ContentFile> FindReferences(HashSet<ContentFile> requested)
    {
        var files = new List<ContentFile>();
        try
        {
            Search(_document.RootElement, null);
        }
        catch (InvalidOperationException)
        {
            // The file contains invalid UTF-8. When the object that contains it is created, the error is logged, and
            // only this object is left out.
        }
        return files;

        void Search(JsonElement element, Type? type)
        {
            // An AssetReference only loads its asset on demand, so the file is not read in advance.
            if (typeof(AssetReference).IsAssignableFrom(type)) return;
            if (element.ValueKind == JsonValueKind.Object)
            {
                if (element.TryGetProperty("type", out var name) && name.ValueKind == JsonValueKind.String)
                    type = KnownTypes.Find(name.GetString()!, typeof(object)) ?? type;
                foreach (var property in element.EnumerateObject()) Search(property.Value, TypeOf(property.Name, type));
            }
            else if (element.ValueKind == JsonValueKind.Array)
            {
                var itemType = type?.GetElementType() ?? type?.GetGenericArguments().FirstOrDefault();
                foreach (var item in element.EnumerateArray()) Search(item, itemType);
            }
            else if (element.ValueKind == JsonValueKind.String) Request(element.GetString()!);
        }

        // The text can be a path, a clip of a model such as "Models/Tansy:Walk", or all files in a folder, such as
        // "Marks/*".
        void Request(string text)
        {
            if (text.Length == 0 || text[0] == '#') return;
            var named = Files.FolderOf(text) is { } folder ? File.Home.Below(folder) : File.Home.At(text.Split(':')[0]);
            foreach (var file in named)
                if (Resources.IsUnread(file) && requested.Add(file)) files.Add(file);
        }

        // Returns the type of a field. In the overrides of a nested template, the name "Path/To/Object:Component"
        // stands for a component.
        static Type? TypeOf(string name, Type? within)
        {
            int colon = name.IndexOf(':');
            if (colon >= 0) return KnownTypes.Find(name[(colon + 1)..], typeof(Component));
            return within is null ? null : Members.Of(within).Find(name)?.Type;
        }
    }

    // ---- Create ----

    /// <summary>Creates the objects of a scene, without waking them.</summary>
    public IReadOnlyList<SceneObject> MakeRoots() => WithDependencies<IReadOnlyList<SceneObject>>(() =>
    {
        var made = new List<SceneObject>();
        if (FindObjects() is { } objects)
        {
            foreach (var element in objects.EnumerateArray())
                if (MakeObject(element, null, "") is { } o) made.Add(o);
        }
        else Report("", "objects", "a scene needs a list of objects");
        Finish(made);
        return made;

        JsonElement? FindObjects()
        {
            var scene = _document.RootElement;
            if (scene.ValueKind != JsonValueKind.Object || !scene.TryGetProperty("objects", out var found)) return null;
            return found.ValueKind == JsonValueKind.Array ? found : null;
        }
    });

    /// <summary>
    /// Creates a template: an object with all its children, which is not used in a scene itself, but copied.
    /// </summary>
    public SceneObject? MakeTemplate() => WithDependencies(() =>
    {
        if (MakeObject(_document.RootElement, null, "") is not { } made) return null;
        Resources.RegisterEarly(File, made);
        Finish([made], isTemplate: true);
        return made;
    });

    public Asset? MakeAsset() => WithDependencies(() =>
    {
        var name = Text(_document.RootElement, "type", "");
        if (name is null || KnownTypes.Find(name, typeof(Asset)) is not { } type)
        {
            Report("", "type", name is null ? "is missing" : KnownTypes.Explain(name, typeof(Asset)));
            return null;
        }
        var made = (Asset)KnownTypes.Create(type);
        made.Name = Path.GetFileName(File.Path);
        var settings = made as SettingsAsset;
        settings?.Home = File.Home;
        Resources.RegisterEarly(File, made);
        Fill(made, _document.RootElement, made.Name, "type");
        settings?.Begin();
        return made;
    });

    private T WithDependencies<T>(Func<T> make)
    {
        var added = _dependencies;
        Resources.AddPreloaded(added);
        try
        {
            return make();
        }
        finally
        {
            Resources.RemovePreloaded(added);
        }
    }

    private void Finish(IReadOnlyList<SceneObject> made, bool isTemplate = false)
    {
        _roots = made;
        _byName = null;
        foreach (var (target, fields, where) in _toFill) Fill(target, fields, where, "type");
        _toFill.Clear();
        if (!isTemplate)
            foreach (var root in made) Restore(root);

        static void Restore(SceneObject o)
        {
            for (int i = 0; i < o.Components.Count; i++)
            {
                var component = o.Components[i];
                Guard.Run(component.Kind.HasFieldsRestored, component, static c => c.OnFieldsRestored());
            }
            for (int i = 0; i < o.Transform.ChildCount; i++) Restore(o.Transform.Child(i).Object);
        }
    }

    // ---- Objects ----

    /// <param name="above">Path of the parent in the scene or template, for error messages.</param>
    /// <param name="template">
    /// Path of the template to copy. If null, the path is read from the "template" field of <paramref name="element"/>.
    /// </param>
    private SceneObject? MakeObject(JsonElement element, Transform? parent, string above, string? template = null)
    {
        if (element.ValueKind != JsonValueKind.Object)
        {
            Report(above, "", "expected an object in braces");
            return null;
        }
        var made = Begin(element, above, template ?? Text(element, "template", above), out bool isPlaceholder);
        string where = above.Length == 0 ? made.Name : $"{above}/{made.Name}";
        if (made.Name.Length == 0) Report(where, "name", "is missing");
        if (parent is not null) made.Transform.AttachDuringBuild(parent);

        CheckKeys(element, s_objectKeys, where);
        Place(made, element, where);
        foreach (var part in List(element, "components", where)) Attach(made, part, where);
        foreach (var child in List(element, "children", where))
        {
            if (Files.FolderOf(Text(child, "template", where)) is not { } folder)
            {
                MakeObject(child, made.Transform, where);
                continue;
            }
            foreach (var path in PathsIn(folder, typeof(SceneObject), where, "children"))
                MakeObject(child, made.Transform, where, path);
        }
        if (element.TryGetProperty("set", out var overrides) && !isPlaceholder) Override(made, overrides, where);
        return made;
    }

    /// <summary>Adds a component. Its fields are set later, when all objects exist.</summary>
    private void Attach(SceneObject made, JsonElement part, string where)
    {
        if (Text(part, "type", where) is not { } type)
        {
            Report(where, "components", $"{part} has no \"type\"");
            return;
        }
        if (KnownTypes.Find(type, typeof(Component)) is not { } known)
        {
            Report(where, "components", KnownTypes.Explain(type, typeof(Component)));
            return;
        }
        if (KnownTypes.HiddenBy(known, type) is { } hidden && !File.IsShared)
        {
            string name = hidden.FullName!.Replace('+', '.');
            Log.WarnOnce($"{File}: {where}: components: \"{type}\" means the engine's type; " +
                $"for the app's type write \"{name}\"");
        }
        try
        {
            var component = (Component)KnownTypes.Create(known);
            made.Attach(component);
            (component as IFromBundle)?.SourceBundle = File.Bundle;
            _toFill.Add((component, part, $"{where}: {known.Name}"));
        }
        catch (Exception e)
        {
            string message = $"{File}: {where}: a {known.Name} cannot be created: {e.Message}";
            Log.Exception(new InvalidDataException(message, e));
        }
    }

    private SceneObject Begin(JsonElement element, string above, string? path, out bool isPlaceholder)
    {
        isPlaceholder = false;
        string name = Text(element, "name", above) ?? "";
        string where = above.Length == 0 ? name : $"{above}/{name}";
        bool isRectangle = element.TryGetProperty("rect", out _);
        if (path is not null)
        {
            if (File.Home.Load<SceneObject>(path) is { } template)
            {
                if (Resources.IsUnderConstruction(template))
                    Report(where, "template", $"\"{path}\" refers back to this file, so its fields are not set yet");
                var copy = Copier.CopyAsTemplate(template);
                copy.Name = name.Length == 0 ? template.Name : name;
                return copy;
            }
            isPlaceholder = true;
            string result = isRectangle ? "it stays empty" : "a felt cube is shown instead";
            Report(where, "template", $"there is no \"{path}\"{File.Home.Hint(path)}; {result}");
            if (!isRectangle) return ModelReader.CreatePlaceholder(name);
        }
        return new SceneObject(name, isRectangle ? new LayoutRect() : new Transform(), isTemplate: true);
    }

    private void CheckKeys(JsonElement element, HashSet<string> known, string where)
    {
        _seenKeys.Clear();
        foreach (var property in element.EnumerateObject())
        {
            string key = property.Name;
            if (!known.Contains(key)) Report(where, key, $"an object has no such field{Spelling.Hint(key, known)}");
            else if (!_seenKeys.Add(key)) Report(where, key, "is given twice; the last one is used");
        }
    }

    private void Place(SceneObject made, JsonElement element, string where)
    {
        if (element.TryGetProperty("active", out var active))
            made.SetActiveFlag(Value(active, made.ActiveSelf, where, "active"));
        if (element.TryGetProperty("static", out var isStatic)) made.IsStatic = Value(isStatic, false, where, "static");
        if (Text(element, "layer", where) is { } layer)
        {
            if (Layers.Find(layer) is >= 0 and var index) SetLayer(made, index);
            else Report(where, "layer", Layers.Explain(layer));
        }
        if (element.TryGetProperty("rect", out var rect))
        {
            if (made.Transform is LayoutRect) _toFill.Add((made.Transform, rect, $"{where}: rect"));
            else Report(where, "rect", "its template has no layout rectangle");
        }
        if (element.TryGetProperty("position", out var position))
            made.Transform.LocalPosition = Value(position, Vector3.Zero, where, "position");
        // A single number turns the object around the vertical axis.
        if (element.TryGetProperty("rotation", out var rotation))
            made.Transform.LocalEuler = rotation.ValueKind == JsonValueKind.Number
                ? new Vector3(0, rotation.GetSingle(), 0)
                : Value(rotation, Vector3.Zero, where, "rotation");
        if (element.TryGetProperty("scale", out var scale))
            made.Transform.LocalScale = scale.ValueKind == JsonValueKind.Number
                ? new Vector3(scale.GetSingle())
                : Value(scale, Vector3.One, where, "scale");
    }

    /// <summary>Sets the layer of an object.</summary>
    /// <remarks>A large model consists of several objects, which all get the same layer.</remarks>
    private static void SetLayer(SceneObject made, int layer)
    {
        int previous = made.Layer;
        made.Layer = layer;
        if (made.Get<Model>() is null) return;
        foreach (var part in made.AllInChildren<MeshRenderer>(inactive: true))
            if (part.Object.Layer == previous) part.Object.Layer = layer;
    }

    /// <summary>
    /// Changes objects in a nested template. Keys are "Path/To/Object" or "Path/To/Object:Component". An empty path
    /// stands for the template's root object.
    /// </summary>
    private void Override(SceneObject made, JsonElement overrides, string where)
    {
        foreach (var (key, fields) in Properties(overrides, where, "set"))
        {
            int colon = key.IndexOf(':');
            var path = colon < 0 ? key : key[..colon];
            if ((path.Length == 0 ? made.Transform : made.Transform.Find(path)) is not { } found)
            {
                string hint = Spelling.Hint(path, made.Transform.PathsBelow());
                Report(where, "set", $"the template has no object \"{path}\"{hint}");
                continue;
            }
            var below = $"{where}/{path}";
            if (colon < 0)
            {
                if (fields.ValueKind != JsonValueKind.Object)
                {
                    Report(below, "set", "has no fields");
                    continue;
                }
                CheckKeys(fields, s_transformKeys, below);
                Place(found.Object, fields, below);
                continue;
            }
            string typeName = key[(colon + 1)..];
            var type = KnownTypes.Find(typeName, typeof(Component));
            if (type is not null && found.Object.Get(type) is { } component)
            {
                _toFill.Add((component, fields, $"{below}: {type.Name}"));
                continue;
            }
            var existing = found.Object.Components.Select(static one => one.GetType().Name);
            Report(below, "set", $"the object has no \"{typeName}\"{Spelling.Hint(typeName, existing)}");
        }
    }

    // ---- Fields ----

    /// <summary>Explains why a field of a content file can't be set.</summary>
    private static string ExplainMissing(Type type, string name, Members members)
    {
        const BindingFlags any = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        bool isInCode = type.GetMember(name, MemberTypes.Field | MemberTypes.Property, any).Length > 0;
        if (isInCode) return $"{type.Name} has this field, but it is not [Authored]";
        return $"{type.Name} has no such field{Spelling.Hint(name, members.All.Select(static one => one.Name))}";
    }

    /// <param name="owner">
    /// The component to which references such as "#./Lamp" are relative. By default the target itself.
    /// </param>
    private void Fill(object target, JsonElement fields, string where, string except, object? owner = null)
    {
        var members = Members.Of(target.GetType());
        Span<bool> given = stackalloc bool[members.All.Length];
        if (fields.ValueKind != JsonValueKind.Object)
        {
            Report(where, "", "has no fields");
            return;
        }
        foreach (var field in fields.EnumerateObject())
        {
            var (name, value) = (field.Name, field.Value);
            if (name == except) continue;
            if (name == "enabled" && target is Component component)
            {
                component.Enabled = Value(value, true, where, name);
                continue;
            }
            if (members.Find(name) is not { } member)
            {
                Report(where, name, ExplainMissing(target.GetType(), name, members));
                continue;
            }
            if (given[member.Index]) Report(where, name, "is given twice; the last one is used");
            given[member.Index] = true;
            try
            {
                var previous = value.ValueKind == JsonValueKind.Object ? member.Get(target) : null;
                var scope = new Scope(this, owner ?? target, where, name);
                member.Set(target, Values.Read(value, member.Type, scope, previous));
            }
            catch (Exception e)
            {
                Report(where, name, e is FormatException ? e.Message : $"{e.Message} ({e.GetType().Name})");
            }
        }
    }

    private T Value<T>(JsonElement element, T defaultValue, string where, string field)
    {
        try
        {
            return (T)Values.Read(element, typeof(T), new Scope(this, null, where, field))!;
        }
        catch (Exception e) when (e is FormatException or InvalidOperationException or OverflowException)
        {
            Report(where, field, e.Message);
            return defaultValue;
        }
    }

    private string? Text(JsonElement element, string name, string where)
    {
        if (element.ValueKind != JsonValueKind.Object || !element.TryGetProperty(name, out var value)) return null;
        if (value.ValueKind == JsonValueKind.String) return value.GetString();
        Report(where, name, "expected a string");
        return null;
    }

    private IEnumerable<JsonElement> List(JsonElement element, string name, string where)
    {
        if (!element.TryGetProperty(name, out var list)) return [];
        if (list.ValueKind == JsonValueKind.Array) return list.EnumerateArray();
        Report(where, name, "expected a list");
        return [];
    }

    private IEnumerable<(string Name, JsonElement Value)> Properties(JsonElement element, string where, string field)
    {
        if (element.ValueKind == JsonValueKind.Object)
            return element.EnumerateObject().Select(static property => (property.Name, property.Value));
        Report(where, field, "has no fields");
        return [];
    }

    private string[] PathsIn(string folder, Type type, string where, string field)
    {
        var found = File.Home.PathsIn(folder, type);
        if (found.Length == 0 && File.Home.HintOfFolder(folder) is { Length: > 0 } hint)
            Report(where, field, $"there are no files in \"{folder}\"{hint}");
        return found;
    }

    private void Report(string where, string field, string what)
    {
        string place = where.Length == 0 ? "" : $"{where}: ";
        string key = field.Length == 0 ? "" : $"{field}: ";
        Log.ErrorOnce($"{File}: {place}{key}{what}");
    }

    /// <summary>
    /// Used while a value of a content file is read. Resolves the references in this value, and adds its location in
    /// the file to error messages.
    /// </summary>
    internal sealed class Scope(Blueprint blueprint, object? owner, string where, string field)
    {
        public ContentResolver Home => blueprint.File.Home;

        public void Report(string what) => blueprint.Report(where, field, what);
        public string[] PathsIn(string folder, Type type) => blueprint.PathsIn(folder, type, where, field);

        public void FillRecord(object record, JsonElement fields) =>
            blueprint.Fill(record, fields, $"{where}.{field}", "type", owner);

        /// <summary>Finds the object or component to which a reference such as "#Lamp" refers.</summary>
        public EngineObject Refer(string reference, Type type)
        {
            int colon = reference.IndexOf(':');
            var path = colon < 0 ? reference[1..] : reference[1..colon];
            var own = (owner as Component)?.Object;
            var found = Find(path, own)
                ?? throw new FormatException($"there is no \"{path}\" in the file{blueprint.HintAt(path, own)}");
            // "#Lamp:Light" names a component. This is necessary if the type of the field does not determine the
            // component.
            if (colon >= 0)
            {
                var component = reference[(colon + 1)..];
                type = KnownTypes.Find(component, typeof(Component))
                    ?? throw new FormatException(KnownTypes.Explain(component, typeof(Component)));
            }
            if (type.IsInstanceOfType(found)) return found;
            return found.Get(type) ?? throw new FormatException($"\"{found.Name}\" has no {type.Name}");
        }

        private SceneObject? Find(string path, SceneObject? own)
        {
            // "#": the object itself
            if (path.Length == 0) return own;
            // "#./Shelf/Vase": a descendant of the object itself
            if (path.StartsWith("./", StringComparison.Ordinal)) return own?.Transform.Find(path[2..])?.Object;
            // "#Lamp": the only object of this name in the file; "#Lamp/Bulb": a descendant of it
            return blueprint.FindUnique(path);
        }

        /// <summary>
        /// Returns the children of an object, if they have a certain type. If the type is a component, returns the
        /// children's components of this type.
        /// </summary>
        public IEnumerable<EngineObject> ReferToAll(string parent, Type type)
        {
            var children = ((SceneObject)Refer(parent, typeof(SceneObject))).Transform.Children;
            return children.Select(child => Resources.ConvertTo(child.Object, type)).OfType<EngineObject>();
        }
    }

    private SceneObject? FindUnique(string path)
    {
        int slash = path.IndexOf('/');
        SceneObject? found = null;
        foreach (var first in ByName[slash < 0 ? path : path[..slash]])
        {
            var match = slash < 0 ? first : first.Transform.Find(path[(slash + 1)..])?.Object;
            if (match is null || ReferenceEquals(match, found)) continue;
            if (found is not null)
                throw new FormatException($"several objects are called \"{path}\": add the name of the parent");
            found = match;
        }
        return found;
    }

    /// <summary>
    /// Returns a hint for an error message about a path that does not exist: the most similar path, or else the path of
    /// an object with the same name.
    /// </summary>
    private string HintAt(string path, SceneObject? own)
    {
        var names = path.Split('/');
        SceneObject[] first = names[0] == "." && own is not null ? [own] : [.. ByName[names[0]]];
        if (names.Length == 1 || first.Length == 0)
            return Spelling.Hint(names[0], ByName.Select(static named => named.Key));
        // Hints are most useful for the objects inside a model, because the content file does not show their paths.
        var descendants = first.SelectMany(static o => o.Transform.PathsBelow());
        string[] paths = [.. descendants.Select(descendant => $"{names[0]}/{descendant}")];
        return Spelling.Hint(path, paths) is { Length: > 0 } hint ? hint : Spelling.Hint(names[^1], paths);
    }

    private ILookup<string, SceneObject> ByName =>
        _byName ??= _roots.SelectMany(WithDescendants).ToLookup(static o => o.Name);

    private static IEnumerable<SceneObject> WithDescendants(SceneObject o) =>
        o.Transform.Children.SelectMany(static child => WithDescendants(child.Object)).Prepend(o);
}
