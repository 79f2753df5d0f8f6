namespace Kestry.TouchInput;

/// <summary>Something that follows a finger.</summary>
public interface ITouchable
{
    /// <summary>True accepts the finger.</summary>
    bool OnTouchBegan(TouchEvent touch);
    void OnTouchEnded(TouchEvent touch);
    void OnTouchMoved(TouchEvent touch);
}

/// <summary>Something that reacts as soon as a finger comes.</summary>
public interface ITappable
{
    /// <summary>True accepts the finger.</summary>
    bool OnTapped(TouchEvent touch);
}

/// <summary>Something that is pressed and let go.</summary>
public interface IButton
{
    /// <summary>True accepts the finger. Called again with each move over the button.</summary>
    bool OnButtonDown();
    /// <summary>The finger has slid off; it may come back.</summary>
    void OnButtonUp();
    /// <summary>The finger was lifted over it.</summary>
    void OnButtonFire();
    void OnButtonCancel();
}
