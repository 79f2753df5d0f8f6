using Kestry.Flow;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>The narrator of a view: explains the task once, then reminds the player until the task is done.</summary>
/// <remarks>
/// <para>With each reminder, the object that the player should touch wobbles.
/// Touching another object does not delay the next reminder.</para>
/// <para>After three spoken reminders without a response, there are no further ones until the next touch, key press or
/// movement of the mouse.</para>
/// <para>The narrator does not interrupt other voiceovers, but waits until they have ended.
/// <see cref="VoiceoverResource.DisableDuration"/> sets how soon a voiceover may be repeated.</para>
/// </remarks>
public class Narration : Component
{
    private const float SilenceBeforeVoiceover = 0.4f;      // seconds
    private const float ReminderRetryDelay = 1;             // seconds

    private static readonly HashSet<string> s_heardVoiceovers = [];
    private static Narration? s_openDialog;

    /// <summary>
    /// Played before the welcome when the view opens for the first time since the start of the game, and never again.
    /// </summary>
    [Authored] private VoiceoverResource? _greeting = null;
    [Authored] private VoiceoverResource[] _welcome = [];
    [Authored] private VoiceoverResource[] _reminders = [];
    /// <summary>
    /// Used instead of <see cref="_reminders"/> once the player has made progress: asks for what is still missing.
    /// </summary>
    [Authored] private VoiceoverResource? _more = null;
    /// <summary>The object that the player should touch.</summary>
    [Authored] private Transform? _meant = null;
    /// <summary>Seconds without progress until the first reminder. See also <see cref="ReminderLimit"/>.</summary>
    [Authored] private float _reminderDelay = 8;

    /// <summary>If false, the welcome is played each time the view opens.</summary>
    /// <remarks>
    /// If true, the view no longer opens with the welcome once the player has heard it to its end or has finished the
    /// task. From then on, the welcome is not used as a reminder, either. After a restart of the game, the view opens
    /// with the welcome again.
    /// </remarks>
    [Authored] private bool _welcomesOnce = false;

    /// <summary>Set this for the narration of a dialog that covers another view.</summary>
    /// <remarks>While the dialog is open, all other narrations are silent.</remarks>
    [Authored] private bool _isQuestion = false;

    private readonly Queue<VoiceoverResource> _queue = [];
    private VoiceoverResource? _lastVoiceover, _skippedWelcome;
    private View? _view;
    private Tween? _wobble;
    private bool _isWelcomeQueued, _hasProgress, _isFinished;
    private bool _hasTouchEnded;                            // in the last frame
    private int _reminderCount;
    private float _idleSeconds, _silentSeconds;
    private double _lastVoiceoverTime;

    static Narration() => Statics.Resetting += static () =>
    {
        s_heardVoiceovers.Clear();
        s_openDialog = null;
    };

    /// <summary>
    /// False while another view covers this one or is opening. During this time, no voiceover is started. Afterwards,
    /// the wait for the next reminder starts from the beginning.
    /// </summary>
    protected virtual bool IsShown
    {
        get
        {
            if (FlowManager.IsInstanceNull || FlowManager.Instance.IsBusy) return false;
            _view ??= Object.InParents<View>();
            return _view is { IsCovered: false };
        }
    }

    protected virtual IEnumerable<VoiceoverResource?> Welcome => _welcome;
    /// <summary>
    /// True for a view without a fixed task: every touch counts as progress there, so the player is not reminded while
    /// playing.
    /// </summary>
    protected virtual bool IsFreePlay => false;

    protected override void OnEnabled()
    {
        if (_isQuestion) s_openDialog = this;
    }

    protected override void OnDisabled()
    {
        if (s_openDialog == this) s_openDialog = null;
        _wobble?.Kill(complete: true);
        _queue.Clear();
        if (_lastVoiceover is not null && !VoiceoverManager.IsInstanceNull)
            VoiceoverManager.Instance.Stop(_lastVoiceover);
        _lastVoiceover = null;
    }

    protected override void Update()
    {
        if (VoiceoverManager.IsInstanceNull || !IsShown || s_openDialog is { } dialog && dialog != this)
        {
            _idleSeconds = _silentSeconds = 0;
            _hasTouchEnded = false;
            return;
        }
        if (!_isWelcomeQueued)
        {
            _isWelcomeQueued = true;
            if (_greeting != null && s_heardVoiceovers.Add(_greeting.Name)) SayLater(_greeting);
            foreach (var voiceover in Welcome)
                if (_welcomesOnce && voiceover != null && s_heardVoiceovers.Contains(voiceover.Name))
                    _skippedWelcome = voiceover;
                else
                    SayLater(voiceover);
        }
        if (ReminderLimit.IsReached) (_idleSeconds, _reminderCount) = (0, 0);
        else if (IsFreePlay && Input.IsTouched) ReportProgress();
        else _idleSeconds += Clock.Delta;
        HighlightAfterTouch();
        _silentSeconds = VoiceoverManager.Instance.IsPlaying || IsSpeaking ? 0 : _silentSeconds + Clock.Delta;
        if (_silentSeconds < SilenceBeforeVoiceover) return;
        if (_queue.TryDequeue(out var next))
        {
            _idleSeconds = 0;
            Say(next);
        }
        else if (!_isFinished && _idleSeconds >= ReminderLimit.GetWait(_reminderDelay, _reminderCount))
        {
            if (Remind()) (_idleSeconds, _reminderCount) = (0, _reminderCount + 1);
            else _idleSeconds -= ReminderRetryDelay;
        }
    }

    /// <summary>
    /// Wobbles the object that the player should touch, after each touch that has not finished the task.
    /// </summary>
    /// <remarks>
    /// Waits until one frame after the end of the touch: by then, a successful touch has called <see cref="Finish"/>.
    /// </remarks>
    private void HighlightAfterTouch()
    {
        if (_hasTouchEnded && !IsFreePlay && !_isFinished) Highlight(_meant);
        _hasTouchEnded = Input.MouseReleased(0);
        for (int i = 0; i < Input.TouchCount; i++) _hasTouchEnded |= Input.GetTouch(i).Phase == TouchPhase.Ended;
    }

    /// <summary>Call this when the player makes progress with the task.</summary>
    /// <remarks>Restarts the wait for the first reminder.</remarks>
    public void ReportProgress() => (_idleSeconds, _reminderCount, _hasProgress) = (0, 0, true);

    /// <summary>Call this when the task is done.</summary>
    /// <remarks>The current voiceover plays to its end, but there are no further ones.</remarks>
    public void Finish()
    {
        _isFinished = true;
        _queue.Clear();
        foreach (var voiceover in _welcome) s_heardVoiceovers.Add(voiceover.Name);
    }

    /// <summary>
    /// Reminds the player of the task. An override can return false if all suitable voiceovers were played recently. In
    /// this case, the method is called again a second later.
    /// </summary>
    protected virtual bool Remind()
    {
        var reminder = _hasProgress && _more != null ? _more : Array.Find(_reminders, CanRemindWith);
        if (reminder != null) SayReminder(reminder, _meant);
        else Highlight(_meant);
        return true;

        bool CanRemindWith(VoiceoverResource voiceover) =>
            voiceover != _skippedWelcome && !VoiceoverManager.Instance.IsOnCooldown(voiceover);
    }

    private void Highlight(Transform? target)
    {
        if (target != null && _wobble is not { IsAlive: true }) _wobble = Wobble(target);
    }

    protected virtual Tween Wobble(Transform target) => target.PunchRotation(new(0, 0, 8), 1.2f, vibrato: 4);

    /// <summary>Plays a voiceover after those that are already waiting.</summary>
    protected void SayLater(VoiceoverResource? voiceover)
    {
        if (voiceover != null) _queue.Enqueue(voiceover);
    }

    /// <summary>Plays a voiceover without waiting.</summary>
    /// <remarks>Interrupts the narrator's current one and drops those that are waiting.</remarks>
    protected void SayNow(VoiceoverResource? voiceover)
    {
        _queue.Clear();
        if (voiceover == null) return;
        if (IsSpeaking) VoiceoverManager.Instance.CancelAndForget(_lastVoiceover!);
        Say(voiceover);
    }

    protected void SayReminder(VoiceoverResource voiceover, Transform? target)
    {
        ReminderLimit.Count();
        Say(voiceover, target);
    }

    /// <summary>True while the narrator's last voiceover is playing or about to play.</summary>
    protected bool IsSpeaking =>
        _lastVoiceover is not null && VoiceoverManager.Instance.IsPlayingOrQueued(_lastVoiceover);

    /// <summary>
    /// Returns whether the narrator's last voiceover was this one, requested less than the given number of seconds ago.
    /// </summary>
    protected bool HasSaid(VoiceoverResource voiceover, float seconds) =>
        voiceover == _lastVoiceover && Clock.Time < _lastVoiceoverTime + seconds;

    /// <param name="target">
    /// An object that wobbles when the voiceover starts. In a sequence, it wobbles with the last part, which names the
    /// object.
    /// </param>
    private void Say(VoiceoverResource voiceover, Transform? target = null)
    {
        (_lastVoiceover, _lastVoiceoverTime) = (voiceover, Clock.Time);
        bool isHeard = true;
        VoiceoverManager.Instance.Play(
            voiceover,
            onStart: started => { if (started is not VoiceoverSequence { IsCurrentLast: false }) Highlight(target); },
            onEnd: ended => { if (isHeard && VoiceoverManager.Instance.IsEnabled) s_heardVoiceovers.Add(ended!.Name); },
            onInterrupt: _ => isHeard = false,
            onIgnore: _ => isHeard = false);
    }
}
