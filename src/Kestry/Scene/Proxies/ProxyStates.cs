using Kestry.States;

namespace Kestry.Proxies.States;

/// <summary>The state of a proxy that is carrying out a request.</summary>
/// <remarks>
/// Derived classes have to call <see cref="BeginWork"/> in <see cref="State.Enter"/>, and set <see cref="IsDone"/> when
/// the work is finished.
/// </remarks>
public abstract class ObjectProxyState(string name) : State(name)
{
    private bool _isWorking;

    public object? AssetInstance { get; set; }
    public AssetReference? AssetReference { get; set; }
    /// <summary>The state machine of the proxy.</summary>
    /// <remarks>It is only updated automatically while a request is being carried out.</remarks>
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
    public const string Idle = nameof(IdleState);
    public const string LoadingAssets = nameof(LoadingAssetsState);
    public const string Activating = nameof(ActivatingState);
    public const string Deactivating = nameof(DeactivatingState);
    public const string UnloadingAssets = nameof(UnloadingAssetsState);
    public const string LoadingData = nameof(LoadingDataState);
    public const string SavingData = nameof(SavingDataState);
}

/// <summary>Reads the saved data of the proxy. If there is no file, the proxy stays unchanged.</summary>
public sealed class LoadingDataState<T>(string name, ObjectProxy<T> proxy, string filePath)
    : LoadingDataState(name) where T : ObjectProxyData, new()
{
    public override void Enter()
    {
        base.Enter();
        BeginWork();
        var path = proxy.GetReadPath(filePath);
        if (SafeFile.Exists(path))
            RecordFiles.Read<T>(path, record => Finish(record, false), isLocked => Finish(null, isLocked));
        else
            Finish(null, false);
    }

    private void Finish(T? record, bool isLocked)
    {
        if (proxy != null) proxy.OnDataRead(record, isLocked);
        IsDone = true;
    }
}

/// <summary>Saves the data of the proxy. Never overwrites a file that has not been read.</summary>
public sealed class SavingDataState<T>(string name, ObjectProxy<T> proxy, string filePath)
    : SavingDataState(name) where T : ObjectProxyData, new()
{
    public override void Enter()
    {
        base.Enter();
        BeginWork();
        // Write throws if no formatter is registered for the data type.
        if (proxy.MayWriteData) Guard.Run(() => RecordFiles.Write(filePath, proxy.Data), proxy);
        IsDone = true;
    }
}
