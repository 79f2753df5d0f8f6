using Kestry.Vellox.Stages;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// Base class for the steps of a flight show. Each step loads its own copy of the character, and most steps also load a
/// quit button.
/// </summary>
/// <remarks>
/// If something can't be loaded, the show ends as if the player had quit, so that the player is not left with an empty
/// stage.
/// </remarks>
public abstract class FlightShowMinigameStep : MinigameStep
{
    /// <summary>
    /// Euler angles in degrees. The character faces the right side of the screen, because the flight show moves in that
    /// direction.
    /// </summary>
    public static readonly Vector3 CHARACTER_ROTATION = new(0, 90, 0);

    private readonly List<Handle> _handles = [];
    private Handle? _characterHandle;

    protected QuitHandler? QuitHandler { get; private set; }
    protected SceneObject? Character { get; private set; }
    protected Animator? CharacterAnimator { get; private set; }

    public AssetReference? CharacterPrefabReference { get; set; }
    public Vector3 CharacterStartPosition { get; set; }
    public AssetReference? QuitHandlerPrefabReference { get; set; }

    // Set by FlightShowMinigame.
    public Action? ExitMinigame { get; set; }
    public FlightShowData? Data { get; set; }
    public FlightShowConfig? Config { get; set; }

    public override void StartStep()
    {
        base.StartStep();
        Onlooker?.Goal = Character?.Transform;
    }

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
        if (Character is not null && View is { } view && _characterHandle is not null)
        {
            _handles.Remove(_characterHandle);
            view.KeepUntilNextStep(_characterHandle);
        }
        (QuitHandler, Character, CharacterAnimator, _characterHandle) = (null, null, null, null);
        foreach (var handle in _handles) handle.Release();   // also cancels unfinished loading
        _handles.Clear();
    }

    private MinigameView? View => RootTransform.OrNull()?.Get<MinigameView>();

    /// <summary>The character that the player has chosen, which watches the show.</summary>
    /// <remarks>Null if it is the one that flies.</remarks>
    protected Onlooker? Onlooker => RootTransform.OrNull()?.Object.InChildren<Onlooker>();

    // ---- Loading ----

    protected void LoadCharacter() => _characterHandle = Create(CharacterPrefabReference, instance =>
    {
        View?.KeepUntilNextStep(null);
        Character = instance;
        CharacterAnimator = instance.InChildren<Animator>(inactive: true);
    }, CharacterStartPosition, Maths.FromEuler(CHARACTER_ROTATION));

    protected void LoadQuitHandler() => Create(QuitHandlerPrefabReference, instance =>
    {
        QuitHandler = instance.Need<QuitHandler>();
        QuitHandler.Quit += _ => Leave();
    });

    /// <summary>Instantiates a template below the root object of the flight show, by default at the origin.</summary>
    /// <remarks>
    /// Calls <paramref name="use"/> when the instance has been loaded. If it can't be loaded, the flight show ends.
    /// </remarks>
    protected Handle? Create(
        AssetReference? template,
        Action<SceneObject> use,
        Vector3 position = default,
        Quaternion? rotation = null)
    {
        var instance = RootTransform == null
            ? null
            : template?.Instantiate(position, rotation ?? Quaternion.Identity, RootTransform);
        return WhenLoaded(instance, use);
    }

    /// <summary>Like <see cref="Create"/>, but keeps the position that is set in the template.</summary>
    protected void CreateAtTemplatePosition(AssetReference? template, Action<SceneObject> use) =>
        WhenLoaded(RootTransform == null ? null : template?.Instantiate(RootTransform), use);

    protected Handle? WhenLoaded<T>(Handle<T>? handle, Action<T> use) where T : class
    {
        if (handle is null)
        {
            if (RootTransform != null) Abort("a required asset reference is not set");
            return null;
        }
        _handles.Add(handle);
        handle.Completed += loaded =>
        {
            bool isUsable = Guard.Run(() =>
                use(loaded.Result ?? throw loaded.Error ?? new InvalidOperationException("The asset could not be loaded.")));
            if (isUsable) CheckStepLoadStatus();
            else Abort("a required asset could not be loaded");
        };
        return handle;
    }

    protected void Abort(string reason)
    {
        Log.Error($"{GetType().Name}: {reason}; the show ends");
        Leave();
    }

    protected void Leave() => Guard.Raise(ExitMinigame);
}

// The following steps of the flight show minigame are placeholders without content. Don't use them: nothing would end
// them.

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
