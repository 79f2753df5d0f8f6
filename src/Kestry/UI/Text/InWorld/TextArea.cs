namespace Kestry.UI.Components.Text;

/// <summary>A paragraph in world space, with a separate label for each word.</summary>
/// <remarks>
/// A word can start with a control character: ^ indents the rest of the line, #2 shows the third image, @ is bold.
/// A word that starts with / is not shown, but breaks the line. A newline character only separates words.
/// </remarks>
public class TextArea : Component
{
    private const int IndentInSpaces = 4;

    [Authored] public string DefaultText = "";
    [Authored] public float CharacterSize = 1;
    [Authored] public Color LetterColor = Color.Black;
    [Authored] public float LineHeight = 50;
    [Authored] public Vector3 BoldTextOffset;
    /// <summary>The images for the words #0 to #9.</summary>
    [Authored] public List<SceneObject> TextObjects = [];
    [Authored] public bool ShouldAlignCenter;
    [Authored] public float TextObjectOffsetY;
    [Authored] public Shader? ClippingTextMeshShader;
    [Authored] public Shader? ClippingImageShader;
    [Authored] public Transform? ClippingShaderTop;
    [Authored] public Transform? ClippingShaderBottom;
    [Authored] public SceneObject? NormalTextTemplate;
    [Authored] public SceneObject? BoldTextTemplate;
    /// <summary>The width of this box is the maximum length of a line of text.</summary>
    [Authored] public BoxCollider? TextBounds;

    // Authored, so that a copied text area refers to its copied lines, and can destroy them.
    [Authored] private List<SceneObject> _lines = [];
    private float _indent, _advance;

    [Authored] public string Text { get; protected set; } = "";
    public List<string> Words { get; } = [];
    /// <summary>The objects that show the words. Each of them has a <see cref="TextMesh"/>.</summary>
    public List<SceneObject> TextMeshes { get; } = [];
    public int LineCount => _lines.Count;
    public float WordSpacing { get; private set; } = 1;

    // In local units, like all sizes and positions below.
    private float Width
    {
        get
        {
            if (TextBounds == null) return 0;
            if (TextBounds.Transform == Transform) return TextBounds.Size.X;
            return Math.Abs(TextBounds.Size.X * TextBounds.Transform.WorldScale.X) / Scale;
        }
    }
    private float Scale => Transform.WorldScale.X is var scale && scale == 0 ? 1 : Math.Abs(scale);
    /// <summary>The y coordinate of the line that is being filled.</summary>
    private float Height => -LineHeight * (_lines.Count - 1);

    protected override void OnWake()
    {
        // The label in the template only marks the position of the text; each word gets its own label.
        if (Get<TextMesh>() is { } own) Objects.DestroyNow(own);
        if (NormalTextTemplate?.Get<TextMesh>() is { } label)
            WordSpacing = TextMesh.Measure(" ", label.Font, label.CharacterSize, label.Style).X * CharacterSize;
        if (Text.Length == 0) LoadDefaultText();             // other code may already have set a text
        Build();
    }

    public virtual void LoadDefaultText() => Text = DefaultText;

    public void SetText(string newText)
    {
        Text = newText;
        Build();
    }

    /// <summary>Returns the height of all lines, plus the height of one line as a margin.</summary>
    public float GetFlowTextHeight() => LineHeight * (LineCount + 1);

    public virtual string ParseAndReplaceText(string text) => text;
    public virtual float GetLineBreakIndentation() => 0;

    // ---- Laying out ----

    public virtual void Build()
    {
        Text = ParseAndReplaceText(Text);
        Words.Clear();
        Words.AddRange(Text.Split(' ', '\n'));
        Clear();
        BeginLine(0);
        foreach (var word in Words) Add(word);
        if (ShouldAlignCenter) AlignCenter();
        FitCollider();
    }

    /// <summary>
    /// Destroys the lines, but not the images between their words, which belong to the scene. The images become hidden
    /// children of this text area, until a text shows them again.
    /// </summary>
    private void Clear()
    {
        foreach (var image in TextObjects)
            if (image != null && _lines.Exists(line => image.Transform.Parent == line.Transform))
            {
                image.Transform.SetParent(Transform);
                image.SetActive(false);
            }
        foreach (var line in _lines) Objects.DestroyNow(line);
        _lines.Clear();
        TextMeshes.Clear();
    }

    private void BeginLine(float indent)
    {
        // The lines are called "Line0", "Line-1", "Line-2" and so on. The number times LineHeight is the y coordinate
        // of the words.
        var line = Objects.New("Line" + -_lines.Count, Transform);
        line.Layer = Object.Layer;
        line.Transform.LocalPosition = new(-Width / 2, 0, 0);
        _lines.Add(line);
        (_indent, _advance) = (indent, 0);
    }

    private void Add(string word)
    {
        if (word.StartsWith('/'))
        {
            BeginLine(0);
            return;
        }
        if (word.StartsWith('^'))
        {
            word = word[1..];
            _indent += IndentInSpaces * WordSpacing;
        }
        int index = word is ['#', >= '0' and <= '9' and var digit, ..] ? digit - '0' : -1;
        var image = TextObjects.ElementAtOrDefault(index);
        if (image != null) AddImage(image);
        else if (word.StartsWith('@')) AddWord(word[1..], BoldTextTemplate, isBold: true);
        else AddWord(word, NormalTextTemplate, isBold: false);
    }

    private void AddImage(SceneObject image)
    {
        image.Transform.SetParent(_lines[^1].Transform);
        image.SetActive(true);
        float width = (image.InChildren<Renderer>()?.WorldBounds.Size.X ?? 0) / Scale;
        image.Transform.LocalPosition = new(_indent + _advance + width / 2, Height + TextObjectOffsetY, 0);
        _advance += WordSpacing + width;
        if (ClippingImageShader is not { } shader) return;
        foreach (var renderer in image.AllInChildren<Renderer>(inactive: true))
            if (renderer.Material is { } material) Clip(material, shader);
    }

    private void AddWord(string word, SceneObject? template, bool isBold)
    {
        if (template == null) return;
        var shown = Objects.Copy(template, _lines[^1].Transform);
        var label = shown.Need<TextMesh>();
        label.Value = word;
        shown.Transform.LocalScale = new(CharacterSize);
        float width = TextMesh.Measure(word, label.Font, label.CharacterSize, label.Style).X * CharacterSize;
        if (_advance > 0 && _indent + _advance + WordSpacing + width > Width)
        {
            BeginLine(GetLineBreakIndentation());
            shown.Transform.SetParent(_lines[^1].Transform);
        }
        var offset = isBold ? BoldTextOffset : Vector3.Zero;
        shown.Transform.LocalPosition = new Vector3(_indent + _advance, Height, 0) + offset;
        _advance += WordSpacing + width + offset.X;
        TextMeshes.Add(shown);
        if (label.Material is not { } material) return;
        if (ClippingTextMeshShader is { } shader) Clip(material, shader);
        material.Color = LetterColor;
    }

    private void Clip(Material material, Shader shader)
    {
        material.Shader = shader;
        if (ClippingShaderTop != null) material.Set("_PositionTop", ClippingShaderTop.Position.Y);
        if (ClippingShaderBottom != null) material.Set("_PositionBottom", ClippingShaderBottom.Position.Y);
    }

    private void AlignCenter()
    {
        foreach (var line in _lines)
        {
            float left = float.PositiveInfinity, right = float.NegativeInfinity;
            foreach (var renderer in line.AllInChildren<Renderer>(inactive: true))
            {
                left = Math.Min(left, renderer.WorldBounds.Min.X);
                right = Math.Max(right, renderer.WorldBounds.Max.X);
            }
            if (left <= right) line.Transform.Position += new Vector3(Transform.Position.X - (left + right) / 2, 0, 0);
        }
    }

    private void FitCollider()
    {
        if (Get<BoxCollider>() is not { } box) return;
        box.Size = new(Width, GetFlowTextHeight(), box.Size.Z);
        box.Center = box.Center with { Y = LineHeight - GetFlowTextHeight() / 2 };
    }
}

/// <summary>A paragraph in the player's language.</summary>
/// <remarks>Not used by this app.</remarks>
public class LocalizedTextArea : TextArea
{
    [Authored] public string LocalizedKey = "";

    public override void LoadDefaultText()
    {
        Text = LocalizedTextUtility.GetLocalizedText(LocalizedKey, LocalizedKey) ?? "";
        if (Text.Length > 0) return;
        Text = DefaultText;
        Log.Info($"LocalizedTextArea, LoadDefaultText: \"{Name}\", invalid key \"{LocalizedKey}\", using default text string: \"{DefaultText}\"");
    }
}
