using Kestry.Flow;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>
/// The narrator of a screen: says once what it is about, and reminds whoever has not done it for a while, however busy the fingers are with something
/// else. The thing that is meant wobbles then. She lets others finish. How soon a line may be heard again is up to the line.
/// </summary>
public class Narration : Component
{
    private const float Breath = 0.4f;                      // seconds before each line
    private const float SecondsToNextThought = 1;

    [Authored] private VoiceoverResource[] _welcome = [];
    [Authored] private VoiceoverResource[] _reminders = [];
    /// <summary>In place of those, for whoever has begun: it asks for what is missing.</summary>
    [Authored] private VoiceoverResource? _more = null;
    [Authored] private Transform? _meant = null;
    /// <summary>Seconds until the first reminder. The next ones take their time.</summary>
    [Authored] private float _patience = 8;

    /// <summary>Whoever has heard the welcome to its end, or has done without, is welcomed again only when she waits, as long as the program runs.</summary>
    [Authored] private bool _welcomesOnce = false;

    /// <summary>It lies over whatever else has a narrator: there she is silent meanwhile.</summary>
    [Authored] private bool _isQuestion = false;

    private static readonly HashSet<string> s_known = [];
    private static Narration? s_question;

    private readonly Queue<VoiceoverResource> _toSay = [];
    private VoiceoverResource? _said, _welcomeAgain;
    private View? _view;
    private Tween? _wobble;
    private bool _hasBegun, _isUnderWay, _isFinished;
    private bool _isTouched, _wasTouched;
    private int _reminded;
    private float _idle, _quiet;
    private double _saidAt;

    static Narration() => Statics.Resetting += static () =>
    {
        s_known.Clear();
        s_question = null;
    };

    /// <summary>Nothing covers what she speaks of.</summary>
    protected virtual bool IsShown => !FlowManager.IsInstanceNull && !FlowManager.Instance.IsBusy && (_view ??= Object.InParents<View>()) is { IsCovered: false };
    protected virtual IEnumerable<VoiceoverResource?> Welcome => _welcome;
    /// <summary>Whatever is touched there is play, and whoever plays is left in peace.</summary>
    protected virtual bool IsPlayground => false;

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
            _isTouched = _wasTouched = false;
            return;
        }
        if (!_hasBegun)
        {
            _hasBegun = true;
            foreach (var line in Welcome)
                if (_welcomesOnce && line != null && s_known.Contains(line.Name)) _welcomeAgain = line;
                else SayNext(line);
        }
        if (IsPlayground && Input.IsTouched) TakeNote();
        else _idle += Clock.Delta;
        FollowTouch();
        _quiet = VoiceoverManager.Instance.IsPlaying || IsSpeaking ? 0 : _quiet + Clock.Delta;
        if (_quiet < Breath) return;
        if (_toSay.TryDequeue(out var next))
        {
            _idle = 0;
            Say(next);
        }
        else if (!_isFinished && _idle >= _patience * (1 << Math.Min(_reminded, 3)))
        {
            if (Remind()) (_idle, _reminded) = (0, _reminded + 1);
            else _idle -= SecondsToNextThought;
        }
    }

    /// <summary>A frame after the finger was lifted it is known whether that was in vain.</summary>
    private void FollowTouch()
    {
        if (_wasTouched && !_isTouched && !IsPlayground && !_isFinished) Show(_meant);
        (_wasTouched, _isTouched) = (_isTouched, Input.IsTouched);
    }

    /// <summary>The child is busy with it, and needs no reminder soon.</summary>
    public void TakeNote() => (_idle, _reminded, _isUnderWay) = (0, 0, true);

    /// <summary>It is done. She ends what she is saying, and then has no more to ask for.</summary>
    public void Finish()
    {
        _isFinished = true;
        _toSay.Clear();
        foreach (var line in _welcome) s_known.Add(line.Name);
    }

    /// <summary>False while she has nothing to say that was not said lately; she soon thinks again.</summary>
    protected virtual bool Remind()
    {
        var reminder = _isUnderWay && _more != null ? _more : Array.Find(_reminders, static line => !VoiceoverManager.Instance.Rests(line));
        if ((_welcomeAgain ?? reminder) is { } line) Say(line, _meant);
        else Show(_meant);
        _welcomeAgain = null;
        return true;
    }

    private void Show(Transform? meant)
    {
        if (meant != null && _wobble is not { IsAlive: true }) _wobble = Wobble(meant);
    }

    protected virtual Tween Wobble(Transform meant) => meant.PunchRotation(new(0, 0, 9), 1.2f, vibrato: 6);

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
        if (IsSpeaking) VoiceoverManager.Instance.TakeBack(_said!);
        Say(line);
    }

    /// <summary>Or is about to.</summary>
    protected bool IsSpeaking => _said is not null && VoiceoverManager.Instance.Holds(_said);

    /// <summary>As her last line, within so many seconds.</summary>
    protected bool HasSaid(VoiceoverResource line, float seconds) => line == _said && Clock.Time < _saidAt + seconds;

    /// <param name="meant">Wobbles with her last sentence, which names it.</param>
    protected void Say(VoiceoverResource line, Transform? meant = null)
    {
        (_said, _saidAt) = (line, Clock.Time);
        VoiceoverManager.Instance.Play(line, onStart: said => { if (said is not VoiceoverSequence { IsCurrentLast: false }) Show(meant); }, onEnd: static heard => s_known.Add(heard!.Name));
    }
}
