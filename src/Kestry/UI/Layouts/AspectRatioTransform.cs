using Kestry.Cameras;
using Kestry.Types;

namespace Kestry.UI;

/// <summary>
/// Shows and hides objects depending on the aspect ratio of the screen, and moves, rotates and scales them.
/// </summary>
/// <remarks>Positions, rotations and sizes are defined for two aspect ratios, and interpolated between these.</remarks>
public class AspectRatioTransform : Component
{
    public const int AspectPrecision = 1000;

    public enum ClampMode { AllAspects, ClampToRange, ClampToMinOnly, ClampToMaxOnly }

    [Authored] private bool _rescaleOnAwake = true;
    [Authored] private List<Transformer> _transformers = [];
    private int _previousAspectRatio;

    protected override void OnWake()
    {
        // Creates the camera manager, which raises OnOrthograpicCameraSizeChanged.
        CameraManager.Init();
        CameraManager.OnOrthograpicCameraSizeChanged += RescaleIfAspectChanged;
        if (_rescaleOnAwake) Rescale();
    }

    protected override void OnDestroyed() => CameraManager.OnOrthograpicCameraSizeChanged -= RescaleIfAspectChanged;

    public void Rescale()
    {
        if (_transformers.Count == 0) return;
        _previousAspectRatio = ToThousandths(ScreenUtility.Aspect);
        foreach (var transformer in _transformers) transformer.Apply(_previousAspectRatio);
    }

    /// <summary>
    /// Does nothing until <see cref="Rescale"/> has been called once. If <c>_rescaleOnAwake</c> is false, other code
    /// has to make the first call of Rescale.
    /// </summary>
    private void RescaleIfAspectChanged()
    {
        if (_previousAspectRatio != 0 && ToThousandths(ScreenUtility.Aspect) != _previousAspectRatio) Rescale();
    }

    /// <summary>Converts an aspect ratio to an integer, so that equal ratios can be recognized.</summary>
    private static int ToThousandths(float ratio) => (int)MathF.Floor(ratio * AspectPrecision);

    [Known]
    public sealed class Transformer
    {
        [Authored] private Vector2 _aspectMin = new(4, 3), _aspectMax = new(16, 9);
        [Authored] private ClampMode _clampMode = ClampMode.ClampToRange;
        [Authored] private List<Activator> _activators = [];
        [Authored] private List<Transformable> _transformables = [];

        public void Apply(int currentAspect)
        {
            int min = ToThousandths(_aspectMin.X / _aspectMin.Y), max = ToThousandths(_aspectMax.X / _aspectMax.Y);
            bool isInRange = _clampMode switch
            {
                ClampMode.AllAspects => true,
                // Applies to the minimum ratio and all larger ones. But if the minimum equals the maximum, it only
                // applies to larger ratios.
                ClampMode.ClampToMinOnly => currentAspect >= min && (currentAspect < max || currentAspect > min),
                ClampMode.ClampToMaxOnly => currentAspect >= min && currentAspect < max || currentAspect >= max,
                _ => currentAspect >= min && currentAspect < max
            };
            if (!isInRange) return;
            foreach (var activator in _activators) activator.Apply();
            ApplyTransformables(min == max ? 0 : Math.Clamp((currentAspect - min) / (float)(max - min), 0, 1));
        }

        public void ApplyTransformables(float ratio)
        {
            foreach (var transformable in _transformables) transformable.Apply(ratio);
        }
    }

    [Known]
    public sealed class Activator
    {
        [Authored] private SceneObject?[] _roots = [];
        [Authored] private bool _isActive = true;

        public void Apply()
        {
            foreach (var root in _roots)
                if (root != null) root.SetActive(_isActive);
        }
    }

    [Known]
    public sealed class Transformable
    {
        [Authored] private Transform?[] _roots = [];
        [Authored] private bool _scale = false;
        [Authored] private MinMaxFloat _scaleRange = new(1, 1);
        [Authored] private bool _splitAxes = false;
        [Authored] private Vector3 _scaleMin = Vector3.One, _scaleMax = Vector3.One;
        [Authored] private bool _reposition = false;
        [Authored] private Vector3 _localPositionMin = default, _localPositionMax = default;
        [Authored] private bool _rotate = false;
        [Authored] private Vector3 _localRotationMin = default, _localRotationMax = default;

        public void Apply(float ratio)
        {
            foreach (var root in _roots)
            {
                if (root == null) continue;
                if (_scale) root.LocalScale = new Vector3(_scaleRange.Lerp(ratio));
                else if (_splitAxes) root.LocalScale = Vector3.Lerp(_scaleMin, _scaleMax, ratio);
                if (_reposition) root.LocalPosition = Vector3.Lerp(_localPositionMin, _localPositionMax, ratio);
                if (_rotate) root.LocalEuler = Vector3.Lerp(_localRotationMin, _localRotationMax, ratio);
            }
        }
    }
}
