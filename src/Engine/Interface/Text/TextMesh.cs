namespace Engine;

/// <summary>Letters that stand in the world, as on a sign. The anchor says which point of the text lies at the object's place.</summary>
public class TextMesh : Renderer
{
    private readonly TextLayout layout = new();
    private readonly VertexList letters = new();
    private readonly Mesh mesh = new() { Name = "Letters" };
    private bool isStale = true;
    private int lettersRound, seenFrame = -1;
    private float pixelsPerUnit = 1;

    [Authored] public virtual string Value { get; set => Change(ref field, value ?? ""); } = "";
    /// <summary>None stands for the game's own letters.</summary>
    [Authored] public virtual Font? Font { get; set => Change(ref field, value); }
    /// <summary>The height of the letters in the object's own units.</summary>
    [Authored] public virtual float CharacterSize { get; set => Change(ref field, value); } = 1;
    [Authored] public virtual FontStyle Style { get; set => Change(ref field, value); }
    [Authored] public virtual Alignment Anchor { get; set => Change(ref field, value); } = Alignment.MiddleCenter;
    [Authored] public virtual Color Color { get; set => Change(ref field, value); } = Color.White;
    [Authored] public virtual bool RichText { get; set => Change(ref field, value); } = true;
    [Authored] public virtual float LineSpacing { get; set => Change(ref field, value); } = 1;

    /// <summary>The room that a text takes up, spaces at the end of its lines included.</summary>
    public static Vector2 Measure(string text, Font? font, float size, FontStyle style = FontStyle.Normal)
    {
        measuring.Generate(text, Settings(font, style) with { RichText = false });
        return measuring.FullSize * size / Sample;
    }

    private const int Sample = 100;                         // laid out at this size and scaled, since a character may be smaller than 1
    private static readonly TextLayout measuring = new();

    private static TextSettings Settings(Font? font, FontStyle style) => new()
    {
        Font = font, Style = style, Size = Sample, HorizontalOverflow = HorizontalOverflow.Overflow, VerticalOverflow = VerticalOverflow.Overflow, UpdateBounds = true
    };

    private void Change<T>(ref T part, T to)
    {
        if (EqualityComparer<T>.Default.Equals(part, to)) return;
        part = to;
        isStale = true;
    }

    // ---- What is drawn ----

    public override Mesh? DrawnMesh
    {
        get
        {
            WatchSize();
            if (isStale || lettersRound != GlyphAtlas.Shared.Version) Build();
            return mesh;
        }
    }

    protected internal override void OnWake()
    {
        if (SharedMaterials.Length == 0) SharedMaterials = [new Material(Shader.Text) { Name = "Letters" }];
    }

    private void Build()
    {
        isStale = false;
        float unit = CharacterSize / Sample;
        letters.Clear();
        layout.Generate(Value, Settings(Font, Style) with
        {
            Alignment = Anchor, Color = Color, RichText = RichText, LineSpacing = LineSpacing, Pivot = Anchor.ToFactors(), ScaleFactor = Math.Max(1e-3f, unit * pixelsPerUnit)
        });
        layout.Build(letters);
        lettersRound = GlyphAtlas.Shared.Version;

        var vertices = letters.Vertices;
        var (places, colors, uv) = (new Vector3[vertices.Length], new Color32[vertices.Length], new Vector2[vertices.Length]);
        for (int i = 0; i < vertices.Length; i++) (places[i], colors[i], uv[i]) = (vertices[i].Position * unit, vertices[i].Color, vertices[i].UV);
        (mesh.Vertices, mesh.Colors, mesh.Uv, mesh.Triangles) = (places, colors, uv, letters.Triangles.ToArray());

        // Words are measured by their letters one by one: the room that they take up counts, not what is drawn.
        var size = layout.FullSize * unit;
        mesh.Bounds = new Box(new Vector3(size * (new Vector2(0.5f) - Anchor.ToFactors()), 0), new Vector3(size, 0));
        foreach (var material in SharedMaterials)
            if (!ReferenceEquals(material.MainTexture, GlyphAtlas.Shared.Texture)) material.MainTexture = GlyphAtlas.Shared.Texture;
    }

    /// <summary>Letters are drawn about as large as the last camera to draw them shows them; a step nearer changes nothing.</summary>
    private void WatchSize()
    {
        if (seenFrame == FrameLoop.FrameCount || !IsActiveAndEnabled) return;
        seenFrame = FrameLoop.FrameCount;
        float seen = 0;
        for (int i = 0; i < Camera.All.Count; i++)
            if (Camera.All[i].CullingMask.Has(Object.Layer)) seen = Camera.All[i].PixelsPerUnitAt(Transform.Position);
        seen *= Math.Abs(Transform.WorldScale.Y);
        if (seen <= 0 || seen > pixelsPerUnit * 0.75f && seen < pixelsPerUnit * 1.25f) return;
        pixelsPerUnit = seen;
        isStale = true;
    }
}
