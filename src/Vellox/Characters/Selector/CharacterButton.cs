using Kestry.Characters;
using Kestry.Collections;
using Kestry.Core;
using Kestry.UI;

namespace Kestry.Vellox.Characters.UI;

/// <summary>A button with the face of a player character.</summary>
public sealed class CharacterButton : UIElementBehaviour
{
    private const float PulseSize = 1.075f;

    [Authored] private KUIButton? _button = null;
    [Authored] private string _characterID = "";
    [Authored] private SceneObject? _highlighterVisual = null;
    private Sequence? _pulseSequence;

    public event Action<CharacterButton>? Selected;

    public string CharacterID { get => _characterID; set => _characterID = value; }

    protected override void OnFieldsRestored() => _button ??= Get<KUIButton>();

    protected override void OnEnabled()
    {
        base.OnEnabled();
        _pulseSequence ??= CreatePulse();
        if (_button != null) _button.Released += OnButtonClicked;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (_button is not null) _button.Released -= OnButtonClicked;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _pulseSequence?.Kill();
    }

    private Sequence CreatePulse()
    {
        var pulse = new Sequence();
        pulse.Append(Transform.ScaleTo(new Vector3(PulseSize, PulseSize, 1), 1).Ease(Ease.InSine));
        pulse.Append(Transform.ScaleTo(Vector3.One, 1).Ease(Ease.InSine));
        pulse.Loops(-1).Pause();
        return pulse;
    }

    public void SetHighlighted(bool isHighlighted)
    {
        if (_highlighterVisual != null) _highlighterVisual.SetActive(isHighlighted);
        // Only reset the scale when a pulse starts or ends. At other times, the button may be hidden with a scale of 0,
        // and only its show animation may change this scale.
        if (_pulseSequence is not { } pulse || !isHighlighted && !pulse.IsPlaying) return;
        SetScale(1);
        if (isHighlighted) pulse.Restart();
        else pulse.Pause();
    }

    internal void SetScale(float scale) => Transform.LocalScale = new(scale);

    public void OnButtonClicked(IKUIButton button) => Guard.Raise(Selected, this);
}

/// <summary>Sorts the button of the active character first, and the others in a fixed order.</summary>
public sealed class CharacterButtonComparer : IComparer<CharacterButton>
{
    private readonly List<string> _characterOrder = ["Tansy", "Garrow", "Wrenna", "Brisa", "Coralie"];
    private readonly PredicateComparer<CharacterButton> _comparer = new(IsOfActiveCharacter);

    public int Compare(CharacterButton? x, CharacterButton? y)
    {
        int order = _comparer.Compare(x, y);
        return order != 0 || ReferenceEquals(x, y) ? order : OrderOf(x!).CompareTo(OrderOf(y!));
    }

    private static bool IsOfActiveCharacter(CharacterButton button) =>
        button.CharacterID == CoreServices.Get<ICharactersService>()?.ActiveCharacter?.ID;

    private int OrderOf(CharacterButton button) =>
        _characterOrder.IndexOf(button.CharacterID) is >= 0 and var index ? index : int.MaxValue;
}
