using Kestry.Vellox.UI;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// Part of a show, with a friend of its own and, for most of them, a button to leave. Whatever cannot be had ends the show by its usual way out:
/// nobody must stay before an empty stage.
/// </summary>
public abstract class FlightShowMinigameStep : MinigameStep
{
    /// <summary>Degrees: friends face the way that the show runs.</summary>
    public static readonly Vector3 CHARACTER_ROTATION = new(0, 90, 0);

    private readonly List<Handle> _held = [];
    private Handle? _friend;

    protected QuitHandler? QuitHandler { get; private set; }
    protected SceneObject? Character { get; private set; }
    protected Animator? CharacterAnimator { get; private set; }

    public AssetReference? CharacterPrefabReference { get; set; }
    public Vector3 CharacterStartPosition { get; set; }
    public AssetReference? QuitHandlerPrefabReference { get; set; }

    // Set by the show.
    public Action? ExitMinigame { get; set; }
    public FlightShowData? Data { get; set; }
    public FlightShowConfig? Config { get; set; }

    public override void Unload()
    {
        Release();
        base.Unload();
    }

    public override void Dispose()
    {
        Release();
        base.Dispose();
    }

    protected virtual void Release()
    {
        (ExitMinigame, Data, Config) = (null, null, null);
        if (Character is not null && View is { } view && _friend is not null)
        {
            _held.Remove(_friend);
            view.LeaveBehind(_friend);
        }
        (QuitHandler, Character, CharacterAnimator, _friend) = (null, null, null, null);
        foreach (var handle in _held) handle.Release();      // with what has yet to come
        _held.Clear();
    }

    private MinigameView? View => RootTransform == null ? null : RootTransform.Get<MinigameView>();

    // ---- What it needs ----

    protected void LoadCharacter() => _friend = Place(CharacterPrefabReference, made =>
    {
        View?.LeaveBehind(null);
        Character = made;
        CharacterAnimator = made.InChildren<Animator>(inactive: true);
    }, CharacterStartPosition, Maths.FromEuler(CHARACTER_ROTATION));

    protected void LoadQuitHandler() => Place(QuitHandlerPrefabReference, made =>
    {
        QuitHandler = made.Need<QuitHandler>();
        QuitHandler.Quit += _ => Leave();
    });

    /// <summary>Puts a copy below the show's root, at the origin unless told otherwise, and looks whether it was the last thing missing.</summary>
    protected Handle? Place(AssetReference? template, Action<SceneObject> use, Vector3 position = default, Quaternion? rotation = null) =>
        WhenLoaded(RootTransform == null ? null : template?.Instantiate(position, rotation ?? Quaternion.Identity, RootTransform), use);

    /// <summary>The same, where it stands in the template.</summary>
    protected void PlaceAsMade(AssetReference? template, Action<SceneObject> use) => WhenLoaded(RootTransform == null ? null : template?.Instantiate(RootTransform), use);

    protected Handle? WhenLoaded<T>(Handle<T>? handle, Action<T> use) where T : class
    {
        if (handle is null)
        {
            if (RootTransform != null) GiveUp("something that it needs is not set");
            return null;
        }
        _held.Add(handle);
        handle.Completed += done =>
        {
            if (Guard.Run(() => use(done.Result ?? throw done.Error ?? new InvalidOperationException("nothing was loaded")))) CheckStepLoadStatus();
            else GiveUp("something that it needs cannot be had");
        };
        return handle;
    }

    protected void GiveUp(string why)
    {
        Log.Error($"{GetType().Name}: {why}; the show ends");
        Leave();
    }

    protected void Leave() => Guard.Raise(ExitMinigame);
}

// These say and show nothing yet, so no show lists them: nothing would ever end them.

public sealed class IntroStep : MinigameStep;

public sealed class JudgePayoffStep : MinigameStep;

public sealed class FinalScoreStep : MinigameStep;

public sealed class IntroStepAsset : MinigameStepAsset
{
    public override IMinigameStep Instantiate() => new IntroStep();
}

public sealed class JudgePayoffStepAsset : MinigameStepAsset
{
    public override IMinigameStep Instantiate() => new JudgePayoffStep();
}

public sealed class FinalScoreStepAsset : MinigameStepAsset
{
    public override IMinigameStep Instantiate() => new FinalScoreStep();
}
