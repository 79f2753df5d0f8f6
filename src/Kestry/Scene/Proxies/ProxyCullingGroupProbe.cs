using Kestry.Utilities;

namespace Kestry.Proxies.Probes;

/// <summary>
/// Has the proxies of a group loaded and shown around the place where it stands, and let go farther away. What one probe wants stays, however far
/// it is from the others.
/// </summary>
public class ProxyCullingGroupProbe : Component, IProxyProbe, IDisposable
{
    private const int Near = 0, Far = 1;                     // the bands; beyond lies what is let go
    private const int ActivePriority = -int.MaxValue, LoadedPriority = int.MinValue;

    private static readonly List<ProxyCullingGroupProbe> s_probes = [];
    private static bool s_isHooked;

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
        s_isHooked = false;
    };

    /// <summary>As of the last frame; nothing is known in the first one after it was switched on.</summary>
    public virtual ProxyProbeStatus Status { get; private set; }
    /// <summary>How many proxies are asked to change in a frame.</summary>
    public int ProxiesPerRefresh { get => _proxiesPerRefresh; set => _proxiesPerRefresh = value; }

    public ProxyCullingGroup? ProxyGroup
    {
        get => _proxyGroup;
        set
        {
            bool isOn = _cullingGroup is { Enabled: true };
            if (isOn) Unwatch();
            _proxyGroup = value;
            if (isOn) Watch();
        }
    }

    /// <summary>Metres from the probe to what is shown, and to what at least is loaded.</summary>
    public float ActiveDistance { get => _activeDistance; set => _activeDistance = _boundingDistances[0] = value; }
    public float LoadedDistance { get => _loadedDistance; set => _loadedDistance = _boundingDistances[1] = value; }

    // ---- Life ----

    protected override void OnWake()
    {
        (_boundingDistances[0], _boundingDistances[1]) = (_activeDistance, _loadedDistance);
        _cullingGroup = new CullingGroup();
        _cullingGroup.SetDistances(_boundingDistances);
        _cullingGroup.SetReference(Transform);
    }

    protected override void OnEnabled()
    {
        Hook();
        s_probes.Add(this);
        if (_cullingGroup is null) return;
        _cullingGroup.Enabled = true;
        if (_camera != null)
        {
            _cullingGroup.TargetCamera = _camera;
            _cullingGroup.BandChanged += OnBandChanged;
        }
        Watch();
    }

    /// <summary>By now whoever makes one in code has told it, too.</summary>
    protected override void OnStart()
    {
        if (_proxyGroup == null) Log.WarnOnce($"{Name}: a ProxyCullingGroupProbe without a \"_proxyGroup\" brings nothing");
        else if (_activeDistance <= 0) Log.WarnOnce($"{Name}: a ProxyCullingGroupProbe without an \"_activeDistance\" shows only what it stands in");
    }

    protected override void OnDisabled()
    {
        s_probes.Remove(this);
        Unwatch();
        if (_cullingGroup is null) return;
        _cullingGroup.Enabled = false;
        _cullingGroup.BandChanged -= OnBandChanged;
    }

    protected override void OnDestroyed() => _cullingGroup?.Dispose();

    public virtual void Dispose() => Objects.Destroy(Object);

    private void Watch()
    {
        Status = default;
        if (_proxyGroup == null) return;
        _proxyGroup.Resized += OnGroupResized;
        OnGroupResized(_proxyGroup);
    }

    private void Unwatch()
    {
        if (_proxyGroup is not null) _proxyGroup.Resized -= OnGroupResized;
    }

    private void OnGroupResized(ProxyCullingGroup group) => _cullingGroup!.SetSpheres(group.BoundingSpheres, group.BoundingSpheres.Length);

    // ---- Each frame: first all find out what they want, then the proxies are asked ----

    private static void Hook()
    {
        if (s_isHooked) return;
        s_isHooked = true;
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
                status.ExpectedLoadedCount++;                // it may belong here
                continue;
            }
            if (proxy.HasFailed || band > Far) continue;
            if (band == Near) status.ExpectedActiveCount++;
            else status.ExpectedLoadedCount++;
            if (isReady && band == Near) status.ActiveCount++;
            else if (isReady) status.LoadedCount++;
        }
        status.TotalCount = exempt == proxies.Length ? exempt : proxies.Length - exempt;
        Status = status;
    }

    private void RefreshProxies()
    {
        if (_proxyGroup == null || _proxyGroup.Proxies is not { Length: > 0 } proxies) return;
        for (int left = Math.Min(_proxiesPerRefresh, proxies.Length); left > 0; left--)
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
            if (!proxy.IsLoaded) Keep(proxy);
        }
        else
        {
            if (proxy.IsActive) proxy.Deactivate();
            if (proxy.IsLoaded) proxy.UnloadAssets();
        }
    }

    /// <summary>With a camera it does not wait for its turn.</summary>
    private void OnBandChanged(int index, int band)
    {
        if (_proxyGroup == null || _proxyGroup.Proxies is not { } proxies || proxies[index] is not { } proxy || IsMissing(proxy) || proxy.IsProbeExempt) return;
        if (band == Near) Show(proxy);
        else if (band == Far) Keep(proxy);
        else
        {
            proxy.Deactivate();
            proxy.UnloadAssets();
        }
    }

    private static void Show(ObjectProxy proxy)
    {
        if (proxy.HasFailed) return;
        proxy.LoadAssets();
        proxy.Activate();
    }

    private static void Keep(ObjectProxy proxy)
    {
        if (proxy.HasFailed) return;
        proxy.LoadAssets();
        proxy.Deactivate();
    }
}
