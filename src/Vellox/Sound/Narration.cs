using Kestry.Flow;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>
/// The narrator of a screen: says once what it is about, and reminds whoever has not touched it for a while, when the thing that is meant wobbles.
/// She lets others finish. How soon a line may be heard again is up to the line.
/// </summary>
public class Narration : Component
{
    private const float Breath = 0.4f;                      // seconds before each line
    private const float SecondsToNextThought = 1;

    [Authored] private VoiceoverResource[] _welcome = [];
    [Authored] private VoiceoverResource[] _reminders = [];
    [Authored] private Transform? _meant = null;
    /// <summary>Seconds without a touch until the first reminder. The next ones take their time.</summary>
    [Authored] private float _patience = 8;
    /// <summary>It is one thing that she asks for: whoever touches something else is reminded all the same, until <see cref="TakeNote"/> tells that it is being done.</summary>
    [Authored] private bool _isRequest = false;

    /// <summary>Whoever has heard the welcome to its end, since the program began, is welcomed again only when she waits.</summary>
    [Authored] private bool _welcomesOnce = false;

    /// <summary>It lies over whatever else has a narrator: there she is silent meanwhile.</summary>
    [Authored] private bool _isQuestion = false;

    private static readonly HashSet<string> s_known = [];
    private static Narration? s_question;

    private readonly Queue<VoiceoverResource> _toSay = [];
    private VoiceoverResource? _said, _welcomeAgain;
    private View? _view;
    private Tween? _wobble;
    private bool _hasBegun, _isTouched;
    private int _reminded;
    private float _idle, _quiet;
    private double _saidAt;

    static Narration() => Statics.Resetting += static () =>
    {
        s_known.Clear();
        s_question = null;
    };

    /// <summary>Nothing covers what she speaks of.</summary>
    protected virtual bool IsShown => !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false, CurrentView: { } shown } && shown == (_view ??= Object.InParents<View>());
    protected virtual IEnumerable<VoiceoverResource?> Welcome => _welcome;

    protected override void OnEnabled()
    {
        if (_isQuestion) s_question = this;
    }

    protected override void OnDisabled()
    {
        if (s_question == this) s_question = null;
        _wobble?.Kill(complete: true);
        _toSay.Clear();
        if (_said is not null && !VoiceoverManager.IsInstanceNull) VoiceoverManager.Instance.Stop(_said);
        _said = null;
    }

    protected override void Update()
    {
        if (VoiceoverManager.IsInstanceNull || !IsShown || s_question is { } question && question != this)
        {
            _idle = _quiet = 0;
            return;
        }
        if (!_hasBegun)
        {
            _hasBegun = true;
            foreach (var line in Welcome)
                if (_welcomesOnce && line != null && s_known.Contains(line.Name)) _welcomeAgain = line;
                else SayNext(line);
        }
        bool isNewTouch = Input.IsTouched && !_isTouched;
        _isTouched = Input.IsTouched;
        if (_isTouched && !_isRequest) TakeNote();
        else _idle += Clock.Delta;
        if (isNewTouch && _isRequest) ShowWhatIsMeant();
        _quiet = VoiceoverManager.Instance.IsPlaying || _said is not null && VoiceoverManager.Instance.Holds(_said) ? 0 : _quiet + Clock.Delta;
        if (_quiet < Breath) return;
        if (_toSay.TryDequeue(out var next))
        {
            _idle = 0;
            Say(next);
        }
        else if (_idle >= _patience * (1 << Math.Min(_reminded, 3)))
        {
            if (Remind(_reminded)) (_idle, _reminded) = (0, _reminded + 1);
            else _idle -= SecondsToNextThought;
        }
    }

    /// <summary>The child is busy with it, and needs no reminder soon.</summary>
    public void TakeNote() => _idle = _reminded = 0;

    /// <summary>False while she has nothing to say that was not said lately; she soon thinks again.</summary>
    /// <param name="count">How often she has done so since the last touch.</param>
    protected virtual bool Remind(int count)
    {
        if ((_welcomeAgain ?? (_reminders.Length > 0 ? _reminders[count % _reminders.Length] : null)) is { } line) Say(line);
        _welcomeAgain = null;
        ShowWhatIsMeant();
        return true;
    }

    private void ShowWhatIsMeant()
    {
        if (_meant != null && _wobble is not { IsAlive: true }) _wobble = _meant.PunchRotation(new(0, 0, 9), 1.2f, vibrato: 6);
    }

    /// <summary>After what she still has to say.</summary>
    protected void SayNext(VoiceoverResource? line)
    {
        if (line != null) _toSay.Enqueue(line);
    }

    /// <summary>In place of what she is saying, and of what she still had to say.</summary>
    protected void SayNow(VoiceoverResource? line)
    {
        _toSay.Clear();
        if (line == null) return;
        if (_said is not null && VoiceoverManager.Instance.Holds(_said)) VoiceoverManager.Instance.TakeBack(_said);
        Say(line);
    }

    /// <summary>As her last line, within so many seconds.</summary>
    protected bool HasSaid(VoiceoverResource line, float seconds) => line == _said && Clock.Time < _saidAt + seconds;

    protected void Say(VoiceoverResource line)
    {
        (_said, _saidAt) = (line, Clock.Time);
        VoiceoverManager.Instance.Play(line, onEnd: static heard => s_known.Add(heard!.Name));
    }
}
