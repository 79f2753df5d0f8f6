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
    [Authored] public string Tag { get; set; } = "";

    protected override void OnWake() => Get<EditModePropProxy>()!.Activated += proxy => CoreServices.Get<IFtuxDollhouseService>()?.AddProp(Tag, (EditModePropProxy)proxy);
}

/// <summary>The lesson stores nothing until its end. What the child has pulled out of a tray therefore lies in it again whenever the child is away.</summary>
public sealed class PropInventoryFreezer : Component
{
    private bool _isInInventory;

    protected override void OnPaused(bool paused) => SetInInventory(paused);

    /// <summary>However often it is told.</summary>
    public void SetInInventory(bool isInInventory)
    {
        if (isInInventory == _isInInventory || Get<EditModeProp>() is not { } prop) return;
        _isInInventory = isInInventory;
        if (isInInventory) prop.AddToInventory();
        else prop.RemoveFromInventory();
    }
}
