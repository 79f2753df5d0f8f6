using Kestry.Debugging;
using Kestry.Patterns.Singleton;

namespace Kestry.TouchInput;

/// <summary>Dispatches touches to scene objects with a collider. The mouse counts as a touch.</summary>
/// <remarks>
/// Offers each new touch to the objects under it, by priority and distance. An object that claims the touch also
/// receives its moves and its end.
/// </remarks>
[UnscaledTime]
public sealed class TouchManager : SingletonComponent<TouchManager>
{
    public const string TracewellTag = "KESTRY_TOUCH_INPUT";

    private const float StillDistanceSquared = 1e-10f;
    private const float MinRubDistance = 0.01f;              // of the screen's height; a finger that rests moves less
    private const int QueryId = int.MinValue;                // of the simulated touch with which FindFirst searches

    /// <summary>The mouse button that is handled like a touch. Also the ID of that touch.</summary>
    [Authored] private int _defaultMouseId = 0;

    private readonly List<Camera> _cameras = [];
    private readonly List<TouchHandler> _touchHandlers = [];
    private readonly List<TouchHandler> _newTouchHandlers = [];                // registered since the last update
    private readonly Dictionary<SceneObject, TouchHandler> _sceneObjectTouchHandlerMap = [];
    private readonly List<TouchHandler> _activeTouchHandlers = [];         // in the order in which they claimed a touch
    private readonly List<TouchHandler> _activeTouchHandlersToRemove = [];
    private readonly List<TouchHandler> _allowedTouchHandlers = [];
    private readonly Dictionary<int, List<TouchHit>> _previousTouchHits = [];
    private readonly Dictionary<int, double> _startTimes = [];
    private readonly HashSet<object> _blockers = [];
    private readonly List<Collider2D> _overlaps2D = [];
    private readonly List<RayResult> _uiHits = [];
    private Hit[] _hits = new Hit[32];
    private bool _isHandlingTouches = true, _isMouseDown, _wasFocusedOnPress;
    private Vector2 _previousMousePosition;
    private double _previousTouchTimestamp;

    public event Action<TouchEvent>? OnTouchBegan;
    public event Action<TouchEvent>? OnTouchMoved;
    public event Action<TouchEvent>? OnTouchEnded;

    /// <summary>Maximum number of touches handled per frame.</summary>
    public int MaxTouchesCount { get; set; } = 5;

    /// <summary>
    /// Whether several children can play at the same time. By default, a handler for a single touch ignores touches
    /// that begin during another one.
    /// </summary>
    public bool HasSeveralPlayers { get; set; }

    public bool IsAppleTv => false;
    public bool IsUsingRemoteDevice => false;

    /// <summary>
    /// While false, touches are ignored and no events are raised. Setting it to false cancels the current touches. Also
    /// false between <see cref="Block"/> and <see cref="Unblock"/>.
    /// </summary>
    public bool IsHandlingTouches
    {
        get => _isHandlingTouches && _blockers.Count == 0;
        set => SetIsHandlingTouches(value);
    }

    public override void Initialize()
    {
        base.Initialize();
        if (_cameras.Count == 0 && Camera.Main is { } main) AddCamera(main);
        TapSeries.FindInWorld = FindTapTarget;
        Input.ReactsInWorld = position => IsHandlingTouches
            && FindFirst(position) is { } first
            && _sceneObjectTouchHandlerMap[first].Priority < TouchPriority.Low;
    }

    public override void Clear()
    {
        base.Clear();
        _touchHandlers.Clear();
        _newTouchHandlers.Clear();
        _activeTouchHandlers.Clear();
        _activeTouchHandlersToRemove.Clear();
        (TapSeries.FindInWorld, Input.ReactsInWorld) = (null, null);
    }

    protected override void Update()
    {
        WarnAboutMissingColliders();
        if (IsHandlingTouches) UpdateTouchInput();
    }

    // ---- Registration ----

    /// <summary>Registers a handler. An object can have only one: a second one is ignored with a warning.</summary>
    public void AddTouchHandler(TouchHandler touchHandler)
    {
        if (touchHandler.Owner is not { } owner)
            throw new ArgumentException("a touch handler needs a delegate with an owner", nameof(touchHandler));
        if (_touchHandlers.Contains(touchHandler) || !_sceneObjectTouchHandlerMap.TryAdd(owner, touchHandler))
        {
            Tracewell.LogWarning(TracewellTag, $"Didn't add touch handler on gameobject {owner.Name} since it was already registered!");
            if (!_touchHandlers.Contains(touchHandler))
                Log.WarnOnce($"{owner.Name}: two components handle touches on this object; only the first one receives them");
            return;
        }
        _touchHandlers.Add(touchHandler);
        _newTouchHandlers.Add(touchHandler);
        // A handler that is removed and added again at once keeps its touches.
        _activeTouchHandlersToRemove.Remove(touchHandler);
    }

    /// <summary>Unregisters a handler.</summary>
    /// <remarks>Until the end of the frame it may still receive events of touches that it has claimed.</remarks>
    public void RemoveTouchHandler(TouchHandler touchHandler)
    {
        // The allow list can also contain handlers that aren't registered.
        _allowedTouchHandlers.Remove(touchHandler);
        if (!_touchHandlers.Remove(touchHandler)) return;
        _newTouchHandlers.Remove(touchHandler);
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

    /// <summary>Adds a handler to the allow list.</summary>
    /// <remarks>While that list is not empty, only the handlers in it are offered new touches.</remarks>
    public void AddToAllowableTouches(TouchHandler touchHandler)
    {
        if (!_allowedTouchHandlers.Contains(touchHandler)) _allowedTouchHandlers.Add(touchHandler);
    }

    public void AddToAllowableTouches(List<TouchHandler> touchHandlers) => touchHandlers.ForEach(AddToAllowableTouches);
    public void RemoveFromAllowableTouches(TouchHandler touchHandler) => _allowedTouchHandlers.Remove(touchHandler);
    public void RemoveFromAllowableTouches(List<TouchHandler> touchHandlers) =>
        touchHandlers.ForEach(RemoveFromAllowableTouches);
    public void ClearAllowableTouches() => _allowedTouchHandlers.Clear();

    // ---- Enabling and blocking ----

    public void SetIsHandlingTouches(bool isHandlingTouches)
    {
        if (!isHandlingTouches) CancelTouchesAndMouse();
        _isHandlingTouches = isHandlingTouches;
    }

    /// <summary>
    /// Cancels all touches and ignores new ones until <see cref="Unblock"/> is called with the same object.
    /// </summary>
    /// <remarks>
    /// If several objects have called this method, touches are ignored until all of them have called
    /// <see cref="Unblock"/>.
    /// </remarks>
    public void Block(object blocker)
    {
        CancelTouchesAndMouse();
        _blockers.Add(blocker);
    }

    public void Unblock(object blocker) => _blockers.Remove(blocker);

    private void CancelTouchesAndMouse()
    {
        if (!IsHandlingTouches) return;
        CancelAllTouches();
        _isMouseDown = false;
    }

    public void CancelAllTouches()
    {
        foreach (var handler in _touchHandlers.ToArray()) handler.CancelAllTouches();
    }

    /// <summary>
    /// Returns the objects that were under a touch when it began or last moved, sorted by priority and distance. Throws
    /// if there has never been a touch with this ID.
    /// </summary>
    public List<TouchHit> GetRaycastHitsList(int fingerId) => _previousTouchHits[fingerId];

    /// <summary>
    /// Like <see cref="GetRaycastHitsList"/>, but returns false if there has never been a touch with this ID.
    /// </summary>
    public bool TryGetHits(
        int fingerId, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out List<TouchHit>? hits) =>
        _previousTouchHits.TryGetValue(fingerId, out hits);

    /// <summary>
    /// Returns the object to which a new touch at this screen position would be offered first, or null.
    /// </summary>
    public SceneObject? FindFirst(Vector2 position) =>
        FindUncoveredHits(QueryAt(position), out _) is [{ ColliderTransform: { } first }, ..] ? first.Object : null;

    /// <summary>
    /// Returns whether a touchable object is at this screen position, even if another object covers it.
    /// </summary>
    public bool IsAt(Vector2 position, SceneObject? target) =>
        FindHits(QueryAt(position)).Exists(hit => hit.ColliderTransform.Object == target);

    private static TouchEvent QueryAt(Vector2 position) => new(QueryId, position, default, 0, 0, TouchPhase.Began);

    /// <summary>Returns the object that a tap would press, or null.</summary>
    private SceneObject? FindTapTarget(Vector2 position)
    {
        if (!IsHandlingTouches || FindFirst(position) is not { } first) return null;
        if (_sceneObjectTouchHandlerMap[first].Delegate is ButtonComponent || first.Get<Collider2D>() is not null)
            return first;
        // If the front object is neither a button nor 2D, a tap sends the character to the first walk target under the
        // finger, even one behind that object.
        foreach (var hit in _previousTouchHits[QueryId])
            if (_sceneObjectTouchHandlerMap[hit.ColliderTransform.Object].Keeps == KeptTouches.TapsToWalk)
                return hit.ColliderTransform.Object;
        return null;
    }

    // ---- Frame update ----

    public void UpdateTouchInput(Func<TouchEvent, TouchEvent>? modifier = null)
    {
        // Handlers may have been unregistered since the last update.
        DropUnregistered();
        for (int i = 0; i < Math.Min(Input.TouchCount, MaxTouchesCount); i++)
        {
            var touch = Input.GetTouch(i);
            bool beganOutside = touch.Phase == TouchPhase.Began && !IsInViewport(touch.Position);
            var phase = beganOutside ? TouchPhase.Canceled : touch.Phase;
            Handle(new(touch.Id, touch.Position, touch.Delta, touch.DeltaTime, touch.TapCount, phase), modifier);
        }
        if (Input.TouchCount == 0 || _isMouseDown || Input.MousePressed(_defaultMouseId)) HandleMouse(modifier);
        DropUnregistered();
    }

    private void HandleMouse(Func<TouchEvent, TouchEvent>? modifier)
    {
        var position = Input.MousePosition;
        var phase = UpdateMousePhase(position);
        double now = Clock.UnscaledTime;
        var movement = position - _previousMousePosition;
        float seconds = (float)(now - _previousTouchTimestamp);
        var mouse = new TouchEvent(_defaultMouseId, position, movement, seconds, Input.MouseTapCount, phase);
        _previousMousePosition = position;
        _previousTouchTimestamp = now;
        Handle(mouse, modifier);
    }

    /// <summary>
    /// Returns the phase of the touch that the mouse simulates. A press is always followed by an end, even if the click
    /// was shorter than a frame.
    /// </summary>
    /// <remarks>
    /// While the button is up, the phase is <see cref="TouchPhase.Canceled"/>, which reaches no handler.
    /// </remarks>
    private TouchPhase UpdateMousePhase(Vector2 position)
    {
        if (Input.MousePressed(_defaultMouseId))
        {
            _isMouseDown = IsInViewport(position);
            _wasFocusedOnPress = App.IsFocused;
            return _isMouseDown ? TouchPhase.Began : TouchPhase.Canceled;
        }
        if (!_isMouseDown) return TouchPhase.Canceled;
        if (Input.MouseHeld(_defaultMouseId))
        {
            bool isStill = Vector2.DistanceSquared(position, _previousMousePosition) < StillDistanceSquared;
            return isStill ? TouchPhase.Stationary : TouchPhase.Moved;
        }
        _isMouseDown = false;
        // Cancelled if the window lost focus during the click.
        return _wasFocusedOnPress && !App.IsFocused ? TouchPhase.Canceled : TouchPhase.Ended;
    }

    private bool IsInViewport(Vector2 position)
    {
        foreach (var camera in _cameras)
            if (camera != null && camera.PixelRect.Contains(position)) return true;
        return false;
    }

    private void DropUnregistered()
    {
        foreach (var handler in _activeTouchHandlersToRemove)
        {
            _activeTouchHandlers.Remove(handler);
            // Otherwise, a handler that is registered again could not claim new touches with the same IDs.
            handler.ClaimedTouches.Clear();
        }
        _activeTouchHandlersToRemove.Clear();
    }

    // ---- Dispatching an event ----

    private void Handle(TouchEvent touch, Func<TouchEvent, TouchEvent>? modifier)
    {
        if (modifier is not null) touch = modifier(touch);
        // A quick drag can still move in the frame in which it ends.
        if (touch.Phase == TouchPhase.Ended && touch.DeltaPosition != Vector2.Zero)
        {
            Dispatch(touch with { Phase = TouchPhase.Moved });
            // An object that the movement has unregistered must not receive the end.
            DropUnregistered();
        }
        Dispatch(touch);
    }

    private void Dispatch(TouchEvent touch)
    {
        // A handler has disabled touches during an earlier event of this frame.
        if (!IsHandlingTouches) return;
        switch (touch.Phase)
        {
            case TouchPhase.Began: Guard.Raise(OnTouchBegan, touch); break;
            case TouchPhase.Moved: Guard.Raise(OnTouchMoved, touch); break;
            case TouchPhase.Ended: Guard.Raise(OnTouchEnded, touch); break;
        }
        if (touch.Phase == TouchPhase.Began)
        {
            _startTimes[touch.FingerId] = Clock.UnscaledTime;
            Offer(touch, touch, TouchPriority.Critical);
            if (_previousTouchHits[touch.FingerId].Count == 0) WarnAboutUnregisteredCamera(touch);
            return;
        }
        if (touch.Phase is TouchPhase.Moved or TouchPhase.Stationary) ReofferUnlessKept(touch);
        if (touch.Phase != TouchPhase.Stationary) Deliver(touch);
    }

    /// <param name="start">The state of the touch when it began, which may have been on another object.</param>
    /// <param name="maxPriority">Handlers with a higher priority, which is a lower number, are skipped.</param>
    private void Offer(TouchEvent touch, TouchEvent start, TouchPriority maxPriority)
    {
        SceneObject? topUI = null;
        var hits = maxPriority == TouchPriority.Critical ? FindUncoveredHits(touch, out topUI) : FindHits(touch);
        // A destroyed handler in the allow list would block all others forever.
        _allowedTouchHandlers.RemoveAll(static handler => IsMissing(handler.Owner));
        for (int i = 0; i < hits.Count; i++)
        {
            var target = hits[i].ColliderTransform;
            if (IsMissing(target)) continue;
            if (!_sceneObjectTouchHandlerMap.TryGetValue(target.Object, out var handler)) continue;
            if (handler.Priority < maxPriority || handler.ClaimedTouches.ContainsKey(touch.FingerId)) continue;
            if (_allowedTouchHandlers.Count > 0 && !_allowedTouchHandlers.Contains(handler)) continue;
            handler.EventCamera = hits[i].Camera;
            if (!Accepts(handler, touch)) continue;
            if (!IsHandlingTouches || !handler.IsEnabled)
            {
                // A callback in Accepts has disabled touches or this handler. Cancel the touch, because the handler
                // would never be notified of its end.
                handler.TouchCanceled(touch with { Phase = TouchPhase.Canceled });
                return;
            }
            if (_touchHandlers.Contains(handler))            // the callback may have unregistered the handler
            {
                handler.ClaimedTouches[touch.FingerId] = start;
                if (!_activeTouchHandlers.Contains(handler)) _activeTouchHandlers.Add(handler);
                if (handler.Priority >= TouchPriority.Low) ExpectNoMoreTaps();
            }
            if (!handler.SwallowsTouches) continue;
            // The UI behind the object must not receive the touch as well.
            if (topUI?.Transform.IsChildOf(target) == false) Input.ClaimTouchAt(touch.Position);
            return;
        }
    }

    /// <summary>
    /// Returns true if a tap on a control was meant for an object beside it, on which the player drums. The control
    /// then has to ignore the tap.
    /// </summary>
    /// <remarks>Only the first such tap is ignored. See <see cref="TouchHandler.ExpectMoreTaps"/>.</remarks>
    public bool TryIgnoreStrayTap(TouchEvent tap)
    {
        if (tap.TapCount < 2 || !_touchHandlers.Exists(handler => handler.ExpectsTapsNear(tap.Position))) return false;
        ExpectNoMoreTaps();
        return true;
    }

    /// <summary>Ends the effect of <see cref="TouchHandler.ExpectMoreTaps"/> for all objects.</summary>
    /// <remarks>
    /// Called when the player touches something else, such as the ground. The view follows the character, so the next
    /// tap at the same position has another meaning.
    /// </remarks>
    private void ExpectNoMoreTaps() => _touchHandlers.ForEach(static handler => handler.ExpectNoMoreTaps());

    /// <summary>
    /// Cancels a touch for the handlers that no longer keep it, and offers it to those of low priority.
    /// </summary>
    private void ReofferUnlessKept(TouchEvent touch)
    {
        TouchEvent? released = null;
        for (int i = _activeTouchHandlers.Count - 1; i >= 0; i--)
        {
            var handler = _activeTouchHandlers[i];
            if (!handler.ClaimedTouches.TryGetValue(touch.FingerId, out var start)) continue;
            if (IsKept(touch, handler, start)) continue;
            EndClaim(i, touch with { Phase = TouchPhase.Canceled });
            released = start;
        }
        if (released is { } claimed && IsHandlingTouches)
            Offer(touch with { Phase = TouchPhase.Began }, claimed, TouchPriority.Low);
    }

    private bool IsKept(TouchEvent touch, TouchHandler handler, TouchEvent start)
    {
        float distance = Vector2.Distance(touch.Position, start.Position) / Display.Main.RenderingSize.Y;
        double duration = Clock.UnscaledTime - _startTimes[touch.FingerId];
        bool isStill = distance < TapLimits.Drift, isSlowTap = duration < TapLimits.SlowDuration;
        bool hasMoved = start.Phase == TouchPhase.Moved || distance >= MinRubDistance;
        return handler.Keeps switch
        {
            KeptTouches.Taps => isStill && duration < TapLimits.Duration,
            KeptTouches.TapsToWalk => isStill || isSlowTap,
            KeptTouches.Strokes => isStill && isSlowTap || IsAt(touch.Position, handler.Owner),
            KeptTouches.Rubs => hasMoved && IsRubbing(touch, handler) || isSlowTap,
            _ => true
        };
    }

    /// <summary>Returns whether a finger that has moved is on the object.</summary>
    /// <remarks>If so, the distance and duration of the touch are measured from now on.</remarks>
    private bool IsRubbing(TouchEvent touch, TouchHandler handler)
    {
        if (!IsAt(touch.Position, handler.Owner)) return false;
        handler.ClaimedTouches[touch.FingerId] = touch with { Phase = TouchPhase.Moved };
        _startTimes[touch.FingerId] = Clock.UnscaledTime;
        Input.AllowSkips(touch.FingerId);
        return true;
    }

    /// <summary>Returns whether a handler accepts a touch.</summary>
    /// <remarks>If it throws, the touch is cancelled, so that the handler can undo what it has begun.</remarks>
    private static bool Accepts(TouchHandler handler, TouchEvent touch)
    {
        using var clock = new Clock.Scope(handler.Owner);
        try
        {
            return handler.TouchBegan(touch);
        }
        catch (Exception e)
        {
            Log.Exception(e, handler.Owner);
            Notify(handler, touch with { Phase = TouchPhase.Canceled });
            return false;
        }
    }

    /// <summary>Sends an event to the handlers that have claimed the touch, the latest first.</summary>
    private void Deliver(TouchEvent touch)
    {
        for (int i = _activeTouchHandlers.Count - 1; i >= 0; i--)
        {
            var handler = _activeTouchHandlers[i];
            if (!handler.ClaimedTouches.ContainsKey(touch.FingerId)) continue;
            // An invisible object can't be pressed or dragged, so cancel its touch.
            if (handler.Owner is { ActiveInHierarchy: false }) EndClaim(i, touch with { Phase = TouchPhase.Canceled });
            else if (touch.Phase != TouchPhase.Moved) EndClaim(i, touch);
            else
            {
                FindHits(touch);                             // updates GetRaycastHitsList for the handler
                Notify(handler, touch);
            }
        }
    }

    /// <summary>Ends a handler's claim to a touch, and notifies the handler.</summary>
    private void EndClaim(int index, TouchEvent touch)
    {
        var handler = _activeTouchHandlers[index];
        // Remove the claim first. If the handler calls CancelAllTouches, it would otherwise be notified twice of the
        // end of this touch.
        handler.ClaimedTouches.Remove(touch.FingerId);
        if (handler.ClaimedTouches.Count == 0) _activeTouchHandlers.RemoveAt(index);
        Notify(handler, touch);
    }

    private static void Notify(TouchHandler handler, TouchEvent touch)
    {
        using var clock = new Clock.Scope(handler.Owner);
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

    // ---- Hit testing ----

    /// <summary>Warns about new handlers whose objects have no collider.</summary>
    /// <remarks>
    /// Called one frame after the registration, because an object that registers in <c>OnWake</c> may get its collider
    /// right after that.
    /// </remarks>
    private void WarnAboutMissingColliders()
    {
        foreach (var handler in _newTouchHandlers)
        {
            if (handler.Owner is not { } owner || IsMissing(owner)) continue;
            if (owner.Get<Collider>() is null && owner.Get<Collider2D>() is null)
                Log.WarnOnce($"{owner.Name}: add a collider to this object, or it receives no touches");
        }
        _newTouchHandlers.Clear();
    }

    /// <summary>Returns the objects under a touch, sorted by priority and distance.</summary>
    /// <remarks>Each touch ID has one list, which is reused.</remarks>
    private List<TouchHit> FindHits(TouchEvent touch)
    {
        if (!_previousTouchHits.TryGetValue(touch.FingerId, out var found))
            _previousTouchHits[touch.FingerId] = found = [];
        found.Clear();
        foreach (var camera in _cameras)
        {
            if (camera == null || !camera.Object.ActiveInHierarchy) continue;
            if (camera.Target == null)
            {
                if (!camera.PixelRect.Contains(touch.Position)) continue;
                if (camera.CoveringCameraAt(touch.Position) is { } cover && _cameras.Contains(cover)) continue;
                AddHits3D(found, touch.FingerId, camera.ScreenRay(touch.Position), camera.CullingMask, camera);
                AddHits2D(found, touch.FingerId, camera, touch.Position);
            }
            else if (camera.Orthographic)
            {
                var ray = GetRenderTargetRay(camera, touch.Position);
                AddHits3D(found, touch.FingerId, ray, Physics.DefaultMask, null);
            }
        }
        found.Sort();
        return found;
    }

    /// <summary>
    /// Warns if the touchable objects under a touch can't react, because the main camera, which shows them, isn't
    /// registered.
    /// </summary>
    private void WarnAboutUnregisteredCamera(TouchEvent touch)
    {
        if (Camera.Main is not { Target: null } main || _cameras.Contains(main)) return;
        var missed = new List<TouchHit>();
        AddHits3D(missed, touch.FingerId, main.ScreenRay(touch.Position), main.CullingMask, main);
        if (missed.Count > 0)
            Log.WarnOnce($"{main.Name}: what this camera shows receives no touches; add a CameraSetup with \"AddToTouchManager\": true to its object");
    }

    /// <summary>Returns the objects under a new touch, except those that the UI covers.</summary>
    /// <remarks>
    /// Not used for moves, because a touch that has started on an object in the scene may slide under the UI.
    /// </remarks>
    /// <param name="topUI">The topmost UI element under the touch, or null.</param>
    private List<TouchHit> FindUncoveredHits(TouchEvent touch, out SceneObject? topUI)
    {
        var found = FindHits(touch);
        AddExpectingObjects(found, touch);
        if (EventSystem.Current is { } system) system.RaycastAll(touch.Position, _uiHits);
        found.RemoveAll(IsCovered);
        topUI = _uiHits is [{ Object: { } top }, ..] ? top : null;
        _uiHits.Clear();                                     // the list must not keep a closed view in memory
        return found;

        bool IsCovered(TouchHit hit) =>
            _uiHits.Exists(element => element.Covers(hit.ColliderTransform.Object, hit.Camera, hit.Distance));
    }

    /// <summary>Adds the objects that expect this touch, but have been missed by it.</summary>
    /// <remarks>They come after all objects of the same priority that the touch has hit.</remarks>
    private void AddExpectingObjects(List<TouchHit> found, TouchEvent touch)
    {
        int hitCount = found.Count;
        foreach (var handler in _touchHandlers)
        {
            if (!handler.Expects(touch) || handler.Owner is not { ActiveInHierarchy: true } owner) continue;
            if (found.Exists(hit => hit.ColliderTransform == owner.Transform)) continue;
            var camera = handler.EventCamera;
            found.Add(new(owner.Transform, float.PositiveInfinity, touch.FingerId, handler.Priority, camera));
        }
        if (found.Count > hitCount) found.Sort();
    }

    /// <param name="camera">
    /// The camera that casts the ray. If its <see cref="KeepInSight"/> cuts a hole into an object, touches pass through
    /// that hole.
    /// </param>
    private void AddHits3D(List<TouchHit> found, int touchId, Ray ray, int mask, Camera? camera)
    {
        var sight = camera?.Get<KeepInSight>();
        int count = Physics.RaycastAll(ray, _hits, mask: mask);
        while (count == _hits.Length)
        {
            Array.Resize(ref _hits, _hits.Length * 2);
            count = Physics.RaycastAll(ray, _hits, mask: mask);
        }
        for (int i = 0; i < count; i++)
        {
            if (!_sceneObjectTouchHandlerMap.TryGetValue(_hits[i].Collider.Object, out var handler)) continue;
            if (sight?.IsCutAwayAt(_hits[i]) == true) continue;
            found.Add(new(_hits[i].Transform, _hits[i].Distance, touchId, handler.Priority, camera));
        }
    }

    private void AddHits2D(List<TouchHit> found, int touchId, Camera camera, Vector2 position)
    {
        Physics2D.OverlapPoint(camera.ScreenToWorld(new(position, 0)).XY(), _overlaps2D, camera.CullingMask);
        foreach (var collider in _overlaps2D)
        {
            if (!_sceneObjectTouchHandlerMap.TryGetValue(collider.Object, out var handler)) continue;
            float distance = collider.Transform.Position.Z - camera.Transform.Position.Z;
            found.Add(new(collider.Transform, distance, touchId, handler.Priority, camera));
        }
    }

    /// <summary>Returns the ray of a camera that draws into a texture.</summary>
    /// <remarks>The texture is expected to fill the screen.</remarks>
    private static Ray GetRenderTargetRay(Camera camera, Vector2 position)
    {
        var screenSize = Display.Main.RenderingSize;
        var offset = (position / screenSize - new Vector2(0.5f)) * 2 * camera.OrthographicSize;
        var origin = camera.Transform.ToWorld(new(offset.X * screenSize.X / screenSize.Y, offset.Y, 0));
        return new(origin, camera.Transform.Forward);
    }
}
