namespace Engine;

/// <summary>
/// Counts the flashes in a series of frames. More than three in a second can cause seizures if they cover more than
/// about 1.4 % of the image.
/// </summary>
/// <remarks>
/// Follows the definitions of the Web Content Accessibility Guidelines, success criterion 2.3.1. A flash is a pair of
/// opposing changes of the relative luminance by 10 % or more, where the darker image is below 80 %, or a change to a
/// saturated red and back. Flashes only count if together they cover more than 0.006 steradians within 10 degrees of
/// the field of view, which is a quarter of it. Positions that flash during the same second count together, even if
/// some get brighter while others get darker: the guidelines exempt such a pattern only if its parts are smaller than
/// 0.1 degrees. Also counts a pattern that moves past the same position, so the camera has to stand still.
/// </remarks>
public sealed class FlashMeter
{
    /// <summary>The image is divided into square cells, so that single bright pixels don't count.</summary>
    private const int Rows = 90;
    /// <summary>
    /// The height of the image and its distance from the eyes in metres, for a 24-inch monitor that shows only the
    /// game.
    /// </summary>
    private const float ImageHeight = 0.3f, Distance = 0.6f, CellSize = ImageHeight / Rows;
    private const int MaxCells = (int)(0.006f * Distance * Distance / (CellSize * CellSize));
    /// <summary>The width and height of 10 degrees, in cells.</summary>
    private const int Field = (int)(0.175f * Distance / CellSize);
    private const float LuminanceChange = 0.1f, MaxDarkerLuminance = 0.8f, RedShare = 0.8f, ColorChange = 0.2f;

    /// <summary>The linear values of the 256 levels of a colour channel.</summary>
    private static readonly float[] s_linear =
        [.. Enumerable.Range(0, 256).Select(static level => Linearize(level / 255f))];

    private int _columns;
    private Cell[] _cells = [];
    private int[] _sums = [];

    /// <summary>The largest number of flashes within a second so far. A single change counts as half a flash.</summary>
    public float MaxFlashes { get; private set; }
    /// <summary>When this number was reached, as passed to <see cref="Add"/>.</summary>
    public double Time { get; private set; }
    /// <summary>The middle of the flashing area, as fractions of the image from its lower left corner.</summary>
    public Vector2 Position { get; private set; }

    /// <param name="frame">
    /// All frames must have the same size. Add as many per second as a monitor shows: half of them contain far fewer
    /// changes.
    /// </param>
    /// <param name="time">In seconds.</param>
    public void Add(Texture frame, double time)
    {
        if (_cells.Length == 0) Divide(frame);
        int most = 0;
        ReadOnlySpan<Color32> pixels = frame.Pixels;
        for (int row = 0; row < Rows; row++)
            for (int column = 0; column < _columns; column++)
            {
                var color = AverageColor(pixels, frame.Width, frame.Height, column, row);
                most = Math.Max(most, _cells[row * _columns + column].Add(color, time));
            }
        for (int changes = (int)(MaxFlashes * 2) + 1; changes <= most && FindField(changes) is { } position; changes++)
            (MaxFlashes, Time, Position) = (changes / 2f, time, position);
    }

    private void Divide(Texture frame)
    {
        _columns = Rows * frame.Width / frame.Height;
        _cells = [.. Enumerable.Range(0, _columns * Rows).Select(static _ => new Cell())];
        _sums = new int[(_columns + 1) * (Rows + 1)];
    }

    private Vector3 AverageColor(ReadOnlySpan<Color32> pixels, int width, int height, int column, int row)
    {
        int left = column * width / _columns, right = (column + 1) * width / _columns;
        int bottom = row * height / Rows, top = (row + 1) * height / Rows;
        var sum = Vector3.Zero;
        for (int y = bottom; y < top; y++)
            foreach (var pixel in pixels.Slice(y * width + left, right - left)) sum += Linearize(pixel);
        return sum / ((right - left) * (top - bottom));
    }

    /// <summary>The relative luminance of a pixel, from 0 for black to 1 for white.</summary>
    public static float LuminanceOf(Color32 pixel) => LuminanceOf(Linearize(pixel));
    private static float LuminanceOf(Vector3 color) => Vector3.Dot(color, new(0.2126f, 0.7152f, 0.0722f));

    private static Vector3 Linearize(Color32 pixel) => new(s_linear[pixel.R], s_linear[pixel.G], s_linear[pixel.B]);
    private static float Linearize(float level) =>
        level <= 0.04045f ? level / 12.92f : MathF.Pow((level + 0.055f) / 1.055f, 2.4f);

    /// <summary>
    /// Returns the position where the most cells have changed this often, or null if they cover too small an area
    /// everywhere.
    /// </summary>
    private Vector2? FindField(int changes)
    {
        int stride = _columns + 1;
        for (int row = 0; row < Rows; row++)
            for (int column = 0, sum = 0; column < _columns; column++)
            {
                if (_cells[row * _columns + column].Changes >= changes) sum++;
                _sums[(row + 1) * stride + column + 1] = _sums[row * stride + column + 1] + sum;
            }
        var (most, position) = (MaxCells, (Vector2?)null);
        for (int row = 0; row + Field <= Rows; row++)
            for (int column = 0; column + Field <= _columns; column++)
            {
                int low = row * stride + column, high = low + Field * stride;
                int count = _sums[high + Field] - _sums[low + Field] - _sums[high] + _sums[low];
                if (count <= most) continue;
                most = count;
                position = new((column + Field / 2f) / _columns, (row + Field / 2f) / Rows);
            }
        return position;
    }

    private sealed class Cell
    {
        private readonly Queue<double> _luminanceChanges = [], _redChanges = [];
        private float _low = float.MaxValue, _high = float.MinValue;
        /// <summary>1 after the cell has become brighter, -1 after it has become darker.</summary>
        private int _direction;
        private bool _isRed;
        /// <summary>The highest share while the cell is red, and otherwise the lowest one.</summary>
        private float _redShare;
        /// <summary>The chromaticity of the cell when it had this share of red.</summary>
        private Vector2 _chromaticity;

        /// <summary>The number of changes within the last second: of the luminance, or to and from red.</summary>
        public int Changes { get; private set; }

        public int Add(Vector3 color, double time)
        {
            if (HasLuminanceChanged(LuminanceOf(color))) _luminanceChanges.Enqueue(time);
            if (HasRedChanged(color)) _redChanges.Enqueue(time);
            RemoveOld(_luminanceChanges, time);
            RemoveOld(_redChanges, time);
            return Changes = Math.Max(_luminanceChanges.Count, _redChanges.Count);
        }

        private static void RemoveOld(Queue<double> changes, double time)
        {
            // A little less than a second, because times are rounded. Otherwise, a light that flashes exactly three
            // times a second would sometimes count as 3.5.
            while (changes.TryPeek(out double first) && first <= time - 0.999) changes.Dequeue();
        }

        private bool HasLuminanceChanged(float luminance)
        {
            (_low, _high) = (Math.Min(_low, luminance), Math.Max(_high, luminance));
            if (_direction <= 0 && luminance >= _low + LuminanceChange && _low < MaxDarkerLuminance)
            {
                _direction = 1;
                _high = luminance;
                return true;
            }
            if (_direction >= 0 && luminance <= _high - LuminanceChange && luminance < MaxDarkerLuminance)
            {
                _direction = -1;
                _low = luminance;
                return true;
            }
            return false;
        }

        private bool HasRedChanged(Vector3 color)
        {
            float sum = color.X + color.Y + color.Z, share = sum > 0 ? color.X / sum : 0;
            var current = ChromaticityOf(color);
            bool isMoreExtreme = _isRed ? share > _redShare : share < _redShare;
            if (_chromaticity == default || isMoreExtreme) (_redShare, _chromaticity) = (share, current);
            if (!_isRed && share < RedShare || Vector2.Distance(current, _chromaticity) <= ColorChange) return false;
            (_isRed, _redShare, _chromaticity) = (!_isRed, share, current);
            return true;
        }

        /// <summary>Returns the position of a colour in the CIE 1976 chromaticity diagram.</summary>
        /// <remarks>Black counts as grey.</remarks>
        private static Vector2 ChromaticityOf(Vector3 color)
        {
            float x = Vector3.Dot(color, new(0.4124f, 0.3576f, 0.1805f));
            float y = Vector3.Dot(color, new(0.2126f, 0.7152f, 0.0722f));
            float z = Vector3.Dot(color, new(0.0193f, 0.1192f, 0.9505f));
            float sum = x + 15 * y + 3 * z;
            return sum > 1e-4f ? new(4 * x / sum, 9 * y / sum) : new(0.1978f, 0.4683f);
        }
    }
}
