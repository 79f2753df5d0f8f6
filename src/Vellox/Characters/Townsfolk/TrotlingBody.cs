using Kestry.Characters;

namespace Kestry.Vellox.Trotlings;

/// <summary>
/// A Trotling's body with interchangeable materials, mane, tail, horn and wings, so that a few models are enough for a
/// whole town.
/// </summary>
/// <remarks>Trotlings are the toy animals that are the characters of the game.</remarks>
public sealed class TrotlingBody : CharacterBody
{
    [Authored] private HornBodyPart? _horn = null;
    [Authored] private ManeBodyPart? _mane = null;
    [Authored] private TailBodyPart? _tail = null;
    [Authored] private WingsBodyPart? _wings = null;
    private readonly List<Animator> _animators = [];

    public bool IsMale { get; set; }

    public override void Apply(CharacterBodySettings settings)
    {
        base.Apply(settings);
        if (settings is not TrotlingBodySettings trotlingSettings) return;
        IsMale = trotlingSettings.IsMale;
        if (Rig.OrNull() is { } rig)
        {
            SetMaterial(rig.Body, trotlingSettings.BodyMaterial);
            SetMaterial(rig.FlankGlyph, trotlingSettings.FlankGlyphMaterial);
            SetMaterial(rig.Eyes, trotlingSettings.EyesMaterial);
        }
        Apply(_horn, trotlingSettings.Horn);
        Apply(_mane, trotlingSettings.Mane);
        Apply(_tail, trotlingSettings.Tail);
        Apply(_wings, trotlingSettings.Wings);
    }

    private static void SetMaterial(Renderer? renderer, Material? material)
    {
        if (renderer != null && material != null) renderer.SharedMaterial = material;
    }

    private void Apply<T, TSettings>(TrotlingBodyPart<T, TSettings>? part, TSettings? settings)
        where T : Component where TSettings : TrotlingBodyPartSettings, new()
    {
        if (part == null || settings is null || settings.Attachment == null) return;
        part.AnimatorAdded -= TryAddAnimator;
        part.AnimatorAdded += TryAddAnimator;
        part.Apply(settings);
    }

    /// <summary>Adds the animator of a part, so that the part is animated together with the body.</summary>
    private void TryAddAnimator(CharacterBodyPart part)
    {
        part.AnimatorAdded -= TryAddAnimator;
        _animators.RemoveAll(static animator => animator == null);  // animators of parts that have been replaced
        if (part.Animator is not { } animator || _animators.Contains(animator)) return;
        _animators.Add(animator);
        Get<ICharacterAnimator>()?.SetBodyPartsAnimators(_animators);
    }

    /// <summary>Returns settings that describe the current appearance.</summary>
    public TrotlingBodySettings CreateSettings()
    {
        var rig = Rig.OrNull();
        return new()
        {
            BodyMaterial = MaterialOf(rig?.Body), FlankGlyphMaterial = MaterialOf(rig?.FlankGlyph), EyesMaterial = MaterialOf(rig?.Eyes),
            Horn = _horn.OrNull()?.CreateSettings(), Mane = _mane.OrNull()?.CreateSettings(),
            Tail = _tail.OrNull()?.CreateSettings(), Wings = _wings.OrNull()?.CreateSettings()
        };
    }

    private static Material? MaterialOf(Renderer? renderer) => renderer.OrNull()?.SharedMaterial;
}
