using Kestry.Animations;
using Kestry.Audio;
using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Props.Audio;

namespace Kestry.Vellox.Props
{
    /// <summary>Base class for components that react when their prop is touched.</summary>
    public abstract class TapReaction : Component
    {
        /// <summary>The prop whose touches cause the reaction.</summary>
        /// <remarks>If none is assigned, the prop on the same object is used.</remarks>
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

        /// <summary>Ends a reaction that would continue until the next tap.</summary>
        internal virtual void SwitchOff() { }
    }

    /// <summary>Plays a sound when the prop is tapped.</summary>
    /// <remarks>With <c>_toggleAudio</c>, the sound loops until the next tap.</remarks>
    public sealed class TapPropAudio : TapReaction
    {
        [Authored] private bool _toggleAudio = false;
        /// <summary>If true, the music pauses while the sound loops.</summary>
        /// <remarks>For sounds that are music themselves. Not used without <c>_toggleAudio</c>.</remarks>
        [Authored] private bool _pausesMusic = false;
        [Authored] private AudioClip? _audioClip = null;
        private PropLoop? _loop;

        protected override void OnDisabled()
        {
            base.OnDisabled();
            _loop?.Stop(fadeOut: true);
            if (_pausesMusic) AudioPause.Release(this);
            if (!_toggleAudio && _audioClip != null) CoreServices.Get<IAudioService>()?.StopSFX(_audioClip);
        }

        protected override void OnTapped(Prop prop)
        {
            if (_toggleAudio) TapDebounce.Once(this, Toggle);
            else CoreServices.Get<IAudioService>()?.PlaySFX(_audioClip, isStageSFX: false);
        }

        private void Toggle()
        {
            _loop ??= new(this);
            if (_loop.IsPlaying) _loop.Stop(fadeOut: false);
            else
            {
                _loop.Start(_audioClip);
                StartTask(Accompany(_loop));
            }
        }

        private IEnumerator Accompany(PropLoop loop)
        {
            if (_pausesMusic) AudioPause.Request(this, Sounds.Music);
            while (loop.IsAudible) yield return null;
            if (_pausesMusic) AudioPause.Release(this);
            // If it was not a tap that has ended the sound, but a quest, the other reactions have to end, too.
            if (!loop.IsPlaying) yield break;
            foreach (var reaction in Object.GetAll<TapReaction>()) reaction.SwitchOff();
        }

        internal override void SwitchOff() => _loop?.Stop(fadeOut: false);
    }

    /// <summary>Plays particles when the prop is tapped.</summary>
    /// <remarks>With <c>_toggleParticles</c>, they continue until the next tap.</remarks>
    public sealed class TapPropParticles : TapReaction
    {
        /// <summary>
        /// Seconds between two bursts. If a child drums on the prop, a dense cloud of particles would flash, which can
        /// cause seizures.
        /// </summary>
        private const float MinInterval = 0.35f;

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
            if (_toggleParticles) TapDebounce.Once(this, Toggle);
            else if (!_particles.IsEmitting || _particles.Time >= MinInterval) _particles.Play();
        }

        private void Toggle()
        {
            _isPlaying = !_isPlaying;
            if (_isPlaying) _particles!.Play();
            else _particles!.Stop();
        }

        internal override void SwitchOff()
        {
            if (_isPlaying) Toggle();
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

    /// <summary>Plays an animation when the prop is tapped, and ignores further taps until it has ended.</summary>
    /// <remarks>With <c>_toggleAnimation</c>, it repeats until the next tap.</remarks>
    public sealed class TapPropAnimation : TapReaction, IPropAnimator
    {
        [Authored] private bool _toggleAnimation = false;
        [Authored] private KestryAnimator? _animator = null;
        [Authored] private string _tapAnimation = "";
        private bool _isRepeating;

        protected override void OnDisabled()
        {
            base.OnDisabled();
            _isRepeating = false;
            StopAnimation();
        }

        protected override void OnTapped(Prop prop)
        {
            if (_animator == null) return;
            if (_toggleAnimation) TapDebounce.Once(this, Toggle);
            else if (!(_animator.IsPlaying() && _animator.CurrentAnimation == _tapAnimation)) PlayAnimation();
        }

        private void Toggle()
        {
            _isRepeating = !_isRepeating;
            if (_isRepeating) _animator!.Play(_tapAnimation, new() { [AnimationParameters.WrapMode] = WrapMode.Loop });
            else if (_animator!.DefaultAnimations is [{ } idle, ..])
                _animator.Play(idle.Name, new() { [AnimationParameters.Crossfade] = true });
        }

        internal override void SwitchOff()
        {
            if (_isRepeating) Toggle();
        }

        public void PlayAnimation()
        {
            if (_animator != null) _animator.Play(_tapAnimation);
        }

        public void StopAnimation()
        {
            if (_animator != null) _animator.Stop();
        }
    }
}
