using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Ftux;

/// <summary>The first object that a first-time player has to tap.</summary>
/// <remarks>Tansy walks to it, although the controls are still locked.</remarks>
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

/// <summary>Seats the player character on a bench when the tutorial begins.</summary>
public sealed class FtuxBench : Component
{
    private const float InvokeRate = 0.5f;                   // seconds between two attempts

    /// <summary>Path of the seat, relative to the first child of this object.</summary>
    [Authored] private string _anchorName = "";

    public CharacterAnchorHotspotProp? Anchor
    {
        get
        {
            if (field != null) return field;
            var seat = Transform.ChildCount == 0 ? null : Transform.Child(0).Find(_anchorName);
            field = seat?.Object.Get<CharacterAnchorHotspotProp>();
            return field;
        }
    }

    protected override void OnWake() => Initialize();

    public void Initialize()
    {
        if (CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: false })
            Repeat(FetchAndAnchorActiveCharacter, InvokeRate, InvokeRate);
        else
            Objects.Destroy(this);
    }

    public void FetchAndAnchorActiveCharacter()
    {
        if (Anchor is not { } anchor || CharacterUtilities.ActiveNavigator is not { } navigator) return;
        if (!anchor.TryAnchorPlayableCharacter(navigator)) return;
        CancelRepeat();
        Objects.Destroy(this);
    }
}

/// <summary>The camera that flies over the town.</summary>
/// <remarks>It takes the stage's streaming probes along, so that the town is loaded around it.</remarks>
public sealed class IntroCamera : Component
{
    protected override void OnEnabled() => FtuxService.AttachProbes(Transform);
}

/// <summary>A camera target that follows the player character.</summary>
/// <remarks>A confiner of the camera keeps the shimmers in view, in whichever direction the character runs.</remarks>
public sealed class ShimmerStepCameraTarget : Component
{
    protected override void Update()
    {
        if (CharacterUtilities.ActiveCharacter?.SceneObject is { } character)
            Transform.Position = character.Transform.Position;
    }
}
