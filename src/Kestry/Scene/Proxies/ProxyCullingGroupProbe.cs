using Kestry.Utilities;

namespace Kestry.Proxies.Probes;

/// <summary>
/// Loads and shows the proxies of a group that are near this component, and unloads those farther away.
/// </summary>
/// <remarks>
/// If there are several components of this type, a proxy stays loaded as long as one of them is near.
/// </remarks>
public class ProxyCullingGroupProbe : Component, IProxyProbe, IDisposable
{
    // Numbers of the distance bands: Near ends at ActiveDistance, and Far at LoadedDistance; proxies beyond that are
    // unloaded.
    private const int Near = 0, Far = 1;
    // Only a SceneProxy uses its priority: scenes that will be shown are loaded before those that stay hidden.
    private const int ActivePriority = -int.MaxValue, LoadedPriority = int.MinValue;

    private static readonly List<ProxyCullingGroupProbe> s_probes = [];
    private static bool s_isInFrameLoop;

    [Authored] private Camera? _camera = null;
    [Authored] private float _activeDistance;
    [Authored] private float _loadedDistance;
    [Authored] private ProxyCullingGroup? _proxyGroup = null;
    [Authored] private int _proxiesPerRefresh = int.MaxValue;

    private readonly float[] _boundingDistances = new float[2];
    private CullingGroup? _cullingGroup;
    private int _proxyRefreshIndex;

    static ProxyCullingGroupProbe() => Statics.Resetting += static () =>
    {
        s_probes.Clear();
        s_isInFrameLoop = false;
    };

    /// <summary>
    /// How many proxies were loaded and shown in the last frame. In the first frame after the probe was enabled, the
    /// proxies have not been counted yet.
    /// </summary>
    public virtual ProxyProbeStatus Status { get; private set; }
    /// <summary>Number of proxies per frame that are checked, and loaded or unloaded if necessary.</summary>
    public int ProxiesPerRefresh { get => _proxiesPerRefresh; set => _proxiesPerRefresh = value; }

    public ProxyCullingGroup? ProxyGroup
    {
        get => _proxyGroup;
        set
        {
            bool isSubscribed = _cullingGroup is { Enabled: true };
            if (isSubscribed) Unsubscribe();
            _proxyGroup = value;
            if (isSubscribed) Subscribe();
        }
    }

    /// <summary>Distance in metres up to which proxies are shown.</summary>
    public float ActiveDistance { get => _activeDistance; set => _activeDistance = _boundingDistances[0] = value; }
    /// <summary>Distance in metres up to which proxies are loaded, even if they are not shown.</summary>
    public float LoadedDistance { get => _loadedDistance; set => _loadedDistance = _boundingDistances[1] = value; }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        (_boundingDistances[0], _boundingDistances[1]) = (_activeDistance, _loadedDistance);
        _cullingGroup = new CullingGroup();
        _cullingGroup.SetDistances(_boundingDistances);
        _cullingGroup.SetReference(Transform);
    }

    protected override void OnEnabled()
    {
        AddToFrameLoop();
        s_probes.Add(this);
        if (_cullingGroup is null) return;
        _cullingGroup.Enabled = true;
        if (_camera != null)
        {
            _cullingGroup.TargetCamera = _camera;
            _cullingGroup.BandChanged += OnBandChanged;
        }
        Subscribe();
    }

    /// <summary>
    /// Checks the settings here and not in <see cref="OnWake"/>, because code that creates a probe can only set them
    /// after <see cref="OnWake"/>.
    /// </summary>
    protected override void OnStart()
    {
        if (_proxyGroup == null)
            Log.WarnOnce($"{Name}: ProxyCullingGroupProbe without \"_proxyGroup\" loads nothing");
        else if (_activeDistance <= 0)
            Log.WarnOnce($"{Name}: ProxyCullingGroupProbe without \"_activeDistance\" only shows objects at its own position");
    }

    protected override void OnDisabled()
    {
        s_probes.Remove(this);
        Unsubscribe();
        if (_cullingGroup is null) return;
        _cullingGroup.Enabled = false;
        _cullingGroup.BandChanged -= OnBandChanged;
    }

    protected override void OnDestroyed() => _cullingGroup?.Dispose();

    public virtual void Dispose() => Objects.Destroy(Object);

    private void Subscribe()
    {
        Status = default;
        if (_proxyGroup == null) return;
        _proxyGroup.Resized += OnGroupResized;
        OnGroupResized(_proxyGroup);
    }

    private void Unsubscribe()
    {
        if (_proxyGroup is not null) _proxyGroup.Resized -= OnGroupResized;
    }

    private void OnGroupResized(ProxyCullingGroup group) =>
        _cullingGroup!.SetSpheres(group.BoundingSpheres, group.BoundingSpheres.Length);

    // ---- Update: all probes determine which proxies they need, then the proxies are loaded and unloaded ----

    private static void AddToFrameLoop()
    {
        if (s_isInFrameLoop) return;
        s_isInFrameLoop = true;
        PlayerLoopHooks.AddSubsystem<Phase.Update>(typeof(ProxyCullingGroupProbe), static () =>
        {
            for (int i = 0; i < s_probes.Count; i++) s_probes[i].RefreshStatus();
            for (int i = 0; i < s_probes.Count; i++) s_probes[i].RefreshProxies();
        });
    }

    private void RefreshStatus()
    {
        if (_proxyGroup == null || !_proxyGroup.IsActiveAndEnabled)
        {
            Status = new() { IsEmpty = true };
            return;
        }
        if (_proxyGroup.Proxies is not { } proxies) return;
        var status = new ProxyProbeStatus { IsEmpty = proxies.Length == 0 };
        int exempt = 0;
        for (int i = 0; i < proxies.Length; i++)
        {
            var proxy = proxies[i];
            if (IsMissing(proxy)) continue;
            int band = _cullingGroup!.BandOf(i);
            bool isReady = band == Near ? proxy.IsActive : proxy.IsLoaded;
            if (band <= Far)
            {
                proxy.RequestLoad(isActive: band == Near);
                if (!isReady) proxy.Priority = band == Near ? ActivePriority : LoadedPriority;
            }
            if (proxy.IsProbeExempt)
            {
                exempt++;
                continue;
            }
            if (proxy.IsAwaitingData)
            {
                // Wait for this proxy: its saved position is not known yet, and may be near the probe.
                status.ExpectedLoadedCount++;
                continue;
            }
            if (proxy.HasFailed || band > Far) continue;
            if (band == Near) status.ExpectedActiveCount++;
            else status.ExpectedLoadedCount++;
            if (isReady && band == Near) status.ActiveCount++;
            else if (isReady) status.LoadedCount++;
        }
        // If all proxies are exempt, count them: a total of 0 would mean that the proxies have not been counted yet.
        status.TotalCount = exempt == proxies.Length ? exempt : proxies.Length - exempt;
        Status = status;
    }

    private void RefreshProxies()
    {
        if (_proxyGroup == null || _proxyGroup.Proxies is not { Length: > 0 } proxies) return;
        for (int remaining = Math.Min(_proxiesPerRefresh, proxies.Length); remaining > 0; remaining--)
        {
            var proxy = proxies[_proxyRefreshIndex %= proxies.Length];
            _proxyRefreshIndex++;
            if (!IsMissing(proxy) && proxy is { IsProbeExempt: false, IsAwaitingData: false }) Refresh(proxy);
        }
    }

    private static void Refresh(ObjectProxy proxy)
    {
        if (proxy.IsActivationRequested)
        {
            if (!proxy.IsActive) Show(proxy);
        }
        else if (proxy.IsLoadRequested)
        {
            if (!proxy.IsLoaded) LoadHidden(proxy);
        }
        else
        {
            if (proxy.IsActive) proxy.Deactivate();
            if (proxy.IsLoaded) proxy.UnloadAssets();
        }
    }

    /// <summary>
    /// Called when the distance between a proxy and the camera has crossed <see cref="ActiveDistance"/> or
    /// <see cref="LoadedDistance"/>.
    /// </summary>
    /// <remarks>
    /// Loads, shows or unloads the proxy immediately. Without a camera, only <see cref="RefreshProxies"/> does this.
    /// </remarks>
    private void OnBandChanged(int index, int band)
    {
        if (_proxyGroup == null || _proxyGroup.Proxies is not { } proxies) return;
        if (proxies[index] is not { } proxy || IsMissing(proxy) || proxy.IsProbeExempt) return;
        if (band == Near) Show(proxy);
        else if (band == Far) LoadHidden(proxy);
        else
        {
            proxy.Deactivate();
            proxy.UnloadAssets();
        }
    }

    private static void Show(ObjectProxy proxy)
    {
        proxy.LoadAssets();
        proxy.Activate();
    }

    private static void LoadHidden(ObjectProxy proxy)
    {
        proxy.LoadAssets();
        proxy.Deactivate();
    }
}
