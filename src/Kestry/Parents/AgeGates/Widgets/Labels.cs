using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>The texts of an age gate that consists of UI widgets.</summary>
public sealed class AgeGateLabels : Component, IAgeGateLabels
{
    [Authored] private KUIText? _challengePrompt = null, _title = null, _topTitle = null, _middleTitle = null, _bottomTitle = null, _userInput = null;

    public KUIText? TitleText => _title;
    public KUIText? TopTitleText => _topTitle;

    public string ChallengePrompt { get => Read(_challengePrompt); set => Write(_challengePrompt, value); }
    public string Title { get => Read(_title); set => Write(_title, value); }
    public string TopTitle { get => Read(_topTitle); set => Write(_topTitle, value); }
    public string MiddleTitle { get => Read(_middleTitle); set => Write(_middleTitle, value); }
    public string BottomTitle { get => Read(_bottomTitle); set => Write(_bottomTitle, value); }
    public string UserInput { get => Read(_userInput); set => Write(_userInput, value); }

    private static string Read(KUIText? text) => text != null ? text.Value : "";

    private static void Write(KUIText? text, string? value)
    {
        if (text == null) return;
        text.Object.SetActive(!string.IsNullOrEmpty(value));
        text.Value = value ?? "";
    }
}

/// <summary>Shows the question of an exit gate, which leads to another app.</summary>
/// <remarks>The question is one sentence that is split into several text elements.</remarks>
public sealed class ExitGateTitleText : Component
{
    private const string AppNamePlaceholder = "[APP_NAME]";

    [Authored] private KUIText? _firstPart = null, _appName = null, _middlePart = null, _endPart = null;

    public void SetText(string firstPart, string appName, string middlePart, string endPart)
    {
        Write(_firstPart, firstPart.Replace(AppNamePlaceholder, appName));
        Write(_appName, appName);
        Write(_middlePart, middlePart);
        Write(_endPart, endPart);
    }

    /// <summary>Replaces the question by a message. The name below the image stays.</summary>
    public void ShowMessage(string message)
    {
        Write(_firstPart, "");
        Write(_middlePart, "");
        Write(_endPart, message);
    }

    private static void Write(KUIText? text, string value)
    {
        if (text != null) text.Value = value;
    }
}

/// <summary>
/// Shows testers the correct answer to the question of an age gate. If the gate asks for an access code, the code is
/// never shown. Hidden until its scene object is activated.
/// </summary>
public sealed class ChallengePromptDebugUI : Component
{
    [Authored] private KUIText? _text = null;

    protected override void OnWake() => Object.SetActive(false);

    public void SetDebugDisplay(AgeGateChallenge challenge)
    {
        if (!Object.ActiveInHierarchy) return;
        bool isSecret = challenge is AccessCodeChallenge;
        if (!isSecret && challenge is IAnswerableChallenge { Answer: { Length: > 0 } answer })
        {
            if (_text != null) _text.Value = answer;
        }
        else Object.SetActive(false);
    }
}
