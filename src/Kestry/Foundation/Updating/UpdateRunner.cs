namespace Kestry.Utilities;

public delegate void UpdateDelegate();

/// <summary>Calls each frame for code that is no component. Any thread may subscribe; the calls come on the main one.</summary>
public sealed class UpdateRunner : Component
{
    public const string GameObjectName = "Update Runner";

    private static UpdateRunner? s_instance;

    static UpdateRunner() => Statics.Resetting += static () =>
    {
        s_instance = null;
        UpdateCallback = LateUpdateCallback = null;
    };

    // The compiler's own subscribing swaps the whole list at once.
    public static event UpdateDelegate? UpdateCallback;
    public static event UpdateDelegate? LateUpdateCallback;

    public static UpdateRunner Instance
    {
        get
        {
            CreateInstance();
            return s_instance!;
        }
    }

    /// <summary>Before the first scene loads.</summary>
    public static void CreateInstance()
    {
        if (s_instance != null) return;
        s_instance = Objects.FindFirst<UpdateRunner>();
        if (s_instance != null) return;
        s_instance = Objects.New(GameObjectName).Add<UpdateRunner>();
        s_instance.Object.KeepAcrossScenes();
    }

    protected override void Update() => Run(UpdateCallback);
    protected override void LateUpdate() => Run(LateUpdateCallback);

    // One that fails in every frame must not silence those behind it.
    private static void Run(UpdateDelegate? callbacks)
    {
        if (callbacks is null) return;
        foreach (var callback in Delegate.EnumerateInvocationList(callbacks))
            try
            {
                callback();
            }
            catch (Exception e)
            {
                Log.Exception(e, callback.Target);
            }
    }
}
