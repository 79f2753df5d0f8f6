using Kestry.Core;
using Kestry.Hardware;

namespace Kestry.UI.Components.Scaling;

/// <summary>Screens up to a size in inches, and how much bigger or smaller things are on them.</summary>
[Known]
public sealed class ScaleByDeviceScreenSizeData
{
    [Authored] public string Name = "";
    [Authored] public float ScreenSizeLowerThan;
    [Authored] public float ScaleRatio = 1;
}

/// <summary>Makes a thing bigger on a small device.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class ScaleByDeviceScreenSize : Component
{
    [Authored] public bool ApplyOnAwake = true;
    /// <summary>The first one that the screen fits counts.</summary>
    [Authored] public ScaleByDeviceScreenSizeData[] ScreenSizeData = [];

    protected override void OnWake()
    {
        if (ApplyOnAwake) UpdateScale();
    }

    protected override void OnStart()
    {
        if (!ApplyOnAwake) UpdateScale();
    }

    /// <summary>Each call makes it bigger once more.</summary>
    public virtual void UpdateScale()
    {
        float inches = GetPhysicalScreenSize();
        if (Array.Find(ScreenSizeData, data => data.ScreenSizeLowerThan > inches) is { } found)
            Transform.LocalScale *= new Vector3(found.ScaleRatio, found.ScaleRatio, 1);
    }

    /// <summary>From corner to corner; 0 when nobody knows.</summary>
    public static float GetPhysicalScreenSize() => CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>(0)?.PhysicalSize ?? 0;
}
