namespace Kestry.TouchInput;

/// <summary>Receives all events of the touches that it accepts.</summary>
public interface ITouchable
{
    /// <summary>Return true to accept the touch.</summary>
    bool OnTouchBegan(TouchEvent touch);
    void OnTouchEnded(TouchEvent touch);
    void OnTouchMoved(TouchEvent touch);
}

/// <summary>Reacts as soon as a touch begins.</summary>
public interface ITappable
{
    /// <summary>Return true to accept the touch.</summary>
    bool OnTapped(TouchEvent touch);
}

/// <summary>Called by a <see cref="ButtonComponent"/> when touches press or release the button.</summary>
public interface IButton
{
    /// <summary>Return true to accept the touch. Called again whenever the touch moves on the button.</summary>
    bool OnButtonDown();
    /// <summary>Called when the touch has slid off the button. It may come back.</summary>
    void OnButtonUp();
    /// <summary>Called when the touch has ended on the button.</summary>
    void OnButtonFire();
    /// <summary>Called when the touch has ended beside the button, or was cancelled.</summary>
    void OnButtonCancel();
}
