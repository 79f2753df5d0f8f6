using System.Threading;

namespace Kestry.Utilities;

public delegate void UpdateDelegate();

/// <summary>Raises events each frame for code that is not a component.</summary>
/// <remarks>Any thread can subscribe; handlers are called on the main thread.</remarks>
public sealed class UpdateRunner : Component
{
    public const string GameObjectName = "Update Runner";

    private static UpdateRunner? s_instance;
    private static UpdateDelegate? s_updateCallback, s_lateUpdateCallback;

    static UpdateRunner() => Statics.Resetting += static () =>
    {
        s_instance = null;
        s_updateCallback = s_lateUpdateCallback = null;
    };

    public static event UpdateDelegate? UpdateCallback
    {
        add => Change(ref s_updateCallback, value, Delegate.Combine);
        remove => Change(ref s_updateCallback, value, Delegate.Remove);
    }

    public static event UpdateDelegate? LateUpdateCallback
    {
        add => Change(ref s_lateUpdateCallback, value, Delegate.Combine);
        remove => Change(ref s_lateUpdateCallback, value, Delegate.Remove);
    }

    public static UpdateRunner Instance
    {
        get
        {
            CreateInstance();
            return s_instance!;
        }
    }

    /// <summary>Called before the first scene is loaded.</summary>
    public static void CreateInstance()
    {
        if (s_instance != null) return;
        s_instance = Objects.FindFirst<UpdateRunner>();
        if (s_instance != null) return;
        s_instance = Objects.New(GameObjectName).Add<UpdateRunner>();
        s_instance.Object.KeepAcrossScenes();
    }

    protected override void Update() => Guard.CallEach(s_updateCallback, static callback => callback());
    protected override void LateUpdate() => Guard.CallEach(s_lateUpdateCallback, static callback => callback());

    private static void Change(
        ref UpdateDelegate? callbacks, UpdateDelegate? callback, Func<Delegate?, Delegate?, Delegate?> change)
    {
        UpdateDelegate? before;
        do before = callbacks;
        while (Interlocked.CompareExchange(ref callbacks, (UpdateDelegate?)change(before, callback), before) != before);
        if (s_instance is not null) return;
        if (FrameLoop.IsMainThread) CreateInstance();
        else FrameLoop.Post(CreateInstance);
    }
}
