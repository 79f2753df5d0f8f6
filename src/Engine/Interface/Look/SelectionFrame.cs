namespace Engine;

/// <summary>A thick seam around the control that Enter presses.</summary>
/// <remarks>It is dark on a light band, so that it is visible on each background.</remarks>
internal sealed class SelectionFrame : Stitches, ILayoutIgnorer
{
    private const string DashPath = "Sprites/Interface/Dash";
    private const float DefaultRadius = 20;                 // UI units
    private const float SeamThickness = 1.5f, BandThickness = 2.6f;

    private static readonly Color s_ink = new Color32(0x39, 0x32, 0x4A, 0xFF);
    private static readonly Color s_cream = new Color32(0xF7, 0xEB, 0xD3, 0xFF);

    public bool IgnoresLayout => true;

    public SceneObject? Control => Transform.Parent?.Object;

    /// <summary>Returns null for an object outside the UI, or in an app without a picture of a stitch.</summary>
    public static SelectionFrame? ShowAround(SceneObject control)
    {
        if (control.Transform is not LayoutRect || !Resources.Exists(DashPath)) return null;
        // Round buttons have a round seam, so the outline gets the same shape.
        float radius = control.InChildren<Stitches>()?.Radius ?? DefaultRadius;
        var child = Objects.New(nameof(SelectionFrame), control.Transform, layoutRectangle: true).KeepOutOfCopies();
        var frame = child.Add<SelectionFrame>();
        frame.Rect.Fill = Vector4.Zero;
        frame.ReceivesRays = false;
        frame.Dash = Resources.Load<Sprite>(DashPath);
        frame.Radius = radius;
        frame.Inset = 0;
        return frame;
    }

    public override void BuildMesh(VertexList into)
    {
        AddSeam(into, s_cream, BandThickness);
        AddSeam(into, s_ink, SeamThickness);
    }
}
