using Kestry.Vellox.Dollhouse.Painting;

namespace Kestry.Vellox.Props;

// This file contains the methods that rotate, highlight and paint the prop.
public partial class EditModeProp
{
    private const float SecondsBetweenShakes = 1.2f;

    private static readonly PropertyBlock s_red = new(), s_pulse = new();

    /// <summary>Rotations around the vertical axis, in degrees. Each tap turns the prop to the next one.</summary>
    [Authored] private List<float> _possibleOrientations = [0, 90, 180, 270];

    private double _nextShakeTime;

    static EditModeProp()
    {
        s_red.Set("_Color", Color.Red);
        s_pulse.Set("_PulseEnabled", 1f);
    }

    // ---- Rotation ----

    /// <summary>Index of the current rotation.</summary>
    /// <remarks>The proxy stores the index; if the prop has no proxy, the index is -1.</remarks>
    public int OrientationIndex
    {
        get => Proxy?.OrientationIndex ?? -1;
        set
        {
            if (Proxy is { } proxy) proxy.OrientationIndex = value;
        }
    }

    /// <summary>
    /// Turns the prop to the next rotation for which there is enough space. If there is none, the prop only shakes.
    /// </summary>
    /// <remarks>
    /// It doesn't play the sound of <see cref="Refuse"/>, because the same tap may have switched on a lamp.
    /// </remarks>
    protected virtual void RotateToNext()
    {
        if (Proxy is null) return;
        int count = _possibleOrientations.Count, now = SanitizeIndex(OrientationIndex);
        for (int i = 1; i < count; i++)
            if (TryRotateTo((now + i) % count)) return;
        if (count > 1) ShakeHead();
    }

    /// <summary>Returns false if the prop would overlap something else.</summary>
    public bool TryRotateTo(int orientationIndex)
    {
        if (Proxy is null) return false;
        float angle = AngleAt(orientationIndex) - AngleAt(OrientationIndex);
        if (!IsFree(Transform.Position, HeadingOf(angle))) return false;
        SetOrientation(orientationIndex, clearNormalRotation: false);
        SaveData();
        return true;
    }

    /// <param name="clearNormalRotation">
    /// True to also set the prop upright, if it was aligned with sloping ground.
    /// </param>
    public void SetOrientation(int index, bool clearNormalRotation)
    {
        if (Proxy is not { } proxy) return;
        proxy.OrientationIndex = SanitizeIndex(index);
        if (clearNormalRotation) proxy.Transform.LocalRotation = Quaternion.Identity;
        var up = Transform.Up;
        proxy.Transform.LocalRotation = HeadingOf(AngleAt(index));
        proxy.Transform.Rotation = Maths.FromTo(Transform.Up, up) * proxy.Transform.Rotation;
        CarryAlong();
    }

    private float AngleAt(int index) => _possibleOrientations.Count > 0
        ? _possibleOrientations[SanitizeIndex(index)]
        : throw new NullReferenceException("The list of possible orientations was empty.");

    private int SanitizeIndex(int index) => index >= 0 && index < _possibleOrientations.Count ? index : 0;
    private static Quaternion HeadingOf(float degrees) => Maths.FromEuler(0, degrees, 0);

    // ---- Appearance ----

    public void SetPulse(bool isEnabled) => SetPropertyBlock(isEnabled ? s_pulse : null);

    /// <summary>Tints the prop red or removes the tint.</summary>
    /// <remarks>A red prop also shakes again and again, for players who can't tell red from other colours.</remarks>
    public void SetRedTintStatus(bool tinted)
    {
        SetPropertyBlock(tinted ? s_red : null);
        if (!tinted) _nextShakeTime = 0;
        else if (Clock.Time >= _nextShakeTime)
        {
            _nextShakeTime = Clock.Time + SecondsBetweenShakes;
            // To the sides, because turning would not be visible if the prop is round.
            Shake(new(0, 0, 12));
        }
        foreach (var surface in StackingSurfaces)
            for (int i = 0; i < surface.ParentedProps.Count; i++) surface.ParentedProps[i].SetRedTintStatus(tinted);
    }

    private void SetPropertyBlock(PropertyBlock? block)
    {
        foreach (var renderer in _meshRenderers)
            if (renderer != null) renderer.SetBlock(block);
    }

    // ---- Painting ----

    private PaintableTarget? Cloth => Object.InChildren<PaintableTarget>(inactive: true);

    public void AssignPaintTextureAssetReference(AssetReference? assetReference)
    {
        if (Proxy == null || Proxy.PaintTextureAssetReference?.AssetGUID == assetReference?.AssetGUID) return;
        Proxy.PaintTextureAssetReference = assetReference;
        SaveData();
    }

    public void SetPaintByAssetReference(AssetReference? assetReference, bool applyTexture)
    {
        AssignPaintTextureAssetReference(assetReference);
        if (applyTexture) Cloth?.Fetch(assetReference, OnPaintTextureLoaded);
    }

    public void OnPaintTextureLoaded(Handle<Texture> asyncOperationHandle)
    {
        if (asyncOperationHandle.Result is { } pattern) Cloth?.SetPattern(pattern, null);
        else Log.Warning($"{Id}: the saved pattern could not be loaded");
    }
}
