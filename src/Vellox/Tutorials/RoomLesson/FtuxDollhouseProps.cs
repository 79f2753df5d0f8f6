using Kestry.Core;
using Kestry.Proxies.Probes;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Ftux;

/// <summary>With these the lesson begins. Afterwards they are the child's, and the room remembers them as all others; without a lesson they never come.</summary>
public sealed class FtuxDollhouseInitialPropsManager : Component
{
    [Authored] private EditModePropProxy[] _ftuxDollhouseProxies = [];
    /// <summary>The room's things.</summary>
    [Authored] private ProxyCullingGroup? _group = null;

    protected override void OnWake()
    {
        bool isPending = CoreServices.Get<IFtuxService>() is { IsDollhouseFtuxCompleted: false };
        foreach (var proxy in _ftuxDollhouseProxies)
            if (isPending) _group!.Add(proxy);
            else proxy.Object.SetActive(false);
    }
}

/// <summary>Tells the lesson as soon as the thing is there, and again when it has come anew.</summary>
public sealed class FtuxDollhousePropLoadingMonitor : Component
{
    /// <summary>The one beside it, unless content names another.</summary>
    [Authored] private EditModePropProxy? _proxy = null;
    [Authored] private string _tag = "";

    private EditModeProp? _prop;                             // that was reported last

    public string Tag { get => _tag; set => _tag = value; }

    protected override void OnWake()
    {
        if (_proxy == null) _proxy = Get<EditModePropProxy>();
        _proxy?.Activated += _ => TryReportToFtux();
    }

    public void TryReportToFtux()
    {
        if (_proxy?.Prop is not { } prop || prop == _prop || CoreServices.Get<IFtuxDollhouseService>() is not { } lesson) return;
        if (_prop is null) lesson.AddProp(_tag, _proxy, prop);
        else lesson.UpdateProp(_tag, _proxy, prop);
        _prop = prop;
    }
}
