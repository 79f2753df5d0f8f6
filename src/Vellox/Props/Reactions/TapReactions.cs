using Kestry.Animations;
using Kestry.Audio;
using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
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
    }

    /// <summary>Plays a sound when the prop is tapped.</summary>
    /// <remarks>
    /// With <c>_toggleAudio</c>, the sound loops until the next tap. With <c>_pausesMusic</c>, it also ends when the
    /// player character has walked away.
    /// </remarks>
    public sealed class TapPropAudio : TapReaction
    {
        /// <summary>Metres between the prop and the player character.</summary>
        private const float MaxMusicDistance = 10;

        [Authored] private bool _toggleAudio = false;
        /// <summary>If true, the music pauses while the sound loops.</summary>
        /// <remarks>For sounds that are music themselves. Not used without <c>_toggleAudio</c>.</remarks>
        [Authored] private bool _pausesMusic = false;
        [Authored] private AudioClip? _audioClip = null;
        private PropLoop? _loop;

        /// <summary>True while the looping sound plays. A quest that begins also ends it, without a tap.</summary>
        public bool IsLooping => _loop is { IsPlaying: true };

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
                if (_pausesMusic) StartTask(PauseMusic(_loop));
            }
        }

        private IEnumerator PauseMusic(PropLoop loop)
        {
            while (loop.IsPlaying)
            {
                if (HasPlayerLeft) loop.Stop(fadeOut: true);
                // Parents can switch off the sound effects, but not the music.
                if (loop.IsAudible) AudioPause.Request(this, Sounds.Music);
                else AudioPause.Release(this);
                yield return null;
            }
            AudioPause.Release(this);
        }

        private bool HasPlayerLeft => CharacterUtilities.ActiveCharacter?.SceneObject is { } character
            && Vector3.Distance(character.Transform.Position, Transform.Position) > MaxMusicDistance;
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
    public sealed class TapPropAnimation : TapReaction, IPropAnimator
    {
        [Authored] private KestryAnimator? _animator = null;
        [Authored] private string _tapAnimation = "";

        protected override void OnDisabled()
        {
            base.OnDisabled();
            StopAnimation();
        }

        protected override void OnTapped(Prop prop)
        {
            if (_animator != null && !(_animator.IsPlaying() && _animator.CurrentAnimation == _tapAnimation))
                PlayAnimation();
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

    /// <summary>Moves a prop and emits particles as long as its looping sound plays.</summary>
    /// <remarks>
    /// This component has no state of its own, but compares the animation and the particles with the sound. So they
    /// can't differ, whatever has started or ended the sound.
    /// </remarks>
    public sealed class LoopingSoundAnimation : Component
    {
        [Authored] private TapPropAudio? _sound = null;
        [Authored] private KestryAnimator? _animator = null;
        [Authored] private string _animation = "";
        [Authored] private ParticleSystem? _particles = null;

        protected override void Update()
        {
            bool isLooping = _sound != null && _sound.IsLooping;
            bool isAnimated = _animator != null && _animator.CurrentAnimation == _animation;
            if (_animator != null && isLooping != isAnimated) Animate(_animator, isLooping);
            if (_particles == null || isLooping == _particles.IsEmitting) return;
            if (isLooping) _particles.Play();
            else _particles.Stop();
        }

        private void Animate(KestryAnimator animator, bool isLooping)
        {
            if (isLooping) animator.Play(_animation, new() { [AnimationParameters.WrapMode] = WrapMode.Loop });
            else if (animator.DefaultAnimations is [{ } idle, ..])
                animator.Play(idle.Name, new() { [AnimationParameters.Crossfade] = true });
        }
    }
}
