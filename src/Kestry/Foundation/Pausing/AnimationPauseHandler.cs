namespace Kestry.Pausing;

/// <summary>Stops all playing <see cref="ClipPlayer"/>s while the game is paused.</summary>
public static class AnimationPauseHandler
{
    private static readonly List<ClipPlayer> s_animations = [];

    static AnimationPauseHandler() => Statics.Resetting += s_animations.Clear;

    /// <summary>Called before the first scene is loaded.</summary>
    public static void Initialize()
    {
        PauseManager.Paused += Pause;
        PauseManager.Resumed += Resume;
    }

    private static void Pause()
    {
        var playing = Objects.FindActive<ClipPlayer>()
            .Where(static animation => animation is { Enabled: true, IsPlaying: true }).ToArray();
        foreach (var animation in playing)
        {
            animation.Enabled = false;
            s_animations.Add(animation);
        }
    }

    private static void Resume()
    {
        foreach (var animation in s_animations)
            if (animation != null) animation.Enabled = true;
        s_animations.Clear();
    }
}
