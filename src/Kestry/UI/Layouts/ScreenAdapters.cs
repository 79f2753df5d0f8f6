namespace Kestry.UI;

public enum Orientation { Landscape, Portrait }

/// <summary>Scales its object if the screen has the given orientation.</summary>
/// <remarks>Not used by this app.</remarks>
public class OrientationSpecificScaler : Component
{
    [Authored] private Orientation _orientation = Orientation.Landscape;
    [Authored] private Vector3 _scale = Vector3.One;

    protected override void OnWake()
    {
        if (IsEqualToScreenOrientation(_orientation)) Transform.LocalScale *= _scale;
    }

    /// <summary>Returns whether the screen has this orientation. A square screen has neither.</summary>
    public static bool IsEqualToScreenOrientation(Orientation orientation) =>
        orientation == Orientation.Portrait ? ScreenUtility.Aspect < 1 : ScreenUtility.Aspect > 1;
}

/// <summary>Fits the cells of a grid with a fixed number of columns to the width of its container.</summary>
public class GridLayoutGroupScaler : Component
{
    [Authored] private LayoutRect? _parentRectTransform = null;
    private GridLayoutGroup? _layoutGroup;
    private Vector2 _initialCellSize, _initialSpacing;

    protected override void OnWake() => _layoutGroup = Get<GridLayoutGroup>();
    protected override void OnEnabled() => BackupInitialValues();
    protected override void OnDisabled() => RestoreInitialValues();
    protected override void OnRectChanged() => UpdateCellSize();

    /// <summary>Stores the authored cell size and spacing of the grid, so that they can be restored.</summary>
    /// <remarks>Only the first call has an effect.</remarks>
    public void BackupInitialValues()
    {
        if (_layoutGroup == null) return;
        if (_initialCellSize == default) _initialCellSize = _layoutGroup.CellSize;
        if (_initialSpacing == default) _initialSpacing = _layoutGroup.Spacing;
    }

    public void RestoreInitialValues()
    {
        if (_layoutGroup == null) return;
        _layoutGroup.CellSize = _initialCellSize;
        _layoutGroup.Spacing = _initialSpacing;
    }

    public void UpdateCellSize()
    {
        if (_parentRectTransform == null) return;
        if (_layoutGroup is not { Constraint: GridConstraint.FixedColumnCount, ConstraintCount: >= 1 } group) return;
        int columns = group.ConstraintCount;
        // The subtracted space is larger than the gaps between the columns, so the cells don't fill the whole width.
        float cell = _parentRectTransform.Size.X / columns - columns * _initialSpacing.X / 2;
        group.CellSize = new Vector2(cell);
        if (_initialCellSize.X > 0) group.Spacing = _initialSpacing * cell / _initialCellSize.X;
    }
}
