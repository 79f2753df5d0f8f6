namespace Engine;

/// <summary>Text in the 3D world, for example on a sign.</summary>
/// <remarks>The anchor is the point of the text that is at the position of the object.</remarks>
public class TextMesh : Renderer
{
    private const int MaxAttempts = 3;                      // for a text whose glyphs don't all fit into the atlas

    // Texts are laid out at this font size and then scaled, because CharacterSize can be below 1, but font sizes are
    // integers.
    private const int MeasuringSize = 100;
    private static readonly TextLayout s_measuring = new();
    private static readonly Material s_plain = new(Shader.Text) { Name = "Letters" };

    private readonly TextLayout _layout = new();
    private readonly VertexList _glyphs = new();
    private readonly Mesh _mesh = new() { Name = "Letters" };
    private bool _isStale = true;
    private int _atlasVersion, _lastSizeCheck = -1;
    private float _pixelsPerUnit = 1;

    public TextMesh() => SharedMaterials = [s_plain];

    [Authored] public virtual string Value { get; set => Change(ref field, value ?? ""); } = "";
    /// <summary>Null for the game's default font.</summary>
    [Authored] public virtual Font? Font { get; set => Change(ref field, value); }
    /// <summary>The font size in local units of the object.</summary>
    [Authored] public virtual float CharacterSize { get; set => Change(ref field, value); } = 1;
    [Authored] public virtual FontStyle Style { get; set => Change(ref field, value); }
    [Authored] public virtual Alignment Anchor { get; set => Change(ref field, value); } = Alignment.MiddleCenter;
    [Authored] public virtual Color Color { get; set => Change(ref field, value); } = Color.White;
    [Authored] public virtual bool RichText { get; set => Change(ref field, value); } = true;
    [Authored] public virtual float LineSpacing { get; set => Change(ref field, value); } = 1;

    /// <summary>Returns the size of a text, including the spaces at the ends of its lines.</summary>
    public static Vector2 Measure(string text, Font? font, float size, FontStyle style = FontStyle.Normal)
    {
        s_measuring.Generate(text, Settings(font, style) with { RichText = false });
        return s_measuring.FullSize * size / MeasuringSize;
    }

    private static TextSettings Settings(Font? font, FontStyle style) => new()
    {
        Font = font, Style = style, Size = MeasuringSize, HorizontalOverflow = HorizontalOverflow.Overflow, VerticalOverflow = VerticalOverflow.Overflow, UpdateBounds = true
    };

    private void Change<T>(ref T current, T value)
    {
        if (EqualityComparer<T>.Default.Equals(current, value)) return;
        current = value;
        _isStale = true;
    }

    // ---- Mesh ----

    public override Mesh? DrawnMesh
    {
        get
        {
            UpdateResolution();
            if (_isStale || _atlasVersion != GlyphAtlas.Shared.Version) Build();
            return _mesh;
        }
    }

    private void Build()
    {
        _isStale = false;
        float unit = CharacterSize / MeasuringSize;
        _layout.Generate(Value, Settings(Font, Style) with
        {
            Alignment = Anchor,
            Color = Color,
            RichText = RichText,
            LineSpacing = LineSpacing,
            Pivot = Anchor.ToFactors(),
            ScaleFactor = Math.Max(1e-3f, unit * _pixelsPerUnit)
        });
        // Rasterizing new glyphs can clear and enlarge the atlas. The texture coordinates of the glyphs before them are
        // then wrong, so build the text again.
        _atlasVersion = -1;
        for (int attempts = 0; attempts < MaxAttempts && _atlasVersion != GlyphAtlas.Shared.Version; attempts++)
        {
            _atlasVersion = GlyphAtlas.Shared.Version;
            _glyphs.Clear();
            _layout.Build(_glyphs);
        }
        // After the last attempt, so that an oversized text is not built again in every frame.
        _atlasVersion = GlyphAtlas.Shared.Version;

        var vertices = _glyphs.Vertices;
        var positions = new Vector3[vertices.Length];
        var colors = new Color32[vertices.Length];
        var uv = new Vector2[vertices.Length];
        for (int i = 0; i < vertices.Length; i++)
        {
            positions[i] = vertices[i].Position * unit;
            colors[i] = vertices[i].Color;
            uv[i] = vertices[i].UV;
        }
        _mesh.Vertices = positions;
        _mesh.Colors = colors;
        _mesh.Uv = uv;
        _mesh.Triangles = _glyphs.Triangles.ToArray();

        // The bounds include spaces and the margins of characters, so that the width of a line that consists of several
        // texts is the sum of their widths.
        var size = _layout.FullSize * unit;
        _mesh.Bounds = new Box(new Vector3(size * (new Vector2(0.5f) - Anchor.ToFactors()), 0), new Vector3(size, 0));
        foreach (var material in SharedMaterials)
            if (!ReferenceEquals(material.MainTexture, GlyphAtlas.Shared.Texture))
                material.MainTexture = GlyphAtlas.Shared.Texture;
    }

    /// <summary>
    /// Rasterizes the text at about its size on the screen, as seen by the last camera that draws it. Changes of up to
    /// 25 % are ignored.
    /// </summary>
    private void UpdateResolution()
    {
        if (_lastSizeCheck == FrameLoop.FrameCount || !IsActiveAndEnabled) return;
        _lastSizeCheck = FrameLoop.FrameCount;
        float newPixelsPerUnit = 0;
        for (int i = 0; i < Camera.All.Count; i++)
            if (Camera.All[i].CullingMask.Has(Object.Layer))
                newPixelsPerUnit = Camera.All[i].PixelsPerUnitAt(Transform.Position);
        newPixelsPerUnit *= Math.Abs(Transform.WorldScale.Y);
        if (newPixelsPerUnit <= 0) return;
        if (newPixelsPerUnit > _pixelsPerUnit * 0.75f && newPixelsPerUnit < _pixelsPerUnit * 1.25f) return;
        _pixelsPerUnit = newPixelsPerUnit;
        _isStale = true;
    }
}
