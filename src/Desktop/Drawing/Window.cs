using Raylib_cs;

namespace Desktop.Drawing;

/// <summary>The native window with the picture in it.</summary>
internal sealed class Window : IDisposable
{
    private readonly Painter painter;

    public Painter Painter => painter;

    public Window(int width, int height, string title, bool isHidden = false)
    {
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        Raylib.SetConfigFlags(ConfigFlags.ResizableWindow | (isHidden ? ConfigFlags.HiddenWindow : ConfigFlags.VSyncHint));
        Raylib.InitWindow(width, height, title);
        if (!Raylib.IsWindowReady()) throw new NotSupportedException("no window can be opened: is there a display?");
        Raylib.SetWindowMinSize(640, 360);
        Raylib.SetExitKey(KeyboardKey.Null);                 // Escape is the back button
        painter = new Painter();
        TakeSize();
        Camera.Rendering = painter.DrawNow;
        FrameLoop.Draw = Draw;
    }

    public void TakeSize() => Display.Main.RenderingSize = new(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());

    private void Draw()
    {
        TakeSize();
        Raylib.BeginDrawing();
        if (Camera.All.Count == 0) Raylib.ClearBackground(new(247, 235, 211, 255));
        painter.Draw(Raylib.GetRenderWidth(), Raylib.GetRenderHeight());
        Shown?.Invoke();
        Raylib.EndDrawing();
    }

    /// <summary>The picture is complete, but not yet on the screen: the moment to keep it.</summary>
    public event Action? Shown;

    /// <summary>As a PNG file, from within <see cref="Shown"/>.</summary>
    public static unsafe void SavePicture(string path)
    {
        int width = Raylib.GetRenderWidth(), height = Raylib.GetRenderHeight();
        byte* pixels = Rlgl.ReadScreenPixels(width, height);
        var texture = new Texture(width, height);
        for (int y = 0; y < height; y++)
            new Span<Color32>(pixels + (long)(height - 1 - y) * width * 4, width).CopyTo(texture.Pixels.Slice(y * width, width));
        Raylib.MemFree(pixels);
        File.WriteAllBytes(path, texture.EncodePng());
    }

    public void Dispose()
    {
        painter.Dispose();
        Raylib.CloseWindow();
    }
}
