using Kestry.Animations;
using Kestry.Patterns.Observer;
using Parameters = System.Collections.Generic.Dictionary<Kestry.Animations.AnimationParameters, object?>;

namespace Kestry.Tests.Media;

/// <summary>Tests the animator of a toy, and records all events.</summary>
/// <remarks>Each clip lifts the lid of the toy, and takes half a second.</remarks>
public sealed class KestryAnimatorTests : IDisposable, IObserver
{
    private readonly Play _play = new();
    private readonly List<string> _events = [];
    private readonly Transform _lid;
    private readonly KestryAnimator _toy;

    public KestryAnimatorTests()
    {
        var o = Objects.New("Toy");
        o.SetActive(false);
        _lid = Objects.New("Lid", Objects.New("Root", o.Transform).Transform).Transform;
        var animator = o.Add<Animator>();
        animator.Controller = new Controller
        {
            Name = "Toy",
            PlaysByName = true,
            Placeholders = 3,
            Clips = [.. "ABXYZ".Select(name => Clip(name.ToString()))]
        };
        _toy = o.Add<KestryAnimator>();
        _toy.PlayAutomatically = false;
        _toy.RegisterObserver(this);
    }

    private static Clip Clip(string name, float seconds = 0.5f) => new()
    {
        Name = name,
        Length = seconds,
        Tracks = [new("Lid", "position", [0, seconds], [default, new(0, 1, 0, 0)])]
    };

    private void Begin(params string[] idle)
    {
        _toy.PlayAutomatically = idle.Length > 0;
        _toy.SetIdleAnimations([.. idle.Select(name => (Clip?)Clip(name))]);
        _toy.Object.SetActive(true);
        _play.Step();
    }

    private Parameters WithCallback(params (AnimationParameters, object?)[] more)
    {
        Action<string> callback = name => _events.Add($"called {name}");
        var all = new Parameters { [AnimationParameters.ClipEndedCallback] = callback };
        foreach (var (key, value) in more) all[key] = value;
        return all;
    }

    void IObserver.OnNotify(ISubject subject, object? args)
    {
        if (args is not Notification notification) return;
        Assert.Same(_toy.Object, notification.Args[0]);
        var change = notification.Key == KestryAnimator.OnPlayAnimation ? "begins"
            : notification.Key == KestryAnimator.OnAnimationEnded ? "ends"
            : "is destroyed in";
        _events.Add($"{change} {notification.Args[1]}");
    }

    private void Expect(params string[] lines)
    {
        Assert.Equal(lines, _events);
        _events.Clear();
    }

    public void Dispose() => _play.Dispose();

    // ---- Queue ----

    [Theory]
    [InlineData(WrapMode.Once, "begins X, called X, ends X, begins Y, ends Y", 1)]
    [InlineData(WrapMode.ClampForever, "begins X, called X, ends X", 1)]
    [InlineData(WrapMode.Loop, "begins X, called X, ends X, begins Y, ends Y", 1)]
    public void Queued_animation_starts_when_the_current_one_has_ended(WrapMode mode, string expected, float height)
    {
        Begin();
        _toy.Play("X", WithCallback((AnimationParameters.WrapMode, mode)));
        _toy.Play("Y", new() { [AnimationParameters.Queue] = true });
        _play.StepFor(2);
        Assert.Equal(expected, string.Join(", ", _events));
        Assert.False(_toy.IsPlaying());
        Assert.Equal(height, _lid.LocalPosition.Y, 0.01f);
    }

    [Fact]
    public void Looping_animation_reports_its_end_only_when_another_one_follows()
    {
        Begin();
        _toy.Play("X", WithCallback((AnimationParameters.WrapMode, WrapMode.Loop)));
        _play.StepFor(1.75f);
        Assert.InRange(_lid.LocalPosition.Y, 0.3f, 0.7f);
        Expect("begins X");
        _toy.Play("Y", new() { [AnimationParameters.Queue] = true });
        _play.StepFor(0.5f);
        Expect("called X", "ends X", "begins Y");
    }

    [Fact]
    public void Ping_pong_animation_reverses_and_the_next_one_starts_forwards()
    {
        Begin();
        _toy.Play("X", new() { [AnimationParameters.WrapMode] = WrapMode.PingPong });
        _play.StepFor(0.5f);
        float high = _lid.LocalPosition.Y;
        _play.StepFor(0.3f);
        Assert.True(high > 0.9f && _lid.LocalPosition.Y < high - 0.3f && _toy.Speed < 0);
        _play.StepFor(0.5f);
        // Reversed again at the start of the clip, so the lid is rising.
        Assert.InRange(_lid.LocalPosition.Y, 0.3f, 0.9f);
        _play.StepUntil(() => _toy.Speed < 0);
        _toy.Play("Y");
        _play.StepFor(1);
        Assert.Equal(1, _lid.LocalPosition.Y, 0.01f);
        Expect("begins X", "ends X", "begins Y", "ends Y");
    }

    // ---- Idle animations ----

    [Theory, InlineData(false), InlineData(true)]
    public void Idle_animations_take_turns_until_another_one_is_queued(bool byName)
    {
        if (byName)
        {
            _toy.SetIdleAnimations(["A", "Unknown", "B"]);
            _toy.PlayAutomatically = true;
            _toy.Object.SetActive(true);
            _play.Step();
        }
        else Begin("A", "Unknown", "B");
        _play.StepFor(1.1f);
        Expect("begins A", "ends A", "begins B", "ends B", "begins A");

        _toy.Play("X", new() { [AnimationParameters.Queue] = true });
        _toy.Play("Y", new() { [AnimationParameters.Queue] = true });
        Expect("ends A", "begins X");
        _toy.Play("Xy");                                    // has no effect, because there is no such animation
        Assert.Equal("\"Toy\" has no animation \"Xy\" (is \"X\" meant?); the call is ignored", _play.LogLines[^1]);
        _play.StepFor(1.2f);
        Expect("ends X", "begins Y", "ends Y", "begins B");
    }

    [Fact]
    public void Queued_animation_starts_even_if_the_end_callback_throws()
    {
        _play.ExpectErrors();
        Begin();
        Action<string> fail = static _ => throw new InvalidOperationException("on purpose");
        _toy.Play("X", new() { [AnimationParameters.ClipEndedCallback] = fail });
        _toy.Play("Y", new() { [AnimationParameters.Queue] = true });
        _play.StepFor(2);
        Expect("begins X", "ends X", "begins Y", "ends Y");
    }

    // ---- Callbacks that start another animation ----

    [Fact]
    public void Animation_started_by_an_end_callback_is_played_before_idle_animations()
    {
        Begin("A");
        Action<string> playNext = _ => _toy.Play("Y", WithCallback());
        _toy.Play("X", new() { [AnimationParameters.ClipEndedCallback] = playNext });
        _events.Clear();
        _play.StepFor(0.6f);
        Expect("ends X", "begins Y");
        _play.StepFor(0.5f);
        Expect("called Y", "ends Y", "begins A");
    }

    [Fact]
    public void Play_also_interrupts_an_animation_started_by_the_end_callback()
    {
        Begin();
        _toy.Play("X", new() { [AnimationParameters.ClipEndedCallback] = (Action<string>)(_ => _toy.Play("Z")) });
        _play.StepFor(0.2f);
        _toy.Play("Y");
        Assert.Equal("Y", _toy.CurrentAnimation);
        _play.StepFor(1);
        Expect("begins X", "begins Z", "ends X", "ends Z", "begins Y", "ends Y");
    }

    [Fact]
    public void Clip_that_ends_while_fading_out_does_not_end_the_next_animation()
    {
        Begin();
        _toy.Play("X", WithCallback());
        _play.StepFor(0.45f);
        _toy.Play("Y");                                     // X reaches its end during the transition to Y
        _play.StepFor(0.3f);
        Assert.True(_toy.IsPlaying());
        Expect("begins X", "called X", "ends X", "begins Y");
        _toy.Play("Y", WithCallback((AnimationParameters.Crossfade, true), (AnimationParameters.CrossfadeDuration, 0.3f)));
        _play.StepFor(0.4f);
        Expect("ends Y", "begins Y");
        _play.StepFor(0.3f);
        Expect("called Y", "ends Y");
    }

    // ---- Speed, stop ----

    [Fact]
    public void Speed_also_applies_to_the_following_animations()
    {
        Begin();
        _toy.Play("X", new() { [AnimationParameters.Speed] = 2f });
        _play.StepFor(0.3f);
        _toy.Play("Y");
        _play.StepFor(0.35f);
        Assert.Equal(2, _toy.Speed);
        Expect("begins X", "ends X", "begins Y", "ends Y");
    }

    [Fact]
    public void Stopping_clears_the_queue_unless_ClearQueue_is_false()
    {
        Begin();
        _toy.Play("X", WithCallback());
        _toy.Play("Y", new() { [AnimationParameters.Queue] = true });
        _play.StepFor(0.2f);
        _toy.Stop(new() { [AnimationParameters.ClearQueue] = false });
        float height = _lid.LocalPosition.Y;
        _play.StepFor(1);
        Assert.Equal(height, _lid.LocalPosition.Y);
        _toy.Play("Z", new() { [AnimationParameters.ClearQueue] = false });
        _play.StepFor(0.6f);
        Expect("begins X", "ends X", "begins Z", "ends Z", "begins Y");
        _toy.Object.SetActive(false);
        Expect("ends Y");
        Objects.DestroyNow(_toy.Object);
        Expect("is destroyed in Y");
    }

    [Fact]
    public void Copied_animator_works_after_the_original_was_destroyed()
    {
        Begin();
        var copy = Objects.Copy(_toy);
        Objects.DestroyNow(_toy.Object);
        copy.Play("X");
        _play.StepFor(0.3f);
        Assert.InRange(copy.Transform.Child(0).Child(0).LocalPosition.Y, 0.3f, 0.9f);
    }

    // ---- Clips that are added at runtime ----

    [Fact]
    public void Clips_added_at_runtime_need_a_free_placeholder_in_the_controller()
    {
        Begin();
        var clips = Enumerable.Range(0, 4).Select(i => Clip($"New{i}", 0.2f + i)).ToArray();
        foreach (var clip in clips) _toy.AddAnimationClip(clip);
        Assert.Contains(_play.LogLines, line => line.StartsWith("All runtime AnimationClip slots are full (>= 3).", StringComparison.Ordinal));
        Assert.False(_toy.HasAnimation("New3"));
        Assert.Throws<ArgumentException>(() => _toy.AddAnimationClip(clips[0]));

        _toy.RemoveAnimationClip("New0");
        _toy.PlayAnimationClip(clips[3], WithCallback());
        Assert.Equal("Custom000", _toy.CurrentAnimation);
        _play.StepFor(3);
        Assert.True(_toy.IsPlaying() && _toy.IsPlaying("New3"));
        Assert.Equal(clips[3], _toy.GetAnimationClip("New3"));
        _play.StepFor(0.3f);
        Expect("begins Custom000", "called Custom000", "ends Custom000");
        _toy.PlayAnimationClip(clips[1], new() { [AnimationParameters.WrapMode] = WrapMode.Loop });
        _play.StepFor(2);
        Assert.True(_toy.IsPlaying("New1"));
        Assert.DoesNotContain(_play.LogLines, static line => line.Contains("has no parameter"));
    }

    [Fact]
    public void Removing_the_current_clip_does_not_block_the_next_animation()
    {
        Begin("A");
        _toy.PlayAnimationClip(Clip("New", 2));
        _play.StepFor(0.3f);
        _toy.RemoveAnimationClip("New");
        _play.StepFor(1.1f);
        Assert.Equal("A", _toy.CurrentAnimation);
    }

    [Fact]
    public void Runtime_clip_without_a_free_placeholder_does_not_interrupt_the_idle_animation()
    {
        Begin("A");
        _toy.AddAnimationClip(Clip("Old"));
        _toy.SetAnimationController(new Controller { Name = "Other", PlaysByName = true, Clips = [Clip("A")] });
        _toy.PlayAnimationClip(Clip("New"));
        _toy.Play("Old");
        _play.StepFor(1);
        Assert.Equal("A", _toy.CurrentAnimation);
    }

    [Fact]
    public void Missing_controller_is_logged_and_nothing_is_played()
    {
        _play.ExpectErrors();
        var bare = Objects.New("Bare").Add<KestryAnimator>();
        bare.Play("X");
        Assert.Contains("There are no AnimationControllers on Bare", _play.LogLines);
        Assert.Null(bare.GetAnimationClips());
        Assert.True(bare.IsRuntimeControllerNull && bare.IsRootActive && !bare.IsPlaying());
    }

    [Fact]
    public void ToggleRoot_hides_a_root_that_was_added_or_replaced_later()
    {
        Begin();
        Objects.DestroyNow(_toy.Transform.Find("Root")!.Object);
        Assert.True(_toy.IsRootActive);
        var root = Objects.New("root", _toy.Transform);
        _toy.ToggleRoot(false);
        Assert.False(root.ActiveSelf || _toy.IsRootActive);

        // When a scene ends, a component may show the root again after the toy was destroyed.
        Objects.DestroyNow(_toy.Object);
        _toy.ToggleRoot(true);
        Assert.True(_toy.IsRootActive);
    }
}
