using Kestry.Animations;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Props.Audio;

namespace Kestry.Vellox.Props
{
    /// <summary>Plays particles and sounds while the player character is near.</summary>
    public sealed class ProximityParticleHotspot : Hotspot
    {
        [Authored] private List<ParticleSystem?> _particleSystems = [];
        [Authored] private bool _hasLoopAudioClip = false;
        [Authored] private AudioClip? _particleAudioClipStart = null, _particleAudioClipLoop = null, _particleAudioClipEnd = null, _particleAudioClipOneShot = null;
        private PropLoop? _loop;
        private bool _isNear;

        /// <remarks>
        /// Also called when the character leaves the inner area of the hotspot, but is still near. The particles and
        /// sounds are already playing then, and must not start again.
        /// </remarks>
        protected override void OnEntered()
        {
            base.OnEntered();
            if (_isNear || !IsActiveAndEnabled) return;
            _isNear = true;
            foreach (var particles in _particleSystems)
                if (particles != null) particles.Play();
            if (_hasLoopAudioClip)
                (_loop ??= new(this)).Start(_particleAudioClipStart, _particleAudioClipLoop, _particleAudioClipEnd);
            else
                CoreServices.Get<IAudioService>()?.PlaySFX(_particleAudioClipOneShot, isStageSFX: false);
        }

        protected override void OnExited()
        {
            base.OnExited();
            End();
        }

        protected override void OnDisabled() => End();

        private void End()
        {
            _isNear = false;
            foreach (var particles in _particleSystems)
                if (particles != null) particles.Stop();
            _loop?.Stop(fadeOut: false);
        }
    }
}

namespace Kestry.Vellox.Props.Animation
{
    /// <summary>Plays an animation while the player character is near.</summary>
    public sealed class ProximityPropAnimation : Hotspot, IPropAnimator
    {
        [Authored] private KestryAnimator? _animator = null;
        [Authored] private string _animation = "";
        [Authored] private bool _loops = false;
        private bool _isNear;

        protected override void OnEntered()
        {
            base.OnEntered();
            if (!_isNear && IsActiveAndEnabled) PlayAnimation();
            _isNear = true;
        }

        protected override void OnExited()
        {
            base.OnExited();
            if (_isNear && _loops) StopAnimation();         // an animation without a loop plays to its end
            _isNear = false;
        }

        public void PlayAnimation()
        {
            if (_animator != null) _animator.Play(_animation, AlwaysAnimatingPropAnimation.Looping(_loops));
        }

        /// <remarks>Returns to the default animation if there is one. Otherwise, the object stops moving.</remarks>
        public void StopAnimation()
        {
            if (_animator == null) return;
            if (_animator.DefaultAnimations.Count == 0) _animator.Stop();
            else if (_animator.IsPlaying(_animation)) _animator.PlayDefaultAnimation();
        }
    }

    /// <summary>Plays an animation as long as this component is enabled.</summary>
    public sealed class AlwaysAnimatingPropAnimation : Component, IPropAnimator
    {
        [Authored] private KestryAnimator? _animator = null;
        [Authored] private string _animation = "";

        protected override void OnEnabled() => PlayAnimation();
        protected override void OnDisabled() => StopAnimation();

        public void PlayAnimation()
        {
            if (_animator != null) _animator.Play(_animation, Looping(true));
        }

        public void StopAnimation()
        {
            if (_animator != null) _animator.Stop();
        }

        internal static Dictionary<AnimationParameters, object?> Looping(bool loops) =>
            loops ? new() { [AnimationParameters.WrapMode] = WrapMode.Loop } : [];
    }
}
