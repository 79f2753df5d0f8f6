using Kestry.States;

namespace Kestry.Proxies.States;

/// <summary>
/// Something that a proxy is busy with. It calls <see cref="BeginWork"/> when it is entered, and sets <see cref="IsDone"/> when it is over, now
/// or in a later frame. One that never begins never ends either.
/// </summary>
public abstract class ObjectProxyState(string name) : State(name)
{
    private bool _isWorking;

    public object? AssetInstance { get; set; }
    public AssetReference? AssetReference { get; set; }
    /// <summary>Updates it while it works.</summary>
    public StateMachine? StateMachine { get; set; }

    protected bool IsDone { get; set; }

    protected void BeginWork()
    {
        IsDone = false;
        _isWorking = true;
        StateMachine!.SetAutoUpdateEnabled(true);
    }

    public override string Update() => _isWorking && IsDone ? ProxyStateNames.Idle : Name;

    public override void Exit()
    {
        if (_isWorking) StateMachine!.SetAutoUpdateEnabled(false);
        _isWorking = false;
        base.Exit();
    }
}

public class IdleState(string name) : ObjectProxyState(name);
public class LoadingAssetsState(string name) : ObjectProxyState(name);
public class ActivatingState(string name) : ObjectProxyState(name);
public class DeactivatingState(string name) : ObjectProxyState(name);
public class UnloadingAssetsState(string name) : ObjectProxyState(name);
public class LoadingDataState(string name) : ObjectProxyState(name);
public class SavingDataState(string name) : ObjectProxyState(name);

internal static class ProxyStateNames
{
    public const string Idle = nameof(IdleState), LoadingAssets = nameof(LoadingAssetsState), Activating = nameof(ActivatingState), Deactivating = nameof(DeactivatingState),
        UnloadingAssets = nameof(UnloadingAssetsState), LoadingData = nameof(LoadingDataState), SavingData = nameof(SavingDataState);
}

/// <summary>Reads what is stored of the proxy. Without a file it stays as it is.</summary>
public sealed class LoadingDataState<T>(string name, ObjectProxy<T> proxy, string filePath) : LoadingDataState(name) where T : ObjectProxyData, new()
{
    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (SafeFile.Exists(filePath)) RecordFiles.Read<T>(filePath, record => End(record, false), isLocked => End(null, isLocked));
        else End(null, false);
    }

    private void End(T? record, bool isLocked)
    {
        if (proxy != null) proxy.OnDataRead(record, isLocked);
        IsDone = true;
    }
}

/// <summary>Writes the proxy's record, but never over one that was not read.</summary>
public sealed class SavingDataState<T>(string name, ObjectProxy<T> proxy, string filePath) : SavingDataState(name) where T : ObjectProxyData, new()
{
    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (proxy.MayWriteData) Guard.Run(() => RecordFiles.Write(filePath, proxy.Data), proxy);     // maybe nobody has said how such a record is written
        IsDone = true;
    }
}
