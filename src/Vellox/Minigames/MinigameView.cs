using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Minigames;

/// <summary>The view of a minigame, with its own camera and music.</summary>
public sealed class MinigameView : View
{
    /// <summary>
    /// Key of the view parameter with an <see cref="Action"/> that is called when the view's scene has been loaded.
    /// </summary>
    public const string BeginKey = "Minigame.Begin";

    [Authored] private AudioClip? _music = null;

    private Handle? _keptHandle;

    /// <summary>Raised whenever the view is removed, even if the player leaves before the minigame has ended.</summary>
    public event Action? Removed;

    /// <summary>
    /// Keeps an object that a step would otherwise unload at its end, such as the character, until the next step has
    /// loaded its own one.
    /// </summary>
    /// <remarks>
    /// A kept character does not disappear between two steps. When the view is removed, the kept object is released,
    /// too.
    /// </remarks>
    public void KeepUntilNextStep(Handle? handle)
    {
        _keptHandle?.Release();
        _keptHandle = handle;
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
        // Raised first, because a handler may still pass an object to KeepUntilNextStep; the next line releases that
        // object.
        Guard.Raise(Removed);
        KeepUntilNextStep(null);
        Stages.Stage.SetMainCameraActive(true);
    }
}
