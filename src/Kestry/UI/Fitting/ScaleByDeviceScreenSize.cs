using Kestry.Core;
using Kestry.Hardware;

namespace Kestry.UI.Components.Scaling;

/// <summary>The scale factor for displays whose diagonal is below a limit in inches.</summary>
[Known]
public sealed class ScaleByDeviceScreenSizeData
{
    [Authored] public string Name = "";
    [Authored] public float ScreenSizeLowerThan;
    [Authored] public float ScaleRatio = 1;
}

/// <summary>Enlarges an object on small devices.</summary>
/// <remarks>Not used by this app.</remarks>
public class ScaleByDeviceScreenSize : Component
{
    [Authored] public bool ApplyOnAwake = true;
    /// <summary>The first entry whose limit is above the display's diagonal is used.</summary>
    [Authored] public ScaleByDeviceScreenSizeData[] ScreenSizeData = [];

    protected override void OnWake()
    {
        if (ApplyOnAwake) UpdateScale();
    }

    protected override void OnStart()
    {
        if (!ApplyOnAwake) UpdateScale();
    }

    /// <summary>Multiplies the current scale, so each call enlarges the object again.</summary>
    public virtual void UpdateScale()
    {
        float inches = GetPhysicalScreenSize();
        if (Array.Find(ScreenSizeData, data => data.ScreenSizeLowerThan > inches) is { } found)
            Transform.LocalScale *= new Vector3(found.ScaleRatio, found.ScaleRatio, 1);
    }

    /// <summary>Returns the display's diagonal in inches, or 0 if it is unknown.</summary>
    public static float GetPhysicalScreenSize() =>
        CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>(0)?.PhysicalSize ?? 0;
}
