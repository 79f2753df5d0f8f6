using Kestry.Core;
using Kestry.Flow;

namespace Kestry.AssetDelivery;

/// <summary>Shows developers whether packs arrive: each of its buttons brings a sample out of one, and takes it away again.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class SampleView : View
{
    private IAssetDeliveryService? _service;
    /// <summary>None while one is on its way.</summary>
    private readonly Dictionary<string, SceneObject?> _samples = [];

    protected override void OnWake()
    {
        base.OnWake();
        _service = CoreServices.Get<IAssetDeliveryService>();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        foreach (var sample in _samples.Values) Objects.Destroy(sample);
        _samples.Clear();
    }

    /// <summary>For the buttons: "Capsule", "Cylinder" or "Sphere".</summary>
    public void ToggleSample(string sample)
    {
        if (_samples.TryGetValue(sample, out var shown))
        {
            if (shown is null) return;
            Objects.Destroy(shown);
            _samples.Remove(sample);
        }
        else if (_service is not null)
        {
            _samples[sample] = null;
            _service.GetAssetBundleAsync(sample.ToLowerInvariant() + "_bundle", bundle => Show(sample, bundle));
        }
    }

    private void Show(string sample, Bundle? bundle)
    {
        var template = bundle?.Load<SceneObject>(sample);
        if (template is not null && !IsMissing(this)) _samples[sample] = Objects.Copy(template, Vector3.Zero, Quaternion.Identity);
        else _samples.Remove(sample);
        bundle?.Unload(objects: false);
    }
}
