using Kestry.Audio;
using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>
/// Shows and hides the parts of the age gate's view. There is a layout for each kind of answer button: digits, shapes,
/// and T-shirts.
/// </summary>
/// <remarks>Shapes and T-shirts can be shown together with an image of the app that the age gate leads to.</remarks>
public sealed class AgeGateViewUi : Component, IAgeGateViewUi
{
    // Vertical anchors of the panel in layouts with a single row of buttons.
    private const float SmallPanelTop = 0.84f, SmallPanelBottom = 0.16f;
    private const string GrayscaleBaseColor = "_GrayscaleBaseColor";

    private static readonly Vector3 s_failPunch = new(30, 0, 0);
    private static readonly Vector2 s_closeButtonOverImage = new(-25, -25);

    [Authored] private KUIButton? _closeButton = null, _fullScreenCloseButton = null, _exitGateBackButton = null;
    [Authored] private LayoutRect? _closeButtonGraphic = null;
    [Authored] private KUIText? _leavingAppDisclaimerText = null;
    [Authored] private SceneObject? _challengeMessage = null, _titleText = null;
    [Authored] private KUIImage? _topSectionBackground = null, _titleBackground = null;
    [Authored] private SceneObject? _challengePromptText = null, _userInputField = null, _inputLayout = null;
    [Authored] private SceneObject? _keypadNumbers = null, _keypadShapes = null, _keypadTShirt = null, _exitGateContent = null;
    [Authored] private LayoutRect? _background = null;
    [Authored] private KUIGrayscaleImage? _backgroundGrayscaleImage = null, _keypadBackground = null;
    [Authored] private LayoutGroup? _rightTextVerticalLayout = null;
    [Authored] private AgeGateKeypad? _keypad = null;
    [Authored] private AgeGateLabels? _labels = null;
    [Authored] private KUIImage? _appImage = null, _exitGateAppImage = null;
    [Authored] private ExitGateTitleText? _exitGateTitle = null;
    [Authored] private SceneObject? _exitGateESRBLogo = null;
    [Authored] private ChallengePromptDebugUI? _debugPromptText = null;
    [Authored] private AudioClip? _exitGateFailSound = null;

    private (Vector2 Min, Vector2 Max) _defaultAnchors;
    private Tween? _failFeedback;

    public Action? CloseButtonAction { get; set; }
    public SceneObject? ChallengePromptText => _challengePromptText;
    public ExitGateTitleText? ExitGateTitle => _exitGateTitle;

    public IEnumerable<KUIButton> ShownButtons
    {
        get
        {
            if (_keypad == null) return [];
            var buttons = _keypad.Buttons.OfType<KUIButton>();
            return buttons.Where(static button => button != null && button.Object.ActiveInHierarchy);
        }
    }

    /// <summary>Whether there is a field that shows the player's input and, after each answer, the result.</summary>
    public bool HasInputField => _userInputField != null && _userInputField.ActiveInHierarchy;

    // ---- Visibility ----

    public bool ShowChallengeMessage { get; set => SetActive(_challengeMessage, field = value); } = true;
    public bool ShowCloseButton { get; set => SetActive(ObjectOf(_closeButton), field = value); } = true;
    public bool ShowLeavingAppDisclaimer { get; set => SetActive(NoteObject, field = value); } = true;
    public bool ShowTitle { get; set => SetActive(_titleText, field = value); } = true;
    public bool ShowExitGateESRBLogo { set => SetActive(_exitGateESRBLogo, value); }

    /// <summary>If false, the button ignores taps.</summary>
    /// <remarks>It stays visible, because it may be the background of the view.</remarks>
    public bool FullScreenCloseButtonEnabled
    {
        get;
        set
        {
            field = value;
            if (_fullScreenCloseButton != null) _fullScreenCloseButton.Enabled = value;
        }
    } = true;

    private SceneObject? NoteObject =>
        _leavingAppDisclaimerText != null ? _leavingAppDisclaimerText.Transform.Parent?.Object : null;

    private static SceneObject? ObjectOf(Component? part) => part != null ? part.Object : null;

    private static void SetActive(SceneObject? part, bool isActive)
    {
        if (part != null) part.SetActive(isActive);
    }

    private static void SetVisible(KUIImage? image, bool isShown)
    {
        if (image != null) image.Enabled = isShown;
    }

    // ---- Layouts ----

    /// <summary>
    /// Shows the buttons with digits, and hides those that look like shapes or shirts. Also restores the close button,
    /// the background and the panel height.
    /// </summary>
    public void ShowNumbers()
    {
        SetNumbers(true);
        foreach (var part in (SceneObject?[])[_keypadShapes, _keypadTShirt, _exitGateContent]) SetActive(part, false);
        SetActive(ObjectOf(_closeButton), ShowCloseButton);
        SetActive(ObjectOf(_backgroundGrayscaleImage), true);
        if (_background != null) (_background.AnchorMin, _background.AnchorMax) = _defaultAnchors;
    }

    public void ShowShapes()
    {
        SetNumbers(false);
        SetActive(_keypadShapes, true);
    }

    public void ShowShapesOverImage(AppImage app)
    {
        ShowShapes();
        SetVisible(_titleBackground, false);
        ShowAppImage(_appImage, app);
        // Values far above 1, so that even dark grey parts of the background become white.
        SetBaseColor(_backgroundGrayscaleImage, new(255, 255, 255, 1));
        if (_keypadBackground != null)
        {
            _keypadBackground.Enabled = true;
            if (KUIStyle.Instance?.Style is { } style) SetBaseColor(_keypadBackground, style.GrayscaleColors.BaseColor);
        }
        if (_labels != null)
        {
            if (_labels.TitleText != null) _labels.TitleText.FontStyle = FontStyle.Bold;
            if (_leavingAppDisclaimerText != null && _labels.TopTitleText != null)
                _leavingAppDisclaimerText.Color = _labels.TopTitleText.Color;
        }
        SetActive(NoteObject, true);
        if (_rightTextVerticalLayout != null) _rightTextVerticalLayout.ChildAlignment = Alignment.MiddleCenter;
        if (_closeButtonGraphic != null) _closeButtonGraphic.AnchoredPosition = s_closeButtonOverImage;
    }

    public void ShowShirts()
    {
        SetNumbers(false);
        SetActive(ObjectOf(_backgroundGrayscaleImage), false);
        SetActive(ObjectOf(_closeButton), false);
        SetActive(_keypadTShirt, true);
        SetActive(_exitGateContent, true);
    }

    public void ShowShirtsBesideImage(AppImage app)
    {
        ShowShirts();
        SetVisible(_titleBackground, false);
        ShowAppImage(_exitGateAppImage, app);
        SetActive(NoteObject, false);
    }

    private void SetNumbers(bool areShown)
    {
        foreach (var part in (SceneObject?[])[_challengePromptText, _userInputField, _keypadNumbers, _inputLayout])
            SetActive(part, areShown);
        SetVisible(_topSectionBackground, areShown);
    }

    /// <summary>Reduces the height of the panel, for layouts with a single row of buttons.</summary>
    public void ReducePanelHeight()
    {
        if (_background == null) return;
        _background.AnchorMin = new(_background.AnchorMin.X, SmallPanelBottom);
        _background.AnchorMax = new(_background.AnchorMax.X, SmallPanelTop);
    }

    private static void ShowAppImage(KUIImage? image, AppImage app)
    {
        if (image == null || app.Image == null) return;
        image.SetTexture(app.Image);
        if (image.Material is { } material)
        {
            // Copied, so that other age gates with the same material don't show this image.
            image.Material = material = material.Copy();
            material.Set("_MainTex", app.Image);
            if (app.Mask != null) material.Set("_SrcTex", app.Mask);
        }
        image.Object.SetActive(true);
    }

    private static void SetBaseColor(KUIGrayscaleImage? image, Color color)
    {
        if (image == null || image.Material is not { } material) return;
        image.Material = material = material.Copy();
        KUIStyleResource.SetColor(material, GrayscaleBaseColor, color);
    }

    // ---- Feedback and events ----

    /// <summary>Shakes the gate and plays a sound after a wrong answer.</summary>
    public void DoFailFeedback()
    {
        _failFeedback?.Kill(complete: true);
        _failFeedback = Transform.PunchPosition(s_failPunch, 0.7f, vibrato: 10, elasticity: 0.3f);
        AudioManager.Instance.PlaySFX(_exitGateFailSound);
    }

    public void ShowQuestion(AgeGateChallenge challenge)
    {
        if (_debugPromptText != null) _debugPromptText.SetDebugDisplay(challenge);
        if (_keypad != null) _keypad.LocalizeDigits();
    }

    protected override void OnWake()
    {
        if (_background != null) _defaultAnchors = (_background.AnchorMin, _background.AnchorMax);
    }

    protected override void OnEnabled()
    {
        foreach (var button in (KUIButton?[])[_closeButton, _exitGateBackButton, _fullScreenCloseButton])
            if (button != null) button.Released += OnCloseButtonReleased;
    }

    protected override void OnDisabled()
    {
        foreach (var button in (KUIButton?[])[_closeButton, _exitGateBackButton, _fullScreenCloseButton])
            if (button != null) button.Released -= OnCloseButtonReleased;
    }

    private void OnCloseButtonReleased(IKUIButton button) => Guard.Raise(CloseButtonAction);
}
