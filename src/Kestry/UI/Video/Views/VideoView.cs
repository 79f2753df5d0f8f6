using Kestry.Flow;

namespace Kestry.Video;

/// <summary>Plays a video in a separate view, and then triggers the next action of the flow graph.</summary>
/// <remarks>Shows nothing itself.</remarks>
public class VideoView : View
{
    public static class FlowParameterKeys
    {
        public const string FlowActionOnClosed = "FLOW_ACTION_ON_CLOSED";
    }

    [Authored] public VideoResource? Resource;
    /// <summary>
    /// Key of the action that is triggered after the video. The view that plays the video is usually still open then,
    /// so the flow graph must define this action for all views.
    /// </summary>
    [Authored] public string FlowActionOnClosed = "";
    /// <summary>If true, the video is left out once the player has watched or skipped it.</summary>
    [Authored] private bool _isShownOnce = false;

    private string SeenKey => $"{Resource!.Name}_WasShown";

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (GetParameter(FlowParameterKeys.FlowActionOnClosed) is { } action)
            FlowActionOnClosed = action.ToString() ?? "";
        if (Resource is { GLClearOnLoad: true } resource) ClearRenderBuffer(true, true, resource.ClearOnLoadColor);
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        if (Resource == null || _isShownOnce && Preferences.Has(SeenKey)) TriggerFlowActionOnClosed();
        else Play(Resource);
    }

    /// <summary>
    /// Called if the view that played the video has closed without reporting its end, for example because another video
    /// replaced it.
    /// </summary>
    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        // This view shows nothing itself, so continue with the next action.
        TriggerFlowActionOnClosed();
    }

    protected override void OnViewClosed()
    {
        base.OnViewClosed();
        if (Resource is { GLClearOnClose: true } resource) ClearRenderBuffer(true, true, resource.ClearOnCloseColor);
    }

    public void Play(VideoResource? resource)
    {
        var callbacks = new VideoPlayerCallbacks
        {
            PlaybackCompleted = OnVideoCompleted,
            PlaybackSkipped = OnVideoSkipped
        };
        KestryVideoPlayer.TriggerVideoView(resource, callbacks);
    }

    protected virtual void OnVideoCompleted(VideoResource? resource) => Continue();
    protected virtual void OnVideoSkipped(VideoResource? resource) => Continue();

    public void TriggerFlowActionOnClosed()
    {
        if (FlowActionOnClosed.Length > 0) VideoPlayerViewFlow.TriggerAction(FlowActionOnClosed, null);
    }

    public static void ClearRenderBuffer(bool clearDepth, bool clearColor, Color backgroundColor, float depth = 1) =>
        Painter.Current.Clear(RenderTexture.Active, clearColor, clearDepth, backgroundColor, depth);

    private void Continue()
    {
        if (_isShownOnce && Resource is not null) Preferences.Set(SeenKey, 1);
        TriggerFlowActionOnClosed();
    }
}
