using Kestry.Flow;

namespace Kestry.Video;

/// <summary>The place of a film among the screens: it has the film shown and then leads on.</summary>
public class VideoView : View
{
    public static class FlowParameterKeys
    {
        public const string FlowActionOnClosed = "FLOW_ACTION_ON_CLOSED";
    }

    [Authored] public VideoResource? Resource;
    /// <summary>What follows the film. Give it to all screens, not only to this one.</summary>
    [Authored] public string FlowActionOnClosed = "";
    /// <summary>Whoever has seen or skipped it goes on at once the next time.</summary>
    [Authored] private bool _isShownOnce = false;

    private string SeenKey => $"{Resource!.Name}_WasShown";

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (GetParameter(FlowParameterKeys.FlowActionOnClosed) is { } action) FlowActionOnClosed = action.ToString() ?? "";
        if (Resource is { GLClearOnLoad: true } resource) ClearRenderBuffer(true, true, resource.ClearOnLoadColor);
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        if (Resource == null || _isShownOnce && Preferences.Has(SeenKey)) TriggerFlowActionOnClosed();
        else Play(Resource);
    }

    /// <summary>Its film has gone without a word, as when another one took its place. There is nothing to be seen here.</summary>
    protected override void OnFocusGain()
    {
        base.OnFocusGain();
        TriggerFlowActionOnClosed();
    }

    protected override void OnViewClosed()
    {
        base.OnViewClosed();
        if (Resource is { GLClearOnClose: true } resource) ClearRenderBuffer(true, true, resource.ClearOnCloseColor);
    }

    public void Play(VideoResource? resource) =>
        KestryVideoPlayer.TriggerVideoView(resource, new VideoPlayerCallbacks { PlaybackCompleted = OnVideoCompleted, PlaybackSkipped = OnVideoSkipped });

    protected virtual void OnVideoCompleted(VideoResource? resource) => GoOn();
    protected virtual void OnVideoSkipped(VideoResource? resource) => GoOn();

    public void TriggerFlowActionOnClosed()
    {
        if (FlowActionOnClosed.Length > 0) VideoPlayerViewFlow.TriggerAction(FlowActionOnClosed, null);
    }

    public static void ClearRenderBuffer(bool clearDepth, bool clearColor, Color backgroundColor, float depth = 1) =>
        Painter.Current.Clear(RenderTexture.Active, clearColor, clearDepth, backgroundColor, depth);

    private void GoOn()
    {
        if (_isShownOnce && Resource is not null) Preferences.Set(SeenKey, 1);
        TriggerFlowActionOnClosed();
    }
}
