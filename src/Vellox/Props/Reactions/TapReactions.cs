using Kestry.Animations;
using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Props.Audio;

namespace Kestry.Vellox.Props
{
    /// <summary>Answers when its prop is touched.</summary>
    public abstract class TapReaction : Component
    {
        /// <summary>The one on the same object, unless content names another.</summary>
        [Authored] private Prop? _prop = null;

        protected override void OnFieldsRestored() => _prop ??= Get<Prop>();

        protected override void OnEnabled()
        {
            if (_prop != null) _prop.TouchBegan += OnTapped;
        }

        protected override void OnDisabled()
        {
            if (_prop is not null) _prop.TouchBegan -= OnTapped;
        }

        protected abstract void OnTapped(Prop prop);
    }

    /// <summary>Sounds at a tap. One that toggles sounds until the next one.</summary>
    public sealed class TapPropAudio : TapReaction
    {
        [Authored] private bool _toggleAudio = false;
        [Authored] private AudioClip? _audioClip = null;
        private PropLoop? _loop;

        protected override void OnDisabled()
        {
            base.OnDisabled();
            _loop?.Stop(fadeOut: true);
            if (!_toggleAudio && _audioClip != null) CoreServices.Get<IAudioService>()?.StopSFX(_audioClip);
        }

        protected override void OnTapped(Prop prop)
        {
            if (_toggleAudio) SecondTap.Once(this, Toggle);
            else CoreServices.Get<IAudioService>()?.PlaySFX(_audioClip, isStageSFX: false);
        }

        private void Toggle()
        {
            _loop ??= new(this);
            if (_loop.IsPlaying) _loop.Stop(fadeOut: false);
            else _loop.Start(_audioClip);
        }
    }

    /// <summary>Sparkles at a tap. One that toggles goes on until the next one.</summary>
    public sealed class TapPropParticles : TapReaction
    {
        [Authored] private bool _toggleParticles = false;
        [Authored] private ParticleSystem? _particles = null;
        private bool _isPlaying;

        protected override void OnDisabled()
        {
            base.OnDisabled();
            _isPlaying = false;
            if (_particles != null) _particles.Stop();
        }

        protected override void OnTapped(Prop prop)
        {
            if (_particles == null) return;
            if (_toggleParticles) SecondTap.Once(this, Toggle);
            else _particles.Play();
        }

        private void Toggle()
        {
            _isPlaying = !_isPlaying;
            if (_isPlaying) _particles!.Play();
            else _particles!.Stop();
        }
    }
}

namespace Kestry.Vellox.Props.Animation
{
    public interface IPropAnimator
    {
        void PlayAnimation();
        void StopAnimation();
    }

    /// <summary>Moves at a tap, and to the end before it answers the next one. Nobody taps in vain on what has all but come to rest.</summary>
    public sealed class TapPropAnimation : TapReaction, IPropAnimator
    {
        private const float Settling = 0.25f;                // the last seconds of a movement, in which hardly anything of it is seen

        [Authored] private KestryAnimator? _animator = null;
        [Authored] private string _tapAnimation = "";

        private double _movesUntil;

        protected override void OnDisabled()
        {
            base.OnDisabled();
            StopAnimation();
        }

        protected override void OnTapped(Prop prop)
        {
            if (Clock.Time >= _movesUntil) PlayAnimation();
        }

        public void PlayAnimation()
        {
            if (_animator == null) return;
            _animator.Play(_tapAnimation);
            _movesUntil = Clock.Time + _animator.GetAnimationClipLength(_tapAnimation) - Settling;
        }

        public void StopAnimation()
        {
            _movesUntil = 0;
            if (_animator != null) _animator.Stop();
        }
    }
}
