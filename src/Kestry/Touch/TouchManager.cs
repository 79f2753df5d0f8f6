using Kestry.Debugging;
using Kestry.Patterns.Singleton;

namespace Kestry.TouchInput;

/// <summary>
/// Brings fingers and mouse to the things in the world: finds out what lies under a new finger, offers it to those handlers by priority and
/// distance, and tells whoever claims it what the finger does until it is lifted.
/// </summary>
[LeadsOn]
public sealed class TouchManager : SingletonComponent<TouchManager>
{
    public const string TracewellTag = "KESTRY_TOUCH_INPUT";

    private const float StillDistanceSquared = 1e-10f;
    private const int Nobody = int.MinValue;                 // a finger that only asks
    private const float Sway = 0.04f;                        // of the screen's height: small fingers do not keep still
    private const float LongestSlip = 0.6f;                  // seconds

    [Authored] private int _defaultMouseId = 0;              // the button that stands for a finger, and the finger that it is

    private readonly List<Camera> _cameras = [];
    private readonly List<TouchHandler> _touchHandlers = [];
    private readonly List<TouchHandler> _newTouchHandlers = [];                // in this frame
    private readonly Dictionary<SceneObject, TouchHandler> _sceneObjectTouchHandlerMap = [];
    private readonly List<TouchHandler> _activeTouchHandlers = [];             // in the order in which they claimed a finger
    private readonly List<TouchHandler> _activeTouchHandlersToRemove = [];
    private readonly List<TouchHandler> _allowedTouchHandlers = [];
    private readonly Dictionary<int, List<TouchHit>> _previousTouchHits = [];
    private readonly Dictionary<int, double> _beginnings = [];
    private readonly HashSet<object> _blockers = [];
    private readonly List<Collider2D> _flat = [];
    private readonly List<RayResult> _screens = [];
    private Hit[] _hits = new Hit[32];
    private bool _isHandlingTouches = true, _isMouseDown, _wasFocused;
    private Vector2 _previousMousePosition;
    private double _previousTouchTimestamp;

    public event Action<TouchEvent>? OnTouchBegan;
    public event Action<TouchEvent>? OnTouchMoved;
    public event Action<TouchEvent>? OnTouchEnded;

    /// <summary>How many fingers count in a frame.</summary>
    public int MaxTouchesCount { get; set; } = 5;

    public bool IsAppleTv => false;
    public bool IsUsingRemoteDevice => false;

    /// <summary>Off, all fingers are cancelled and nothing is told any more. It is also off while somebody blocks it.</summary>
    public bool IsHandlingTouches
    {
        get => _isHandlingTouches && _blockers.Count == 0;
        set => SetIsHandlingTouches(value);
    }

    public override void Initialize()
    {
        base.Initialize();
        if (_cameras.Count == 0 && Camera.Main is { } main) AddCamera(main);
        TapRow.FindInWorld = FindButton;
    }

    public override void Clear()
    {
        base.Clear();
        _touchHandlers.Clear();
        _newTouchHandlers.Clear();
        _activeTouchHandlers.Clear();
        _activeTouchHandlersToRemove.Clear();
        TapRow.FindInWorld = null;
    }

    protected override void Update()
    {
        LookForForgottenColliders();
        if (IsHandlingTouches) UpdateTouchInput();
    }

    // ---- Who takes part ----

    /// <summary>One handler for each object.</summary>
    public void AddTouchHandler(TouchHandler touchHandler)
    {
        if (touchHandler.Owner is not { } owner) throw new ArgumentException("a touch handler needs a delegate with an owner", nameof(touchHandler));
        if (_touchHandlers.Contains(touchHandler) || !_sceneObjectTouchHandlerMap.TryAdd(owner, touchHandler))
        {
            Tracewell.LogWarning(TracewellTag, $"Didn't add touch handler on gameobject {owner.Name} since it was already registered!");
            if (!_touchHandlers.Contains(touchHandler)) Log.WarnOnce($"{owner.Name}: two of its components want its fingers, and only the first one feels them");
            return;
        }
        _touchHandlers.Add(touchHandler);
        _newTouchHandlers.Add(touchHandler);
        _activeTouchHandlersToRemove.Remove(touchHandler);   // it was away for a moment only, and keeps its fingers
    }

    /// <summary>It hears of its fingers until the end of this frame.</summary>
    public void RemoveTouchHandler(TouchHandler touchHandler)
    {
        _allowedTouchHandlers.Remove(touchHandler);          // also one that was yet to come
        if (!_touchHandlers.Remove(touchHandler)) return;
        foreach (var (owner, handler) in _sceneObjectTouchHandlerMap)
            if (handler == touchHandler)
            {
                _sceneObjectTouchHandlerMap.Remove(owner);
                break;
            }
        if (_activeTouchHandlers.Contains(touchHandler)) _activeTouchHandlersToRemove.Add(touchHandler);
    }

    public void AddCamera(Camera camera)
    {
        if (!_cameras.Contains(camera)) _cameras.Add(camera);
    }

    public void RemoveCamera(Camera camera) => _cameras.Remove(camera);
    public bool HasCamera(Camera camera) => _cameras.Contains(camera);

    /// <summary>As long as there are some, only those are offered new fingers.</summary>
    public void AddToAllowableTouches(TouchHandler touchHandler)
    {
        if (!_allowedTouchHandlers.Contains(touchHandler)) _allowedTouchHandlers.Add(touchHandler);
    }

    public void AddToAllowableTouches(List<TouchHandler> touchHandlers) => touchHandlers.ForEach(AddToAllowableTouches);
    public void RemoveFromAllowableTouches(TouchHandler touchHandler) => _allowedTouchHandlers.Remove(touchHandler);
    public void RemoveFromAllowableTouches(List<TouchHandler> touchHandlers) => touchHandlers.ForEach(RemoveFromAllowableTouches);
    public void ClearAllowableTouches() => _allowedTouchHandlers.Clear();

    // ---- On and off ----

    public void SetIsHandlingTouches(bool isHandlingTouches)
    {
        if (!isHandlingTouches) LetGo();
        _isHandlingTouches = isHandlingTouches;
    }

    /// <summary>Off until all who have blocked it let it go: a screen that opens must not end the block of another one.</summary>
    public void Block(object by)
    {
        LetGo();
        _blockers.Add(by);
    }

    public void Unblock(object by) => _blockers.Remove(by);

    private void LetGo()
    {
        if (!IsHandlingTouches) return;
        CancelAllTouches();
        _isMouseDown = false;
    }

    public void CancelAllTouches()
    {
        foreach (var handler in _touchHandlers.ToArray()) handler.CancelAllTouches();
    }

    /// <summary>What the finger is over, first in line first; as of when it came or was last moved.</summary>
    public List<TouchHit> GetRaycastHitsList(int fingerId) => _previousTouchHits[fingerId];

    /// <summary>False for a finger that never touched.</summary>
    public bool TryGetHits(int fingerId, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out List<TouchHit>? hits) => _previousTouchHits.TryGetValue(fingerId, out hits);

    /// <summary>Who would be asked first about a finger that came there.</summary>
    public SceneObject? FindFirst(Vector2 place) => FindMeant(new(Nobody, place, default, 0, 0, TouchPhase.Began), out _) is [{ ColliderTransform: { } first }, ..] ? first.Object : null;

    /// <summary>What lies flat on the screen is pressed like one, and so is a goal, whatever is before it.</summary>
    private SceneObject? FindButton(Vector2 place)
    {
        if (!IsHandlingTouches || FindFirst(place) is not { } first) return null;
        if (_sceneObjectTouchHandlerMap[first].Delegate is ButtonComponent || first.Get<Collider2D>() is not null) return first;
        foreach (var hit in _previousTouchHits[Nobody])
            if (_sceneObjectTouchHandlerMap[hit.ColliderTransform.Object].IsGoal) return hit.ColliderTransform.Object;
        return null;
    }

    // ---- A frame ----

    public void UpdateTouchInput(Func<TouchEvent, TouchEvent>? modifier = null)
    {
        DropRemoved();                                       // those unregistered since the last frame
        if (Input.TouchCount == 0) HandleMouse(modifier);
        else
            for (int i = 0; i < Math.Min(Input.TouchCount, MaxTouchesCount); i++)
            {
                var touch = Input.GetTouch(i);
                var phase = touch.Phase == TouchPhase.Began && !IsSeen(touch.Position) ? TouchPhase.Canceled : touch.Phase;
                Handle(new(touch.Id, touch.Position, touch.Delta, touch.DeltaTime, touch.TapCount, phase), modifier);
            }
        DropRemoved();
    }

    private void HandleMouse(Func<TouchEvent, TouchEvent>? modifier)
    {
        var place = Input.MousePosition;
        var phase = FollowMouse(place);
        double now = Clock.UnscaledTime;
        var mouse = new TouchEvent(_defaultMouseId, place, place - _previousMousePosition, (float)(now - _previousTouchTimestamp), 1, phase);
        (_previousMousePosition, _previousTouchTimestamp) = (place, now);
        Handle(mouse, modifier);
    }

    /// <summary>A click may be shorter than a frame: what has begun is ended all the same. Idle, the mouse is a cancelled finger that nobody holds.</summary>
    private TouchPhase FollowMouse(Vector2 place)
    {
        if (Input.MousePressed(_defaultMouseId))
        {
            _isMouseDown = IsSeen(place);
            _wasFocused = App.IsFocused;
            return _isMouseDown ? TouchPhase.Began : TouchPhase.Canceled;
        }
        if (!_isMouseDown) return TouchPhase.Canceled;
        if (Input.MouseHeld(_defaultMouseId)) return Vector2.DistanceSquared(place, _previousMousePosition) < StillDistanceSquared ? TouchPhase.Stationary : TouchPhase.Moved;
        _isMouseDown = false;
        return _wasFocused && !App.IsFocused ? TouchPhase.Canceled : TouchPhase.Ended;         // or the window was taken away under it
    }

    private bool IsSeen(Vector2 place)
    {
        foreach (var camera in _cameras)
            if (camera != null && camera.PixelRect.Contains(place)) return true;
        return false;
    }

    private void DropRemoved()
    {
        foreach (var handler in _activeTouchHandlersToRemove)
        {
            _activeTouchHandlers.Remove(handler);
            handler.ClaimedTouches.Clear();                  // or it would refuse the same finger for ever when it comes back
        }
        _activeTouchHandlersToRemove.Clear();
    }

    // ---- One event ----

    private void Handle(TouchEvent touch, Func<TouchEvent, TouchEvent>? modifier)
    {
        if (!IsHandlingTouches) return;                      // an earlier finger of this frame has switched it off
        if (modifier is not null) touch = modifier(touch);
        switch (touch.Phase)
        {
            case TouchPhase.Began: Guard.Tell(OnTouchBegan, touch); break;
            case TouchPhase.Moved: Guard.Tell(OnTouchMoved, touch); break;
            case TouchPhase.Ended: Guard.Tell(OnTouchEnded, touch); break;
        }
        if (touch.Phase == TouchPhase.Began)
        {
            _beginnings[touch.FingerId] = Clock.UnscaledTime;
            Offer(touch, TouchPriority.Critical);
            if (_previousTouchHits[touch.FingerId].Count == 0) LookForForgottenCamera(touch);
            return;
        }
        if (touch.Phase is TouchPhase.Moved or TouchPhase.Stationary) PassOn(touch);
        if (touch.Phase != TouchPhase.Stationary) Deliver(touch);
    }

    /// <param name="from">Whoever comes before it is not asked.</param>
    private void Offer(TouchEvent touch, TouchPriority from)
    {
        SceneObject? screen = null;
        var hits = from == TouchPriority.Critical ? FindMeant(touch, out screen) : FindHits(touch);
        _allowedTouchHandlers.RemoveAll(static handler => IsMissing(handler.Owner));           // nobody else could ever be touched again
        for (int i = 0; i < hits.Count; i++)
        {
            if (hits[i].ColliderTransform is not { } met || met == null || !_sceneObjectTouchHandlerMap.TryGetValue(met.Object, out var handler) || handler.Priority < from) continue;
            if (_allowedTouchHandlers.Count > 0 && !_allowedTouchHandlers.Contains(handler) || handler.ClaimedTouches.ContainsKey(touch.FingerId)) continue;
            handler.Viewer = hits[i].Camera;
            if (!Accepts(handler, touch)) continue;
            if (!IsHandlingTouches || !handler.IsEnabled)
            {
                handler.TouchCanceled(touch with { Phase = TouchPhase.Canceled });             // it did so itself, and will not hear of the end
                return;
            }
            if (_touchHandlers.Contains(handler))            // it may have unregistered itself
            {
                handler.ClaimedTouches[touch.FingerId] = touch;
                if (!_activeTouchHandlers.Contains(handler)) _activeTouchHandlers.Add(handler);
            }
            if (!handler.SwallowsTouches) continue;
            if (screen?.Transform.IsChildOf(met) == false) Input.Take(touch.Position);         // or the screen behind it would feel the finger, too
            return;
        }
    }

    /// <summary>Takes the finger from those who have lost their patience, and gives it to the view and the ground.</summary>
    private void PassOn(TouchEvent touch)
    {
        bool isFree = false;
        for (int i = _activeTouchHandlers.Count - 1; i >= 0; i--)
        {
            var handler = _activeTouchHandlers[i];
            if (handler is { Patience: null, IsGoal: false } || !handler.ClaimedTouches.TryGetValue(touch.FingerId, out var began)) continue;
            bool isAway = Vector2.Distance(touch.Position, began.Position) >= Sway * Display.Main.RenderingSize.Y;
            double stayed = Clock.UnscaledTime - _beginnings[touch.FingerId];
            if (handler.IsGoal ? !isAway || stayed < LongestSlip : !isAway && stayed < handler.Patience) continue;
            EndFinger(i, touch with { Phase = TouchPhase.Canceled });
            isFree = true;
        }
        if (isFree && IsHandlingTouches) Offer(touch with { Phase = TouchPhase.Began }, TouchPriority.Low);
    }

    /// <summary>Who fails may have begun something, and ends it on hearing that the finger is lost.</summary>
    private static bool Accepts(TouchHandler handler, TouchEvent touch)
    {
        using var turn = new Clock.Turn(handler.Owner);
        try
        {
            return handler.TouchBegan(touch);
        }
        catch (Exception e)
        {
            Log.Exception(e, handler.Owner);
            Tell(handler, touch with { Phase = TouchPhase.Canceled });
            return false;
        }
    }

    /// <summary>To those who hold the finger, the newest first. Nobody presses or pulls what is not seen any more: it loses the finger.</summary>
    private void Deliver(TouchEvent touch)
    {
        for (int i = _activeTouchHandlers.Count - 1; i >= 0; i--)
        {
            var handler = _activeTouchHandlers[i];
            if (!handler.ClaimedTouches.ContainsKey(touch.FingerId)) continue;
            if (handler.Owner is { ActiveInHierarchy: false }) EndFinger(i, touch with { Phase = TouchPhase.Canceled });
            else if (touch.Phase != TouchPhase.Moved) EndFinger(i, touch);
            else
            {
                FindHits(touch);
                Tell(handler, touch);
            }
        }
    }

    /// <summary>It has lost the finger before it hears so: then it may cancel all that it holds, and is told of each only once.</summary>
    private void EndFinger(int active, TouchEvent touch)
    {
        var handler = _activeTouchHandlers[active];
        handler.ClaimedTouches.Remove(touch.FingerId);
        if (handler.ClaimedTouches.Count == 0) _activeTouchHandlers.RemoveAt(active);
        Tell(handler, touch);
    }

    private static void Tell(TouchHandler handler, TouchEvent touch)
    {
        using var turn = new Clock.Turn(handler.Owner);
        try
        {
            if (touch.Phase == TouchPhase.Moved) handler.TouchMoved(touch);
            else if (touch.Phase == TouchPhase.Ended) handler.TouchEnded(touch);
            else handler.TouchCanceled(touch);
        }
        catch (Exception e)
        {
            Log.Exception(e, handler.Owner);
        }
    }

    // ---- What lies under a finger ----

    /// <summary>Only now: whoever registers as it wakes may get its collider right after.</summary>
    private void LookForForgottenColliders()
    {
        foreach (var handler in _newTouchHandlers)
            if (handler.Owner is { } owner && owner != null && owner.Get<Collider>() is null && owner.Get<Collider2D>() is null) Log.WarnOnce($"{owner.Name}: without a collider on the same object it feels no finger");
        _newTouchHandlers.Clear();
    }

    /// <summary>Fills the finger's own list, which stays the same one.</summary>
    private List<TouchHit> FindHits(TouchEvent touch)
    {
        if (!_previousTouchHits.TryGetValue(touch.FingerId, out var found)) _previousTouchHits[touch.FingerId] = found = [];
        found.Clear();
        foreach (var camera in _cameras)
        {
            if (camera == null || !camera.Object.ActiveInHierarchy) continue;
            if (camera.Target == null)
            {
                if (!camera.PixelRect.Contains(touch.Position) || camera.CoverAt(touch.Position) is { } over && _cameras.Contains(over)) continue;
                AddSolid(found, touch.FingerId, camera.ScreenRay(touch.Position), camera.CullingMask, camera);
                AddFlat(found, touch.FingerId, camera, touch.Position);
            }
            else if (camera.Orthographic) AddSolid(found, touch.FingerId, RayThroughTarget(camera, touch.Position), Physics.DefaultMask, null);
        }
        found.Sort();
        return found;
    }

    /// <summary>Without it a place looks as it should, and nothing in it answers.</summary>
    private void LookForForgottenCamera(TouchEvent touch)
    {
        if (Camera.Main is not { Target: null } main || _cameras.Contains(main)) return;
        var unfelt = new List<TouchHit>();
        AddSolid(unfelt, touch.FingerId, main.ScreenRay(touch.Position), main.CullingMask, main);
        if (unfelt.Count > 0) Log.WarnOnce($"{main.Name}: without a CameraSetup with \"AddToTouchManager\": true beside the camera, nothing that it shows feels a finger");
    }

    /// <summary>A new finger means nothing that a screen covers. One that leads on from a thing in the world may slip below.</summary>
    /// <param name="screen">What lies on top of all that screens have there.</param>
    private List<TouchHit> FindMeant(TouchEvent touch, out SceneObject? screen)
    {
        var found = FindHits(touch);
        if (EventSystem.Current is { } system) system.RaycastAll(new(system) { Position = touch.Position }, _screens);
        found.RemoveAll(hit => _screens.Exists(part => part.Covers(hit.ColliderTransform.Object, hit.Camera, hit.Distance)));
        screen = _screens is [{ Object: { } top }, ..] ? top : null;
        _screens.Clear();                                    // or it would keep a screen that has gone
        return found;
    }

    /// <param name="viewer">What it opens before somebody does not feel the finger that means them.</param>
    private void AddSolid(List<TouchHit> found, int finger, Ray ray, int mask, Camera? viewer)
    {
        var sight = viewer?.Get<KeepInSight>();
        int count = Physics.RaycastAll(ray, _hits, mask: mask);
        while (count == _hits.Length)
        {
            Array.Resize(ref _hits, _hits.Length * 2);
            count = Physics.RaycastAll(ray, _hits, mask: mask);
        }
        for (int i = 0; i < count; i++)
            if (_sceneObjectTouchHandlerMap.TryGetValue(_hits[i].Collider.Object, out var handler) && sight?.Opens(_hits[i]) != true) found.Add(new(_hits[i].Transform, _hits[i].Distance, finger, handler.Priority, viewer));
    }

    private void AddFlat(List<TouchHit> found, int finger, Camera camera, Vector2 place)
    {
        Physics2D.OverlapPoint(camera.ScreenToWorld(new(place, 0)).XY(), _flat, camera.CullingMask);
        foreach (var collider in _flat)
            if (_sceneObjectTouchHandlerMap.TryGetValue(collider.Object, out var handler))
                found.Add(new(collider.Transform, collider.Transform.Position.Z - camera.Transform.Position.Z, finger, handler.Priority, camera));
    }

    /// <summary>The camera draws into a picture that fills the screen.</summary>
    private static Ray RayThroughTarget(Camera camera, Vector2 place)
    {
        var screen = Display.Main.RenderingSize;
        var at = (place / screen - new Vector2(0.5f)) * 2 * camera.OrthographicSize;
        return new(camera.Transform.ToWorld(new(at.X * screen.X / screen.Y, at.Y, 0)), camera.Transform.Forward);
    }
}
