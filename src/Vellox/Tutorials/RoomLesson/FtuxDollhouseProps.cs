using Kestry.Core;
using Kestry.Proxies.Probes;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Ftux;

/// <summary>
/// Adds the props with which the room tutorial begins, or hides them if the tutorial has already been completed.
/// </summary>
/// <remarks>Once they have been added, these props belong to the player, and are saved like all other props.</remarks>
public sealed class FtuxDollhouseInitialPropsManager : Component
{
    [Authored] private EditModePropProxy[] _ftuxDollhouseProxies = [];
    /// <summary>The group of all props in the room.</summary>
    [Authored] private ProxyCullingGroup? _group = null;

    protected override void OnWake()
    {
        bool isPending = CoreServices.Get<IFtuxService>() is { IsDollhouseFtuxCompleted: false };
        foreach (var proxy in _ftuxDollhouseProxies)
            if (isPending) _group!.Add(proxy);
            else proxy.Object.SetActive(false);
    }
}

/// <summary>
/// Registers a prop with the room tutorial as soon as it has loaded, and again after it has been reloaded.
/// </summary>
public sealed class FtuxDollhousePropLoadingMonitor : Component
{
    /// <summary>If null, the proxy on the same object is used.</summary>
    [Authored] private EditModePropProxy? _proxy = null;
    [Authored] private string _tag = "";

    private EditModeProp? _reportedProp;

    protected override void OnWake()
    {
        if (_proxy == null) _proxy = Get<EditModePropProxy>();
        _proxy?.Activated += _ => TryReportToFtux();
    }

    private void TryReportToFtux()
    {
        if (_proxy?.Prop is not { } prop || prop == _reportedProp) return;
        if (CoreServices.Get<IFtuxDollhouseService>() is not { } tutorial) return;
        tutorial.RegisterProp(_tag, prop);
        _reportedProp = prop;
    }
}
