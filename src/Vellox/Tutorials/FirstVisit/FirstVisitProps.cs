using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Ftux;

/// <summary>The first thing that a new child taps: Tansy walks there, though nobody may walk about yet.</summary>
public sealed class FtuxNavigatableProp : NavigatableHotspotProp
{
    [Authored] private HintVisuals? _visuals = null;
    private bool _activated;

    protected override void OnWake()
    {
        base.OnWake();
        OverrideControlLock = true;
    }

    public void ActivateVisuals()
    {
        _activated = true;
        if (_visuals != null) _visuals.Activate();
    }

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (_visuals != null) _visuals.FadeOutArrow();
        return !_activated || base.OnTouchBegan(touch);
    }

    protected override void OnHotspotStarted()
    {
        base.OnHotspotStarted();
        if (_visuals != null) _visuals.FadeOutHalo();
    }
}

/// <summary>Tansy sits on it when a new child first sees her.</summary>
public sealed class FtuxBench : Component
{
    private const float InvokeRate = 0.5f;

    /// <summary>The path to the seat, below what stands here.</summary>
    [Authored] private string _anchorName = "";

    public CharacterAnchorHotspotProp? Anchor => field != null ? field : field = Transform.ChildCount == 0 ? null : Transform.Child(0).Find(_anchorName)?.Object.Get<CharacterAnchorHotspotProp>();

    protected override void OnWake() => Initialize();

    public void Initialize()
    {
        if (CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: false }) Repeat(FetchAndAnchorActiveCharacter, InvokeRate, InvokeRate);
        else Objects.Destroy(this);
    }

    public void FetchAndAnchorActiveCharacter()
    {
        if (Anchor is not { } anchor || CharacterUtilities.ActiveNavigator is not { } navigator || !anchor.TryAnchorPlayableCharacter(navigator)) return;
        CancelRepeat();
        Objects.Destroy(this);
    }
}

/// <summary>Flies over the town. As long as it does, the town is loaded around it.</summary>
public sealed class IntroCamera : Component
{
    protected override void OnEnabled() => FtuxService.AttachProbes(Transform);
}

/// <summary>Follows the friend up the street, and never back.</summary>
public sealed class ShimmerStepCameraTarget : Component
{
    protected override void Update()
    {
        if (CharacterUtilities.ActiveCharacter?.SceneObject is { } friend) Transform.Position = friend.Transform.Position with { X = Math.Min(friend.Transform.Position.X, Transform.Position.X) };
    }
}
