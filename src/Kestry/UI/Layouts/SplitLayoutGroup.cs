namespace Kestry.UI;

/// <summary>
/// Shows an image on the left and its details on the right. The image takes a share of the width, and both columns are
/// as high as the image.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class SplitLayoutGroup : HorizontalLayoutGroup
{
    [Authored] private Image? _image = null;
    [Authored] private LayoutRect? _parentRectTransform = null, _leftTransform = null, _rightTransform = null;
    [Authored] private List<LayoutRect?> _leftChildren = [], _rightChildren = [];
    [Authored] private float _widthRatio = 0.75f, _defaultInverseRatio = 1;
    private LayoutElement? _layoutElement;
    private Vector2 _imageSize, _remainderSize;
    private float _imageAspectRatio;

    private float SharedWidth => _parentRectTransform != null ? _parentRectTransform.Size.X - Spacing : 0;

    protected override void OnWake()
    {
        _layoutElement = Get<LayoutElement>();
        _imageAspectRatio = GetNativeImageInverseAspectRatio(_image, _defaultInverseRatio);
    }

    /// <summary>
    /// Returns the height of the image's sprite divided by its width, or the default ratio if there is no sprite.
    /// </summary>
    public static float GetNativeImageInverseAspectRatio(Image? image, float defaultRatio) =>
        image != null && image.Sprite is { Rect: { Width: > 0 } rect } ? rect.Height / rect.Width : defaultRatio;

    public int GetActiveChildrenCount(List<LayoutRect?> children) =>
        children.Count(static child => child != null && child.Object.ActiveInHierarchy);

    public void RecalculateContainerSize()
    {
        float width = SharedWidth * _widthRatio, height = width * _imageAspectRatio;
        _imageSize = new(width, height);
        _remainderSize = new(SharedWidth - width, height);
    }

    public void SetContainerPreferredHeight(float height)
    {
        if (_layoutElement != null) _layoutElement.PreferredHeight = height;
    }

    // ---- Layout ----

    protected override void OnRectChanged()
    {
        base.OnRectChanged();
        RecalculateContainerSize();
    }

    public override void CalculateLayoutInputVertical()
    {
        RecalculateContainerSize();
        SetContainerPreferredHeight(_imageSize.Y);
        base.CalculateLayoutInputVertical();
    }

    public override void SetLayoutHorizontal() => UpdateTransformSizes();
    public override void SetLayoutVertical() => UpdateTransformSizes();

    /// <summary>Sets the size of both columns.</summary>
    /// <remarks>A column without active children leaves its space to the other one.</remarks>
    public void UpdateTransformSizes()
    {
        int left = GetActiveChildrenCount(_leftChildren), right = GetActiveChildrenCount(_rightChildren);
        if (left == _leftChildren.Count && right == _rightChildren.Count)
        {
            SetSizes(_imageSize, _remainderSize);
            return;
        }
        if (left == 0 && _rightChildren.Count > 0)
            _widthRatio = right / (float)(_rightChildren.Count * _rightChildren.Count);
        else if (right == 0 && _leftChildren.Count > 0)
            _widthRatio = left / (float)(_leftChildren.Count * _leftChildren.Count);
        float width = SharedWidth * _widthRatio, height = width * _imageAspectRatio, totalWidth = SharedWidth + Spacing;
        float leftWidth = left == 0 ? 0 : right == 0 ? totalWidth : width;
        float rightWidth = right == 0 ? 0 : left == 0 ? totalWidth : SharedWidth - width;
        SetSizes(new(leftWidth, height), new(rightWidth, height));
    }

    private void SetSizes(Vector2 left, Vector2 right)
    {
        float totalWidth = SharedWidth + Spacing, start = StartOf(0, totalWidth);
        Place(_leftTransform, start, left);
        Place(_rightTransform, start + totalWidth - right.X, right);

        void Place(LayoutRect? column, float x, Vector2 size)
        {
            if (column == null) return;
            SetChild(column, 0, x, size.X);
            SetChild(column, 1, StartOf(1, size.Y), size.Y);
        }
    }
}
