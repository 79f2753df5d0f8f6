using Kestry.Tagging;
using Kestry.Timing;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Dollhouse;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Ftux;

/// <summary>Shows and says what the child can do next. There is one hint at a time; one that comes before the pointers are loaded waits for them.</summary>
public sealed class FtuxDollhouseHintsManager : IDisposable
{
    public enum PointerType { Hand = 0, Brush = 1 }

    private const float FirstReminder = 10, LastReminder = 20;                                     // seconds after the line was begun

    public const string BrushPointerId = "Brush", HandPointerId = "Hand";

    /// <param name="ShownAt">By the game's clock.</param>
    private readonly record struct Hint(PointerType Type, double ShownAt, Transform Start, Transform? End, VoiceoverResource? Voice);

    private readonly Handle<SceneObject>? _hintContainerHandle;
    private readonly StageTimer _voTimer;
    private Hint? _hint;
    private float _pause;                                    // until the line is said again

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

    /// <summary>With the pointers; none until they are loaded.</summary>
    public SceneObject? HintContainer => _hintContainerHandle?.Result;

    public void ShowDragPointerHint(PointerType type, float revealDelay, float voDelay, Transform startPoint, Transform endPoint, VoiceoverResource? hintVO) =>
        Show(new(type, Clock.Time + revealDelay, startPoint, endPoint, hintVO), voDelay);

    public void ShowTapPointerHint(PointerType type, float revealDelay, float voDelay, Transform startPoint, VoiceoverResource? hintVO) =>
        Show(new(type, Clock.Time + revealDelay, startPoint, null, hintVO), voDelay);

    private void Show(Hint hint, float voDelay)
    {
        PausePointerHint();
        (_hint, _pause) = (hint, FirstReminder);
        Point();
        _voTimer.Duration = voDelay;
        _voTimer.Start();
    }

    public void HidePointerHint(PointerType type)
    {
        if (_hint?.Type != type) return;
        PausePointerHint();
        _hint = null;
    }

    /// <summary>The child is trying.</summary>
    public void PausePointerHint()
    {
        _voTimer.Stop();
        if (_hint is { Type: var type }) GetHintPointer(type)?.StopTweening();
    }

    /// <summary>It was not what was meant.</summary>
    public void ResumePointerHint(float delay)
    {
        if (_hint is { } hint) Show(hint with { ShownAt = Clock.Time + delay }, delay);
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

    public FtuxDollhouseUIHintPointer? GetHintPointer(PointerType type)
    {
        var id = type == PointerType.Brush ? BrushPointerId : HandPointerId;
        return HintContainer?.AllInChildren<FtuxDollhouseUIHintPointer>(inactive: true).FirstOrDefault(pointer => pointer.VisualId == id);
    }

    private void OnVOTimerCompleted(ITimer timer)
    {
        // Who tries again while it is being said hears it to its end.
        if (_hint?.Voice is { } line && !VoiceoverManager.Instance.IsPlayingOrQueued(line))
        {
            VoiceoverManager.Instance.Stop();
            VoiceoverManager.Instance.Play(line);
        }
        _voTimer.Duration = _pause;
        _voTimer.Start();
        _pause = LastReminder;
    }
}
