using Kestry.Tagging;
using Kestry.Timing;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Dollhouse;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Ftux;

/// <summary>
/// Shows the player what to do next, with a pointer and a voiceover. There is only one hint at a time.
/// </summary>
/// <remarks>A hint that is requested while the pointers are still loading appears as soon as they are ready.</remarks>
public sealed class FtuxDollhouseHintsManager : IDisposable
{
    public enum PointerType { Hand = 0, Brush = 1 }

    private const float ReminderDelay = 10;                 // seconds after the start of the voiceover

    public const string BrushPointerId = "Brush", HandPointerId = "Hand";

    /// <param name="ShownAt">The game time at which the pointer appears.</param>
    private readonly record struct Hint(
        PointerType Type, double ShownAt, Transform Start, Transform? End, VoiceoverResource? Voice);

    private readonly Handle<SceneObject>? _hintContainerHandle;
    private readonly StageTimer _voTimer;
    private readonly ReminderTimer _reminderTimer;
    private Hint? _hint;
    private (VoiceoverResource? Voice, double Time) _lastVoiceover;

    public FtuxDollhouseHintsManager(FtuxDollhouseData data)
    {
        _voTimer = new(this, 0);
        _voTimer.Completed += OnVOTimerCompleted;
        _reminderTimer = new(this, ReminderDelay);
        _reminderTimer.Completed += _ => PlayVoiceover();
        if (data.DollhouseFtuxUIContainer is not { KeyIsValid: true } container) return;
        var canvas = new TaggedGameObjectLocator().GetNearest(DollhouseTags.DollhouseCanvas, Vector3.Zero);
        if (canvas is null) return;
        _hintContainerHandle = container.Instantiate(canvas.Transform);
        _hintContainerHandle.Completed += OnHintContainerInstantiated;
    }

    public void Dispose()
    {
        _voTimer.Dispose();
        _reminderTimer.Dispose();
        _hintContainerHandle?.Release();
    }

    /// <summary>The parent of the pointers that show the player where to tap or drag.</summary>
    /// <remarks>Null until they have loaded.</remarks>
    public SceneObject? HintContainer => _hintContainerHandle?.Result;

    public void ShowDragPointerHint(
        PointerType type,
        float revealDelay,
        float voDelay,
        Transform startPoint,
        Transform endPoint,
        VoiceoverResource? hintVO) =>
        Show(new(type, Clock.Time + revealDelay, startPoint, endPoint, hintVO), voDelay);

    public void ShowTapPointerHint(
        PointerType type, float revealDelay, float voDelay, Transform startPoint, VoiceoverResource? hintVO) =>
        Show(new(type, Clock.Time + revealDelay, startPoint, null, hintVO), voDelay);

    private void Show(Hint hint, float voDelay)
    {
        PausePointerHint();
        _reminderTimer.Stop();
        _hint = hint;
        ShowPointer();
        StartVOTimer(voDelay);
    }

    /// <summary>Plays the voiceover after a delay, or later if it has already been played a moment ago.</summary>
    private void StartVOTimer(float delay)
    {
        bool isRepeated = _hint?.Voice == _lastVoiceover.Voice;
        float minDelay = isRepeated ? (float)(_lastVoiceover.Time + ReminderDelay - Clock.Time) : 0;
        _voTimer.Duration = Math.Max(delay, minDelay);
        _voTimer.Start();
    }

    public void HidePointerHint(PointerType type)
    {
        if (_hint?.Type != type) return;
        PausePointerHint();
        _reminderTimer.Stop();
        _hint = null;
    }

    /// <summary>Hides the pointer and pauses the reminders, for example while the player drags something.</summary>
    public void PausePointerHint()
    {
        _voTimer.Stop();
        _reminderTimer.Pause();
        if (_hint is { Type: var type }) GetHintPointer(type)?.StopTweening();
    }

    /// <summary>
    /// Shows the hint again that <see cref="PausePointerHint"/> has hidden, for example when the player stops dragging
    /// without success.
    /// </summary>
    /// <remarks>
    /// The wait for the next reminder continues.
    /// Otherwise, a player who does something else would hear the same voiceover after each drag.
    /// </remarks>
    public void ResumePointerHint(float delay)
    {
        if (_hint is not { } hint) return;
        _hint = hint with { ShownAt = Clock.Time + delay };
        ShowPointer();
        if (_reminderTimer.IsStarted) _reminderTimer.Resume();
        else StartVOTimer(delay);
    }

    private void OnHintContainerInstantiated(Handle<SceneObject> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        else ShowPointer();
    }

    private void ShowPointer()
    {
        if (_hint is not var (type, shownAt, start, end, _) || GetHintPointer(type) is not { } pointer) return;
        float revealDelay = (float)Math.Max(0, shownAt - Clock.Time);
        if (end is null) pointer.StartTapTweening(revealDelay, start);
        else pointer.StartDragTweening(revealDelay, start, end);
    }

    public FtuxDollhouseUIHintPointer? GetHintPointer(PointerType type)
    {
        var id = type == PointerType.Brush ? BrushPointerId : HandPointerId;
        var pointers = HintContainer?.AllInChildren<FtuxDollhouseUIHintPointer>(inactive: true);
        return pointers?.FirstOrDefault(pointer => pointer.VisualId == id);
    }

    private void OnVOTimerCompleted(ITimer timer)
    {
        PlayVoiceover();
        _reminderTimer.Start();
    }

    private void PlayVoiceover()
    {
        if (_hint?.Voice is not { } voiceover) return;
        _lastVoiceover = (voiceover, Clock.Time);
        VoiceoverManager.Instance.Stop();
        VoiceoverManager.Instance.Play(voiceover);
    }
}
