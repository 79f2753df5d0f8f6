using Kestry.Core;
using Kestry.Flow;

namespace Kestry.AssetDelivery;

/// <summary>
/// Lets developers test the delivery of asset bundles: each button loads a sample from a bundle, or removes it again.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class SampleView : View
{
    private IAssetDeliveryService? _service;
    /// <summary>The loaded samples by name; null while one is still being loaded.</summary>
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

    /// <param name="sample">
    /// "Capsule", "Cylinder" or "Sphere". The buttons that call this method pass one of these names.
    /// </param>
    public void ToggleSample(string sample)
    {
        if (_samples.TryGetValue(sample, out var instance))
        {
            if (instance is null) return;
            Objects.Destroy(instance);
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
        if (template is not null && !IsMissing(this))
            _samples[sample] = Objects.Copy(template, Vector3.Zero, Quaternion.Identity);
        else
            _samples.Remove(sample);
        bundle?.Unload(objects: false);
    }
}
