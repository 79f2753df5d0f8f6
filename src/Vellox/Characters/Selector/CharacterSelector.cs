using Kestry.Characters;
using Kestry.Core;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Characters.UI;

public interface ICharacterSelector
{
    /// <summary>With the character's id, also when that one is played already or another one is still on the way.</summary>
    event Action<ICharacterSelector, string>? ElementSelected;
    void Collapse();
    void Expand();
    void Sort();
}

/// <summary>
/// The faces of the friends: that of whom the child plays, and behind it all the others. As long as nobody is played, all are there to choose from.
/// </summary>
public class CharacterSelector : Component, ICharacterSelector, IUIElement
{
    public const string ElementID = "CharacterSelector";
    private const float ButtonHideScaleDelay = 0.2f;
    /// <summary>Seconds between the hops of those who wait to be chosen, from one to the next, and of one; and how high.</summary>
    private const float HopPause = 3.5f, HopSpacing = 0.14f, HopDuration = 0.4f, HopHeight = 26;
    /// <summary>Seconds until somebody has seen that the faces have changed places.</summary>
    private const double Glance = 0.5;

    /// <summary>The first one is the first on the screen.</summary>
    [Authored] private List<CharacterButton> _buttons = [];
    /// <summary>Seconds from one button to the next.</summary>
    [Authored] private float _buttonTransitionSpacing = 0;
    /// <summary>All around the open tray; a touch there closes it.</summary>
    [Authored] private SceneObject? _closeArea = null;
    /// <summary>Behind the faces while the child has yet to choose; a touch there that no thing has taken makes them hop.</summary>
    [Authored] private SceneObject? _fadeBackground = null;
    [Authored] private Panel? _panel = null;
    /// <summary>Behind the faces, and not to be seen: whoever taps on two of them does not mean what lies behind the second one, which has just gone.</summary>
    [Authored] private Image? _places = null;

    private readonly CharacterButtonComparer _buttonComparer = new();
    private readonly CharacterActivator _characterActivator = new();
    private Sequence? _buttonTransitionSequence, _hops;
    private float _untilHop = 1;
    private double _seenFrom;
    private bool _isInService, _characterCurrentlyActivating;
    private Action<ICharacter>? _whenThere;

    public virtual event Action<ICharacterSelector, string>? ElementSelected;
    public virtual event Action<IHideable>? Hidden;
    public virtual event Action<IShowable>? Shown;
    /// <summary>The child touches the ground, and nobody is there who could go.</summary>
    public event Action? TouchedWithoutCharacter;
    public event Action? Collapsed;
    public event Action? Expanded;

    public virtual string ID => ElementID;
    public bool IsHidden { get; private set; }
    public bool IsExpanded { get; private set; }

    /// <summary>That of the place where the child is.</summary>
    public static CharacterSelector? Current => CoreServices.Get<IUIService>()?.Get(ElementID) as CharacterSelector;

    private static ICharacter? ActiveCharacter => CoreServices.Get<ICharactersService>()?.ActiveCharacter;

    // ---- Life ----

    protected override void OnWake()
    {
        IsHidden = false;
        Sort();
    }

    protected override void OnEnabled()
    {
        foreach (var button in _buttons) button.Selected += OnButtonSelected;
        if (_fadeBackground?.Get<UIButton>() is { } ground) ground.ButtonDownResponse += OnGroundTouched;
        if (_panel != null)
        {
            _panel.Hidden += OnPanelHidden;
            _panel.Shown += OnPanelShown;
        }
        if (CoreServices.Get<ICharactersService>() is { } characters)
        {
            characters.CharacterActivated += OnCharacterActivated;
            characters.CharacterDeactivated += OnCharacterDeactivated;
        }
        ShowWhoIsPlayed();
    }

    protected override void OnDisabled()
    {
        _hops?.Kill(complete: true);
        _buttonTransitionSequence?.Kill();
        _buttonTransitionSequence = null;
        foreach (var button in _buttons) button.Selected -= OnButtonSelected;
        if (_fadeBackground?.Get<UIButton>() is { } ground) ground.ButtonDownResponse -= OnGroundTouched;
        if (_panel is not null)
        {
            _panel.Hidden -= OnPanelHidden;
            _panel.Shown -= OnPanelShown;
        }
        if (CoreServices.Get<ICharactersService>() is { } characters)
        {
            characters.CharacterActivated -= OnCharacterActivated;
            characters.CharacterDeactivated -= OnCharacterDeactivated;
        }
        if (_isInService) CoreServices.Get<IUIService>()?.Remove(this);
        _isInService = false;
        EndActivation();
    }

    protected override void Update()
    {
        if (_places != null) _places.Enabled = Clock.UnscaledTime < _seenFrom;
        if (ActiveCharacter is null && (_untilHop -= Clock.Delta) <= 0) Hop();
        if (_isInService || CoreServices.Get<IUIService>() is not { } service) return;
        service.Add(this);
        _isInService = true;
    }

    /// <summary>At once. Somebody else may be played since this was last on.</summary>
    private void ShowWhoIsPlayed()
    {
        Sort();
        var active = ActiveCharacter;
        if (_fadeBackground != null) _fadeBackground.SetActive(active is null);
        if (active is null)
        {
            foreach (var button in _buttons) button.SetHighlighted(true);
            return;
        }
        if (IsExpanded) Collapse();
        _buttonTransitionSequence?.Kill();
        _buttonTransitionSequence = null;
        SetScales();
    }

    private void SetScales()
    {
        for (int i = 0; i < _buttons.Count; i++) _buttons[i].SetScale(i == 0 ? 1 : 0);
    }

    // ---- Open and closed ----

    public virtual void Sort()
    {
        _buttons.Sort(_buttonComparer);
        for (int i = 0; i < _buttons.Count; i++) _buttons[i].Transform.SiblingIndex = i;
        // At once: a face that grew at its old place would take the very tap by which its friend was chosen in the world behind it.
        if (_buttons is [{ Transform.Parent: LayoutRect faces }, ..]) Layout.RebuildNow(faces);
    }

    public virtual void Expand()
    {
        if (IsExpanded) return;
        IsExpanded = true;
        var sequence = BeginTransition();
        for (int i = 1; i < _buttons.Count; i++) sequence.AppendInterval(_buttonTransitionSpacing).AppendCallback(_buttons[i].Show);
        // With the first face, not at once: the finger that has opened the tray would close it when it is lifted.
        sequence.InsertCallback(_buttonTransitionSpacing, () => _closeArea?.SetActive(true)).OnComplete(() => _buttonTransitionSequence = null);
        ActiveCharacter?.GetCachedComponent<CharacterHighlighter>()?.Show();
        Guard.Raise(Expanded);
    }

    public virtual void Collapse()
    {
        if (!IsExpanded) return;
        IsExpanded = false;
        _closeArea?.SetActive(false);
        foreach (var button in _buttons) button.SetHighlighted(false);
        var sequence = BeginTransition();
        for (int i = _buttons.Count - 1; i > 0; i--) sequence.AppendInterval(_buttonTransitionSpacing).AppendCallback(_buttons[i].Hide);
        sequence.AppendInterval(ButtonHideScaleDelay).OnComplete(() =>
        {
            _buttons[0].SetScale(1);
            _buttonTransitionSequence = null;
        });
        ActiveCharacter?.GetCachedComponent<CharacterHighlighter>()?.Hide();
        Guard.Raise(Collapsed);
    }

    private Sequence BeginTransition()
    {
        _buttonTransitionSequence?.Kill();
        return _buttonTransitionSequence = new();
    }

    /// <summary>One of them beckons.</summary>
    public void ExpandHighlightingCharacter(string characterId)
    {
        foreach (var button in _buttons) button.SetHighlighted(button.CharacterID == characterId);
        Expand();
    }

    /// <summary>One after the other, as long as none of them is chosen.</summary>
    public void Hop()
    {
        if (ActiveCharacter is not null || _hops is { IsAlive: true }) return;
        _untilHop = HopPause;
        _hops = new();
        for (int i = 0; i < _buttons.Count; i++) _hops.Insert(i * HopSpacing, _buttons[i].Transform.JumpLocalTo(_buttons[i].Transform.LocalPosition, HopHeight, 1, HopDuration));
    }

    private void OnGroundTouched()
    {
        if (_characterCurrentlyActivating) return;           // she is on her way
        Hop();
        Guard.Raise(TouchedWithoutCharacter);
    }

    /// <summary>Whoever has opened it with two taps, or with the whole hand, wants to see the others; and so does who is there before their faces.</summary>
    public void OnCloseTouched()
    {
        if (ActiveCharacter is not null && _buttonTransitionSequence is null) TapDebounce.Once(_buttons[0], Collapse);
    }

    // ---- A choice ----

    private void OnButtonSelected(CharacterButton button)
    {
        if (ActiveCharacter is not null && ReferenceEquals(button, _buttons[0])) TapDebounce.Once(button, IsExpanded ? Collapse : Expand);
        // On the way out all of them pass under the fingers; and the tray may open again at once, to show who can help.
        else if (ActiveCharacter is null || IsExpanded && Clock.UnscaledTime >= _seenFrom) TapDebounce.Once(button, () => Choose(button.CharacterID));
    }

    private void Choose(string characterId)
    {
        if (characterId.Length > 0) Call(characterId);
        Guard.Raise(ElementSelected, this, characterId);
    }

    /// <summary>From wherever they are called, friends come one at a time: whoever is called while another one is on her way stays away.</summary>
    public void Call(string characterId, Action<ICharacter>? whenThere = null)
    {
        if (_characterCurrentlyActivating) return;
        (_characterCurrentlyActivating, _whenThere) = (true, whenThere);
        _characterActivator.ActivationCompleted += OnActivationCompleted;
        _characterActivator.ActivationFailed += OnActivationFailed;
        _characterActivator.ActivateCharacter(characterId);
    }

    private void OnActivationCompleted(ICharacter character)
    {
        EndActivation();
        Guard.Raise(_whenThere, character);
    }

    /// <summary>Then the next choice counts.</summary>
    private void OnActivationFailed(string id) => EndActivation();

    private void EndActivation()
    {
        _characterActivator.ActivationCompleted -= OnActivationCompleted;
        _characterActivator.ActivationFailed -= OnActivationFailed;
        _characterCurrentlyActivating = false;
    }

    private void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        _hops?.Kill(complete: true);
        Sort();
        _seenFrom = Clock.UnscaledTime + Glance;
        if (_fadeBackground != null) _fadeBackground.SetActive(false);
        if (IsExpanded)
        {
            Collapse();
            return;
        }
        foreach (var button in _buttons) button.SetHighlighted(false);
        SetScales();
    }

    private void OnCharacterDeactivated(ICharactersService characters, ICharacter character) => character.GetCachedComponent<CharacterHighlighter>()?.Hide();

    // ---- As a whole ----

    public virtual void Hide()
    {
        if (!IsHidden && _panel != null) _panel.Hide();
        IsHidden = true;
    }

    public virtual void Show()
    {
        if (IsHidden && _panel != null) _panel.Show();
        IsHidden = false;
    }

    private void OnPanelHidden(IHideable panel) => Guard.Raise(Hidden, this);
    private void OnPanelShown(IShowable panel) => Guard.Raise(Shown, this);
}
