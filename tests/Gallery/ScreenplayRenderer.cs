using System.Runtime.InteropServices;
using System.Text.Json;
using Desktop;
using Kestry.Proxies;
using SkiaSharp;

namespace Gallery;

/// <summary>
/// Renders a video from a screenplay. The screenplay is a list of shots, each with a location, a camera path, and
/// characters that run along paths. See <c>art/film/intro.json</c>.
/// </summary>
internal sealed class ScreenplayRenderer(JsonElement screenplay)
{
    public const int FramesPerSecond = 20;
    private const int SamplesPerFrame = AudioClock.SampleRate / FramesPerSecond;

    private readonly float[] _audioFrame = new float[2 * SamplesPerFrame];
    private readonly List<short> _samples = [];
    private readonly int _width = screenplay.GetProperty("size")[0].GetInt32();
    private readonly int _height = screenplay.GetProperty("size")[1].GetInt32();

    /// <summary>The size at which the frames of a video are rendered.</summary>
    /// <remarks>It is twice the size of the video, because scaling them down smooths the edges.</remarks>
    public string RenderingSize => $"{2 * _width}x{2 * _height}";

    /// <summary>Renders all shots with their sound, and saves them as an AVI file.</summary>
    public void Save(string fileName)
    {
        SoundDecoder.Register();
        AudioOutput.HasDevice = true;
        var music = Objects.New("Music").Add<AudioSource>();
        music.Object.KeepAcrossScenes();
        music.Clip = Resources.Load<AudioClip>(screenplay.GetProperty("music").GetString()!);
        music.Play();

        var frames = new List<byte[]>();
        float seconds = screenplay.GetProperty("shots").EnumerateArray().Sum(shot => shot.GetProperty("seconds").GetSingle());
        int quality = screenplay.GetProperty("quality").GetInt32();
        foreach (var shot in screenplay.GetProperty("shots").EnumerateArray())
            RenderShot(shot, (frame, _) =>
            {
                float time = frames.Count / (float)FramesPerSecond;
                float secondsToEdge = Math.Min(time, seconds - time - 0.1f);
                float backgroundOpacity = 1 - Math.Clamp(secondsToEdge / 0.5f, 0, 1);
                frames.Add(Encode(frame, _width, _height, quality, backgroundOpacity));
                AudioOutput.Pull(_audioFrame);
                foreach (float sample in _audioFrame) _samples.Add((short)(Math.Clamp(sample, -1, 1) * short.MaxValue));
            });
        FadeOut(CollectionsMarshal.AsSpan(_samples), seconds: 1.2f);
        var soundtrack = new VideoWriter.Track("", [.. _samples], 2, AudioClock.SampleRate);
        using var writer = new VideoWriter(fileName, _width, _height, FramesPerSecond, soundtrack);
        foreach (var frame in frames) writer.Add(frame);
        Console.Out.WriteLine($"{frames.Count} frames, {frames.Sum(frame => frame.Length) / frames.Count / 1024} KB each");
    }

    /// <summary>Draws an image with a row of frames for each shot.</summary>
    public Texture DrawStoryboard(CommandLine options)
    {
        const int columns = 5, width = 400, height = 225;
        int selectedShot = (int)options.Number("--shot", -1);
        var shots = screenplay.GetProperty("shots")
            .EnumerateArray()
            .Where((_, i) => selectedShot < 0 || i == selectedShot)
            .ToArray();
        var sheet = new Texture(columns * width, shots.Length * height);
        for (int row = 0; row < shots.Length; row++)
        {
            int column = 0;
            RenderShot(shots[row], (frame, progress) =>
            {
                if (progress < (column + 0.5f) / columns) return;
                var thumbnail = Decode(Encode(frame, width, height, 90));
                for (int y = 0; y < height; y++)
                {
                    int start = (sheet.Height - (row + 1) * height + y) * sheet.Width + column * width;
                    thumbnail.Pixels.Slice(y * width, width).CopyTo(sheet.Pixels[start..]);
                }
                column++;
            });
        }
        return sheet;
    }

    private void RenderShot(JsonElement shot, Action<Texture, float> onFrame)
    {
        var location = shot.GetProperty("place").GetString()!;
        var load = Scene.LoadAsync(location + "Scenery");
        while (!load.IsDone) FrameLoop.Step(0);
        string[] without = shot.TryGetProperty("without", out var names)
            ? [.. names.EnumerateArray().Select(static name => name.GetString()!)]
            : [];
        LoadProps(location, without);
        var light = SceneLighting.Current ?? Objects.New("Light").Add<SceneLighting>();
        // The camera is close to the ground, where distant objects are in view.
        light.HazeRange = new(24, 85);
        if (Color.TryParse(screenplay.GetProperty("sky").GetString()!, out var sky)) light.Haze = sky;
        var camera = Camera.Main ?? SceneBuilder.AddCamera();
        Vector3[] cameraPath = [.. shot.GetProperty("from").EnumerateArray().Select(ParsePosition)];
        Vector3[] lookAtPath = [.. shot.GetProperty("at").EnumerateArray().Select(ParsePosition)];
        var ground = location == "Beach" ? "Sand" : "Stone";
        var cast = shot.GetProperty("cast").EnumerateArray();
        Actor[] actors = [.. cast.Select(settings => new Actor(settings, ground))];

        if (shot.TryGetProperty("clouds", out var clouds))
            foreach (var cloud in clouds.EnumerateArray())
            {
                var cloudModel = Objects.Copy(Resources.Load<SceneObject>("Models/FlightShow/CloudLarge")!).Transform;
                cloudModel.Position = ParsePosition(cloud);
                cloudModel.LocalScale = Vector3.One * cloud[3].GetSingle();
                cloudModel.LookAt(cameraPath[0] with { Y = cloudModel.Position.Y });
            }

        int frames = (int)MathF.Round(shot.GetProperty("seconds").GetSingle() * FramesPerSecond);
        var image = new Texture();
        for (int i = 0; i < frames; i++)
        {
            float progress = i / (float)frames, easedProgress = progress * progress * (3 - 2 * progress);
            foreach (var actor in actors) actor.Play(i / (float)FramesPerSecond);
            camera.Transform.Position = Interpolate(cameraPath, easedProgress);
            camera.Transform.LookAt(Interpolate(lookAtPath, easedProgress));
            FrameLoop.Step(1f / FramesPerSecond);
            Painter.Current.Read(null, image);
            onFrame(image, progress);
        }
    }

    /// <summary>
    /// Loads all props of a location, except for those in <paramref name="without"/>. In the game, props are loaded
    /// when the player character is near, but a video has no player character. Throws if a prop is missing, because the
    /// location would look deserted.
    /// </summary>
    private static void LoadProps(string location, string[] without)
    {
        var template = Resources.Load<SceneObject>($"Scenery/{location}/Things")
            ?? throw new FileNotFoundException($"The content has no \"Scenery/{location}/Things\".");
        var props = Objects.Copy(template).AllInChildren<ObjectProxy>();
        if (Array.Find(without, name => !props.Any(prop => HasName(prop, name))) is { } unknown)
            throw new ArgumentException($"{location} has no prop \"{unknown}\", so \"without\" can't leave it out.");
        var shownProps = props.Where(prop => !without.Any(name => HasName(prop, name))).ToArray();
        foreach (var prop in shownProps)
        {
            prop.IsProbeExempt = true;
            prop.LoadAssets();
            prop.Activate();
        }
        while (!Array.TrueForAll(shownProps, static prop => prop.IsActive))
        {
            if (Array.Find(shownProps, static prop => prop.HasFailed) is { } failed)
                throw new FileNotFoundException($"The props of {location} could not be loaded: \"{failed.Name}\" failed.");
            FrameLoop.Step(0);
        }

        static bool HasName(ObjectProxy prop, string name) =>
            prop.Name == name || prop.Name.TrimEnd('0', '1', '2', '3', '4', '5', '6', '7', '8', '9') == name;
    }

    internal static Vector3 ParsePosition(JsonElement numbers)
    {
        float[] values = [.. numbers.EnumerateArray().Select(static number => number.GetSingle())];
        return values.Length == 2 ? new(values[0], 0, values[1]) : new(values[0], values[1], values[2]);
    }

    private static Vector3 Interpolate(Vector3[] points, float progress)
    {
        float index = progress * (points.Length - 1);
        int i = Math.Min((int)index, points.Length - 2);
        return points.Length == 1 ? points[0] : Vector3.Lerp(points[i], points[i + 1], index - i);
    }

    private static void FadeOut(Span<short> samples, float seconds)
    {
        int length = Math.Min(samples.Length, (int)(seconds * AudioClock.SampleRate) * 2);
        for (int i = 0; i < length; i++) samples[^(i + 1)] = (short)(samples[^(i + 1)] * (i / (float)length));
    }

    /// <param name="backgroundOpacity">
    /// Fades the frame to the background colour of the views that are shown before and after the video. From 0 to 1.
    /// </param>
    private static unsafe byte[] Encode(Texture image, int width, int height, int quality, float backgroundOpacity = 0)
    {
        var flipped = new Color32[image.Pixels.Length];
        for (int y = 0; y < image.Height; y++)
        {
            var row = image.Pixels.Slice(y * image.Width, image.Width);
            row.CopyTo(flipped.AsSpan((image.Height - 1 - y) * image.Width));
        }
        fixed (Color32* pixels = flipped)
        {
            var sourceInfo = new SKImageInfo(image.Width, image.Height, SKColorType.Rgba8888, SKAlphaType.Opaque);
            using var source = SKImage.FromPixels(sourceInfo, (nint)pixels);
            var resizedInfo = new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Opaque);
            using var surface = SKSurface.Create(resizedInfo);
            var sampling = new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear);
            surface.Canvas.DrawImage(source, SKRect.Create(width, height), sampling);
            var background = new SKColor(0xEF, 0xE2, 0xCB, (byte)(backgroundOpacity * 255));
            surface.Canvas.DrawColor(background, SKBlendMode.SrcOver);
            using var resized = surface.Snapshot();
            return resized.Encode(SKEncodedImageFormat.Jpeg, quality).ToArray();
        }
    }

    private static Texture Decode(byte[] jpeg)
    {
        var size = SKBitmap.DecodeBounds(jpeg);
        var info = new SKImageInfo(size.Width, size.Height, SKColorType.Rgba8888, SKAlphaType.Opaque);
        using var bitmap = SKBitmap.Decode(jpeg, info);
        var texture = new Texture(bitmap.Width, bitmap.Height);
        var rows = MemoryMarshal.Cast<byte, Color32>(bitmap.GetPixelSpan());
        for (int y = 0; y < texture.Height; y++)
        {
            var row = rows.Slice((texture.Height - 1 - y) * texture.Width, texture.Width);
            row.CopyTo(texture.Pixels[(y * texture.Width)..]);
        }
        return texture;
    }
}

/// <summary>A character that runs along a path with audible steps, or a ball that bounces along it.</summary>
internal sealed class Actor
{
    private const float TurnSpeed = 4;                           // radians per second
    private const float StepLength = 0.34f;                       // metres from one hoofprint to the next

    private readonly string _name, _ground;
    private readonly AudioSource _audio;

    private readonly SceneObject _model;
    private readonly Animator? _animator;
    private readonly Vector3[] _path;
    private readonly float[] _danceTimes = [];
    private readonly float _speed, _startTime, _bounceHeight, _bounceSeconds, _radius;
    private Vector3 _position;
    private float _currentSpeed, _heading, _distanceSinceStep, _bounceProgress;
    private int _nextCorner = 1;

    /// <param name="ground">A part of the names of the hoof sounds: "Sand" or "Stone".</param>
    public Actor(JsonElement settings, string ground)
    {
        (_name, _ground) = (settings.GetProperty("who").GetString()!, ground);
        var template = Resources.Load<SceneObject>("Models/" + _name)
            ?? throw new FileNotFoundException(settings.GetRawText());
        _model = Objects.Copy(template);
        _audio = _model.Add<AudioSource>();
        _path = [.. settings.GetProperty("way").EnumerateArray().Select(ScreenplayRenderer.ParsePosition)];
        _speed = Number("speed", 2.1f);
        _startTime = Number("begin", 0);
        _bounceHeight = Number("hop", 0);
        _bounceSeconds = Number("beat", 0.625f);
        _heading = Number("turn", _path.Length > 1 ? HeadingTo(_path[1], _path[0]) * Maths.ToDegrees : 180) * Maths.ToRadians;
        if (_startTime == 0 && _path.Length > 1) _currentSpeed = _speed;
        _radius = SceneBuilder.BoundsOf(_model).Size.Y / 2;
        _position = _path[0] with { Y = 0 };
        if (settings.TryGetProperty("dances", out var danceTimes))
            _danceTimes = [.. danceTimes.EnumerateArray().Select(static time => time.GetSingle())];
        if (_bounceHeight == 0)
        {
            _animator = _model.Add<Animator>();
            _animator.Controller = Resources.Load<Controller>("Animation/Trotling");
        }
        UpdateTransform();

        float Number(string name, float fallback) =>
            settings.TryGetProperty(name, out var value) ? value.GetSingle() : fallback;
    }

    public void Play(float time)
    {
        const float frame = 1f / ScreenplayRenderer.FramesPerSecond;
        foreach (float danceTime in _danceTimes)
        {
            if (danceTime < time || danceTime >= time + frame) continue;
            _animator?.SetTrigger("HappyDanceTrigger");
            PlaySound($"Laugh{char.ToUpperInvariant(_name[0])}{_name[1..]}", 0.7f);
        }
        bool isMoving = time >= _startTime && _nextCorner < _path.Length;
        if (isMoving && Vector3.Distance(_position, _path[_nextCorner] with { Y = 0 }) < 0.35f)
        {
            _nextCorner++;
            isMoving = _nextCorner < _path.Length;
        }
        float turn = isMoving ? HeadingTo(_path[_nextCorner], _position) - _heading : 0;
        float remainingTurn = MathF.IEEERemainder(turn, MathF.Tau);
        _heading += Math.Clamp(remainingTurn, -TurnSpeed * frame, TurnSpeed * frame);
        _currentSpeed += Math.Clamp((isMoving ? _speed : 0) - _currentSpeed, -5 * frame, 4 * frame);
        _position += new Vector3(MathF.Sin(_heading), 0, MathF.Cos(_heading)) * _currentSpeed * frame;
        PlaySteps();
        _animator?.SetFloat("RunSpeed", AnimatorSpeedOf(_currentSpeed));
        UpdateTransform();
        if (_bounceHeight == 0) return;
        float bounce = MathF.Abs(MathF.Sin(time * MathF.PI / _bounceSeconds));
        float momentum = _path.Length == 1 ? 1 : Math.Min(1, _currentSpeed / _speed + 0.15f);
        float height = _radius + _bounceHeight * bounce * momentum;
        var axis = new Vector3(MathF.Cos(_heading), 0, -MathF.Sin(_heading));
        _model.Transform.Rotation = Quaternion.CreateFromAxisAngle(axis, time * 5);
        // The origin of a model is at its bottom, but a ball rotates about its centre.
        _model.Transform.Position += new Vector3(0, height, 0) - _model.Transform.Up * _radius;
    }

    /// <summary>Converts metres per second to the parameter "RunSpeed" of the animator.</summary>
    private static float AnimatorSpeedOf(float speed)
    {
        if (speed < 0.8f) return speed / 0.8f * 0.35f;
        if (speed < 1.4f) return 0.35f + (speed - 0.8f) / 0.6f * 0.25f;
        return 0.6f + (speed - 1.4f) / 0.7f * 0.25f;
    }

    /// <summary>Called once per frame.</summary>
    /// <remarks>Plays a sound if a character takes a step or a ball bounces in this frame.</remarks>
    private void PlaySteps()
    {
        if (_bounceHeight > 0)
        {
            float bounces = MathF.Floor(_bounceProgress += 1f / ScreenplayRenderer.FramesPerSecond / _bounceSeconds);
            if (bounces == 0) return;
            _bounceProgress -= bounces;
            PlaySound("PutDown", 0.5f);
        }
        else if ((_distanceSinceStep += _currentSpeed / ScreenplayRenderer.FramesPerSecond) > StepLength)
        {
            _distanceSinceStep -= StepLength;
            PlaySound($"Hoof{_ground}{Dice.Range(1, 5)}", 1);
        }
    }

    private void PlaySound(string clipName, float volume) =>
        _audio.PlayOneShot(Resources.Load<AudioClip>("Audio/SFX/" + clipName), volume);

    private void UpdateTransform() =>
        _model.Transform.Place(_position, Quaternion.CreateFromAxisAngle(Vector3.UnitY, _heading));

    private static float HeadingTo(Vector3 to, Vector3 from) => MathF.Atan2(to.X - from.X, to.Z - from.Z);
}
