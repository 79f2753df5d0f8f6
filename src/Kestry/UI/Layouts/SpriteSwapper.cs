namespace Kestry.UI;

/// <summary>Shows one of several sprites, and switches to the next or the previous one on request.</summary>
public class SpriteSwapper : Component
{
    [Authored] private Image? _image = null;
    [Authored] private Sprite?[] _sprites = [];
    [Authored] private int _index = 0;

    public void Next() => StepBy(1);
    public void Previous() => StepBy(-1);
    public void UpdateImage() => UpdateImage(_image, _sprites, _index);

    public static void UpdateImage(Image? image, Sprite?[] sprites, int index)
    {
        if (image == null || index < 0 || index >= sprites.Length) return;
        if (sprites[index].OrNull() is { } sprite) image.Sprite = sprite;
    }

    /// <summary>Returns the remainder of a division. Unlike that of the % operator, it is never negative.</summary>
    public static int Modulo(int x, int n) => (x % n + n) % n;

    private void StepBy(int step)
    {
        if (_sprites.Length == 0) return;
        _index = Modulo(_index + step, _sprites.Length);
        UpdateImage();
    }
}
