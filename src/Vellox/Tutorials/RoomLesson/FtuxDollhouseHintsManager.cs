using Kestry.Tagging;
using Kestry.Timing;
using Kestry.Vellox.Dollhouse;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Ftux;

/// <summary>Shows and says what the child can do next. There is one hint at a time; one that comes before the pointers are loaded waits for them.</summary>
public sealed class FtuxDollhouseHintsManager : IDisposable
{
    public enum PointerType { Hand, Brush }

    /// <param name="ShownAt">By the game's clock.</param>
    private readonly record struct Hint(PointerType Type, double ShownAt, Transform Start, Transform? End, VoiceoverResource? Voice);

    private readonly Handle<SceneObject>? _hintContainerHandle;
    private readonly AutoTimer _voTimer;
    private Hint? _hint;

    public FtuxDollhouseHintsManager(FtuxDollhouseData data)
    {
        _voTimer = new(this, 0);
        _voTimer.Completed += OnVOTimerCompleted;
        if (data.DollhouseFtuxUIContainer is not { KeyIsValid: true } container || new TaggedGameObjectLocator().GetNearest(DollhouseTags.DollhouseCanvas, Vector3.Zero) is not { } canvas) return;
        _hintContainerHandle = container.Instantiate(canvas.Transform);
        _hintContainerHandle.Completed += OnHintContainerInstantiated;
    }

    public void Dispose()
    {
        _voTimer.Dispose();
        _hintContainerHandle?.Release();
    }

    /// <param name="end">The pointer goes there; without it, it taps.</param>
    public void ShowPointerHint(PointerType type, float revealDelay, float voDelay, Transform start, Transform? end, VoiceoverResource? hintVO)
    {
        HidePointerHint();
        _hint = new(type, Clock.Time + revealDelay, start, end, hintVO);
        Point();
        _voTimer.Duration = voDelay;
        _voTimer.Start();
    }

    public void HidePointerHint()
    {
        RestPointerHint();
        _hint = null;
    }

    /// <summary>The child is trying.</summary>
    public void RestPointerHint()
    {
        _voTimer.Stop();
        if (_hint is { Type: var type }) GetHintPointer(type)?.StopTweening();
    }

    /// <summary>It was not what was meant.</summary>
    public void ResumePointerHint(float delay)
    {
        if (_hint is var (type, _, start, end, voice)) ShowPointerHint(type, delay, delay, start, end, voice);
    }

    private void OnHintContainerInstantiated(Handle<SceneObject> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        else Point();
    }

    private void Point()
    {
        if (_hint is not var (type, shownAt, start, end, _) || GetHintPointer(type) is not { } pointer) return;
        float revealDelay = (float)Math.Max(0, shownAt - Clock.Time);
        if (end is null) pointer.StartTapTweening(revealDelay, start);
        else pointer.StartDragTweening(revealDelay, start, end);
    }

    private FtuxDollhouseUIHintPointer? GetHintPointer(PointerType type) => _hintContainerHandle?.Result?.Transform.FindBelow(type.ToString())?.Object.Get<FtuxDollhouseUIHintPointer>();

    private void OnVOTimerCompleted(ITimer timer)
    {
        VoiceoverManager.Instance.Stop();
        VoiceoverManager.Instance.Play(_hint?.Voice);
    }
}
