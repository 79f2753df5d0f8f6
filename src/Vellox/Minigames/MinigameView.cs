using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Minigames;

/// <summary>The screen of a minigame: a stage with a camera and music of its own.</summary>
public sealed class MinigameView : View
{
    /// <summary>The parameter with what is to be called once the stage stands.</summary>
    public const string BeginKey = "Minigame.Begin";

    [Authored] private AudioClip? _music = null;

    private Handle? _leftBehind;

    /// <summary>The stage goes, whatever comes in its place.</summary>
    public event Action? Left;

    /// <summary>
    /// Something that a step would take away with it, such as the friend. It stays until the next step has brought its own, or until nobody sees the
    /// stage any more: so nobody vanishes before the child's eyes.
    /// </summary>
    public void LeaveBehind(Handle? thing)
    {
        _leftBehind?.Release();
        _leftBehind = thing;
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        Stages.Stage.SetMainCameraActive(false);
        if (_music is not null) CoreServices.Get<IAudioService>()?.PlayMusic(_music, crossFade: true);
        Guard.Raise(parameters?.GetValueOrDefault(BeginKey) as Action);
        CoreServices.Get<ILoadingScreensService>()?.HideScreen();
    }

    protected override void OnRemoved()
    {
        Guard.Raise(Left);                                    // a step that ends here still leaves its friend behind
        LeaveBehind(null);
        Stages.Stage.SetMainCameraActive(true);
    }
}
