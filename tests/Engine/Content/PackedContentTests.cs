using System.Security.Cryptography;
using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Tests;

/// <summary>
/// Creates random files that refer to each other. The objects that are loaded from them must be the same whether the
/// files belong to the app or to a bundle, and whatever other files exist.
/// </summary>
public sealed class PackedContentTests
{
    private sealed class FairNote : SettingsAsset
    {
        [Authored] public string Of = "";
        [Authored] public FairNote? Next = null;
        [Authored] public FairNote[] More = [];
        [Authored] public AssetReference? Far = null;
    }

    private sealed class FairStall : Component
    {
        [Authored] public string Of = "";
        [Authored] public Sprite? Sign = null;
        [Authored] public Texture? Cloth = null;
        [Authored] public Material? Felt = null;
        [Authored] public AudioClip? Bell = null;
        [Authored] public Clip? Turn = null;
        [Authored] public TextAsset? Text = null;
        [Authored] public FairNote? Note = null;
        [Authored] public SceneObject? Hat = null;
        [Authored] public AssetReference? Far = null;
        [Authored] public AssetReference? Place = null;
        [Authored] public Sprite[] Signs = [];
        [Authored] public FairNote[] Notes = [];
        [Authored] public FairStall[] Hats = [];
        [Authored] public AssetReference[] All = [];
    }

    [Theory, InlineData(0, 12)]
    public void Random_content_loads_identically_from_a_bundle_and_from_files(int from, int count)
    {
        for (int seed = from; seed < from + count; seed++)
        {
            var (own, packed) = Compare(seed);
            Assert.Equal(own.Prepend($"{seed}"), packed.Prepend($"{seed}"));
        }
    }

    [Fact, Trait("Length", "Trial")]
    public void Random_content_loads_identically_from_a_bundle_and_from_files_in_400_trials() =>
        Random_content_loads_identically_from_a_bundle_and_from_files(0, 400);

    private static (List<string> Own, List<string> Packed) Compare(int seed)
    {
        var sound = Files.At("Audio/SFX/GiftOpen")[0].ReadBytes();
        var other = Files.At("Audio/SFX/No")[0].ReadBytes();
        var random = new RandomContent(seed, mark => mark == 2 ? sound : other);
        var own = new List<string> { ReadAsOwn(random, 2), ReadAsOwn(random, 3) };
        var packed = new List<string>();

        using var content = new TestContent();
        using var play = new Play().ExpectErrors();
        var onlyInApp = seed % 3 == 2
            ? random.Files.Where((file, i) => file.IsLeaf && (seed + i) % 2 == 0).ToHashSet()
            : [];
        var bundles = new List<Bundle>();
        foreach (int mark in (int[])[2, 3])
        {
            var room = Path.Combine(content.Path, $"packed{mark}");
            foreach (var file in random.Files)
                if (mark == 3 || !onlyInApp.Contains(file)) file.Write(room, mark);
            Bundle.Write(Path.Combine(content.Path, $"{mark}.bundle"), Files.In(room));
            Directory.Delete(room, recursive: true);
        }
        if (seed % 3 > 0)
            foreach (var file in random.Files)
                file.Write(Path.Combine(content.Path, "a"), onlyInApp.Contains(file) ? 2 : 1);
        Files.Root = content.Path;
        foreach (int mark in (int[])[2, 3]) bundles.Add(Bundle.Load(Path.Combine(content.Path, $"{mark}.bundle"))!);
        foreach (var bundle in bundles)
        {
            int previousCount = play.LogLines.Count;
            var description = Describe(play, bundle.Load<SceneObject>("TheRoot"), seed);
            packed.Add(description + NormalizeLog(play.LogLines.Skip(previousCount)));
        }
        foreach (var bundle in bundles) bundle.Unload(objects: true);
        return (own, packed);
    }

    private static string ReadAsOwn(RandomContent random, int mark)
    {
        using var content = new TestContent();
        using var play = new Play().ExpectErrors();
        foreach (var file in random.Files) file.Write(Path.Combine(content.Path, "a"), mark);
        Files.Root = content.Path;
        var description = Describe(play, Resources.Load<SceneObject>("Top/TheRoot"), random.Seed);
        return description + NormalizeLog(play.LogLines);
    }

    /// <summary>
    /// Joins log messages. Removes the folder or bundle from the paths in them, the only difference between loading
    /// from the app and from a bundle.
    /// </summary>
    private static string NormalizeLog(IEnumerable<string> lines)
    {
        var normalized = lines.Select(static line => "\n" + Regex.Replace(line, @"[^ ""(]*?(\d\.bundle/|\ba/)", ""));
        return string.Concat(normalized.Distinct().Order(StringComparer.Ordinal));
    }

    // ---- Description ----

    private static string Describe(Play play, SceneObject? root, int seed)
    {
        var description = new StringBuilder();
        var visited = new HashSet<object>();
        Append(root, "");
        if (root is not null) Append(Objects.Copy(root), "");
        return description.ToString();

        void Append(object? value, string indent)
        {
            var below = indent + " ";
            if (value is EngineObject and not Texture && !visited.Add(value)) value = "again";
            switch (value)
            {
                case null: AppendLine("nothing"); break;
                case string text: AppendLine(text); break;
                case Sprite sprite: Append(sprite.Texture, indent); break;
                case Texture picture: AppendLine($"picture {picture.Name} {picture.Width}x{picture.Height}"); break;
                case AudioClip sound: AppendLine($"sound {sound.Name} {sound.Length}"); break;
                case TextAsset text: AppendLine($"text {text.Name} {text.Text}"); break;
                case Clip clip: AppendLine($"clip {clip.Name} {clip.Length}"); break;
                case Material felt:
                    AppendLine($"felt {felt.Name}");
                    Append(felt.MainTexture, below);
                    break;
                case FairNote note:
                    AppendLine($"note {note.Name} {note.Of}");
                    if (note.Next is not null) Append(note.Next, below);
                    foreach (var one in note.More) Append(one, below);
                    AppendReference(note.Far, below);
                    break;
                case AssetReference reference:
                    var handle = reference.Load<EngineObject>();
                    if (seed % 2 == 0) handle.WaitForCompletion();
                    else play.StepUntil(() => handle.IsDone);
                    Append(handle.Result, indent);
                    reference.ReleaseAsset();
                    break;
                case SceneObject o:
                    AppendLine($"object {o.Name}");
                    foreach (var stall in o.GetAll<FairStall>()) AppendStall(stall, below);
                    if (o.Get<MeshRenderer>() is { } drawn) Append(drawn.SharedMaterial?.MainTexture, below);
                    foreach (var child in o.Transform.Children.ToArray()) Append(child.Object, below);
                    break;
            }

            void AppendLine(string text) => description.AppendLine(indent + text);
        }

        void AppendStall(FairStall stall, string indent)
        {
            description.AppendLine($"{indent}stall {stall.Of}");
            object?[] things =
                [stall.Sign, stall.Cloth, stall.Felt, stall.Bell, stall.Turn, stall.Text, stall.Note, stall.Hat];
            foreach (var thing in things) Append(thing, indent + " ");
            var hats = stall.Hats.Select(static hat => hat.Object);
            foreach (var thing in (IEnumerable<object>)[.. stall.Signs, .. stall.Notes, .. hats])
                Append(thing, indent + " *");
            AppendReference(stall.Far, indent + " ");
            foreach (var one in stall.All) AppendReference(one, indent + " *");
            if (stall.Place is null || !visited.Add(stall.Place.AssetGUID!)) return;
            var place = stall.Place.LoadScene();
            play.StepUntil(() => place.IsDone);
            foreach (var o in place.Result?.Scene?.Roots ?? []) Append(o, indent + " ");
            place.Release();
            play.Step();
        }

        void AppendReference(AssetReference? reference, string indent)
        {
            if (reference is not null) Append(reference, indent);
        }
    }

    // ---- Random content ----

    /// <param name="Make">
    /// Returns the bytes of the file. The parameter, called mark, changes only a detail by which the test can tell
    /// apart files that are otherwise identical.
    /// </param>
    private sealed record RandomFile(string Path, string Kind, Func<int, byte[]> Make)
    {
        public bool IsLeaf => !Kind.EndsWith(".json", StringComparison.Ordinal);

        public void Write(string room, int mark)
        {
            var full = System.IO.Path.Combine(room, Path + Kind);
            Directory.CreateDirectory(System.IO.Path.GetDirectoryName(full)!);
            File.WriteAllBytes(full, Make(mark));
        }
    }

    private sealed class RandomContent
    {
        private static readonly string[] s_folders = ["Red", "Blue", "Green", "Green/Deep"];
        private readonly Random _dice;
        private readonly List<(string Path, string Kind)> _created = [];

        public RandomContent(int seed, Func<int, byte[]> sound)
        {
            (Seed, _dice) = (seed, new Random(seed));
            for (int i = 0; i < 3; i++)
            {
                int height = 4 + i;
                Add(".png", (mark, _) => new Texture(4 * mark, height).EncodePng());
            }
            for (int i = 0; i < 2; i++) Add(".txt", static (mark, path) => Encoding.UTF8.GetBytes($"{mark}:{path}"));
            Add(".ogg", (mark, _) => sound(mark));
            // The model below uses this image as its texture, and has to be in the same folder.
            var picture = _created[0].Path;
            var model = SmallModel.Make(picture: Path.GetFileName(picture) + ".png");
            Add(".glb", (_, _) => model, picture[..(picture.LastIndexOf('/') + 1)] + "Flag");
            for (int i = 0; i < 2; i++) Text("felt", $$"""{"type": "Material", "texture": {{Any(".png")}}}""");
            for (int i = 0; i < 4; i++) Text("note", Filled("FairNote", ("Next", Any("note")), ("More", Many("note")), ("Far", Reference())));
            Text("clip", """{"type": "Clip", "Length": MARK}""");
            for (int i = 0; i < 4; i++) Text("template", Object($"T{i}"), ".template.json");
            Text("scene", $$"""{"objects": [{{Object("Somebody")}}, {{Object("Another")}}]}""", ".scene.json");
            Text("template", Object("Root"), ".template.json", "Top/TheRoot");
        }

        public int Seed { get; }
        public List<RandomFile> Files { get; } = [];

        private string Object(string name)
        {
            var children = new List<string>();
            for (int i = _dice.Next(3); i > 0; i--)
                if (Any("template") is var template and not "null")
                    children.Add(_dice.Next(3) == 0 ? $$"""{"template": {{Folder("template")}}}"""
                        : _dice.Next(2) == 0 ? $$"""{"name": "Child{{i}}", "template": {{template}}}"""
                        : $$"""{"name": "Child{{i}}", "template": {{template}}, "set": {":FairStall": {"Sign": {{Any(".png")}}, "Note": {{Any("note")}} } } }""");
            if (_dice.Next(3) == 0) children.Add($$"""{"name": "Flag", "template": {{Any(".glb")}}}""");
            var stall = Filled("FairStall", ("Sign", Any(".png")), ("Cloth", Any(".png")), ("Felt", Any("felt")), ("Bell", Any(".ogg")), ("Text", Any(".txt")), ("Note", Any("note")), ("Hat", Any("template")),
                ("Turn", _dice.Next(2) == 0 ? Any("clip") : Any(".glb", static path => path + ":Turn")), ("Far", Reference()), ("Place", Any("scene")),
                ("Signs", Many(".png")), ("Notes", Many("note")), ("Hats", Many("template")), ("All", Many(".txt")));
            return $$"""{"name": "{{name}}", "components": [{{stall}}], "children": [{{string.Join(", ", children)}}]}""";
        }

        /// <summary>Returns the JSON text of a record that contains a random selection of these fields.</summary>
        private string Filled(string type, params (string Name, string Value)[] fields)
        {
            var chosen = fields.Where(field => field.Value != "null" && _dice.Next(3) == 0);
            var texts = chosen.Select(static field => $", \"{field.Name}\": {field.Value}");
            return $$"""{"type": "{{type}}", "Of": "MARK:PATH"{{string.Concat(texts)}}}""";
        }

        private string Many(string kind)
        {
            string some = _dice.Next(2) == 0 ? Folder(kind) : Any(kind);
            return some == "null" ? "null" : $"[{some}]";
        }

        private string Folder(string kind) => Any(kind, static path => path[..path.LastIndexOf('/')] + "/*");

        /// <summary>Returns a random reference, which is a path or a GUID.</summary>
        private string Reference()
        {
            var path = Any(((string[])[".png", ".txt", "note", "template"])[_dice.Next(4)]);
            if (path == "null" || _dice.Next(2) == 0) return path;
            byte[] guid = MD5.HashData(Encoding.UTF8.GetBytes(path.Trim('"')));
            return $"\"{Convert.ToHexStringLower(guid)}\"";
        }

        private string Any(string kind, Func<string, string>? change = null)
        {
            var fitting = _created.Where(file => file.Kind == kind).ToArray();
            if (fitting.Length == 0) return "null";
            var path = fitting[_dice.Next(fitting.Length)].Path;
            if (_dice.Next(60) == 0) path += "s";            // a misspelt path
            return $"\"{(change is null ? path : change(path))}\"";
        }

        private string NewPath()
        {
            string path;
            do
            {
                var folder = s_folders[_dice.Next(s_folders.Length)];
                path = $"{folder}/{(char)('A' + _dice.Next(12))}{(char)('n' + _dice.Next(3))}";
            }
            while (_created.Exists(file => file.Path == path));
            return path;
        }

        private void Add(
            string kind,
            Func<int, string, byte[]> make,
            string? fixedPath = null,
            string? extension = null)
        {
            var path = fixedPath ?? NewPath();
            _created.Add((path, kind));
            Files.Add(new(path, extension ?? kind, mark => make(mark, path)));
        }

        private void Text(string kind, string text, string extension = ".asset.json", string? fixedPath = null)
        {
            Add(kind, Fill, fixedPath, extension);

            byte[] Fill(int mark, string path)
            {
                var marked = text.Replace("MARK", $"{mark}", StringComparison.Ordinal);
                return Encoding.UTF8.GetBytes(marked.Replace("PATH", path, StringComparison.Ordinal));
            }
        }
    }
}
