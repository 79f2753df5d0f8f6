using System.Runtime.InteropServices;
using System.Text.Json;
using Desktop;
using Kestry.Proxies;
using SkiaSharp;

namespace Gallery;

/// <summary>
/// Shoots a film after a screenplay: shots with a place, a camera and friends who run about in it (art/film/intro.json is one).
/// </summary>
internal sealed class Reel(JsonElement play)
{
    public const int FramesPerSecond = 20;
    private const int SamplesPerFrame = AudioClock.SampleRate / FramesPerSecond;

    private readonly float[] heard = new float[2 * SamplesPerFrame];
    private readonly List<short> sound = [];

    /// <summary>Saves the whole film, sound and all.</summary>
    public void Save(string fileName)
    {
        SoundDecoder.Register();
        AudioOutput.HasDevice = true;
        var music = Objects.New("Music").Add<AudioSource>();
        music.Object.KeepAcrossScenes();
        music.Clip = Resources.Load<AudioClip>(play.GetProperty("music").GetString()!);
        music.Play();

        var pictures = new List<byte[]>();
        float length = play.GetProperty("shots").EnumerateArray().Sum(shot => shot.GetProperty("seconds").GetSingle());
        int width = play.GetProperty("size")[0].GetInt32(), height = play.GetProperty("size")[1].GetInt32(), quality = play.GetProperty("quality").GetInt32();
        foreach (var shot in play.GetProperty("shots").EnumerateArray())
            Shoot(shot, (picture, _) =>
            {
                float time = pictures.Count / (float)FramesPerSecond;
                pictures.Add(Encode(picture, width, height, quality, paper: 1 - Math.Clamp(Math.Min(time, length - time - 0.1f) / 0.5f, 0, 1)));
                AudioOutput.Pull(heard);
                foreach (float sample in heard) sound.Add((short)(Math.Clamp(sample, -1, 1) * short.MaxValue));
            });
        FadeOut(CollectionsMarshal.AsSpan(sound), seconds: 1.2f);
        using var film = new VideoWriter(fileName, width, height, FramesPerSecond, new VideoWriter.Track("", [.. sound], 2, AudioClock.SampleRate));
        foreach (var picture in pictures) film.Add(picture);
        Console.Out.WriteLine($"{pictures.Count} frames, {pictures.Sum(picture => picture.Length) / pictures.Count / 1024} KB each");
    }

    /// <summary>A sheet with a row for each shot.</summary>
    public Texture Draft(CommandLineOptions wishes)
    {
        const int columns = 5, width = 400, height = 225;
        int only = (int)wishes.Number("shot", -1);
        var shots = play.GetProperty("shots").EnumerateArray().Where((_, i) => only < 0 || i == only).ToArray();
        var sheet = new Texture(columns * width, shots.Length * height);
        for (int row = 0; row < shots.Length; row++)
        {
            int column = 0;
            Shoot(shots[row], (picture, progress) =>
            {
                if (progress < (column + 0.5f) / columns) return;
                var small = Decode(Encode(picture, width, height, 90));
                for (int y = 0; y < height; y++) small.Pixels.Slice(y * width, width).CopyTo(sheet.Pixels[((sheet.Height - (row + 1) * height + y) * sheet.Width + column * width)..]);
                column++;
            });
        }
        return sheet;
    }

    private void Shoot(JsonElement shot, Action<Texture, float> take)
    {
        var place = shot.GetProperty("place").GetString()!;
        var load = Scene.LoadAsync(place + "Scenery");
        while (!load.IsDone) FrameLoop.Step(0);
        SetOut(place, shot.TryGetProperty("without", out var names) ? [.. names.EnumerateArray().Select(static name => name.GetString()!)] : []);
        var light = SceneLighting.Current ?? Objects.New("Light").Add<SceneLighting>();
        light.HazeRange = new(24, 85);                       // so near the ground one sees far
        if (Color.TryParse(play.GetProperty("sky").GetString()!, out var sky)) light.Haze = sky;
        var camera = Camera.Main ?? Exhibit.AddCamera();
        Vector3[] from = [.. shot.GetProperty("from").EnumerateArray().Select(Place)], at = [.. shot.GetProperty("at").EnumerateArray().Select(Place)];
        Actor[] cast = [.. shot.GetProperty("cast").EnumerateArray().Select(role => new Actor(role, place == "Beach" ? "Sand" : "Stone"))];

        if (shot.TryGetProperty("clouds", out var clouds))
            foreach (var cloud in clouds.EnumerateArray())
            {
                var made = Objects.Copy(Resources.Load<SceneObject>("Models/FlightShow/CloudLarge")!).Transform;
                made.Position = Place(cloud);
                made.LocalScale = Vector3.One * cloud[3].GetSingle();
                made.LookAt(from[0] with { Y = made.Position.Y });
            }

        int frames = (int)MathF.Round(shot.GetProperty("seconds").GetSingle() * FramesPerSecond);
        var picture = new Texture();
        for (int i = 0; i < frames; i++)
        {
            float progress = i / (float)frames, smooth = progress * progress * (3 - 2 * progress);
            foreach (var actor in cast) actor.Play(i / (float)FramesPerSecond);
            camera.Transform.Position = Along(from, smooth);
            camera.Transform.LookAt(Along(at, smooth));
            FrameLoop.Step(1f / FramesPerSecond);
            Painter.Current.Read(null, picture);
            take(picture, progress);
        }
    }

    /// <summary>All that answers to a child stands in a place by itself, and comes when somebody is near; nobody is. A place without it looks deserted, so none is shot.</summary>
    private static void SetOut(string place, string[] without)
    {
        var things = Objects.Copy(Resources.Load<SceneObject>($"Scenery/{place}/Things") ?? throw new FileNotFoundException($"nothing stands in {place}")).AllInChildren<ObjectProxy>();
        if (Array.Find(without, name => !things.Any(thing => IsCalled(thing, name))) is { } unknown) throw new ArgumentException($"{place} has no {unknown} that could be left out");
        var wanted = things.Where(thing => !without.Any(name => IsCalled(thing, name))).ToArray();
        foreach (var thing in wanted)
        {
            thing.IsProbeExempt = true;
            thing.LoadAssets();
            thing.Activate();
        }
        while (!Array.TrueForAll(wanted, static thing => thing.IsActive))
        {
            if (Array.Find(wanted, static thing => thing.HasFailed) is { } missing) throw new FileNotFoundException($"{place} would be shot without its {missing.Name}");
            FrameLoop.Step(0);
        }

        static bool IsCalled(ObjectProxy thing, string name) => thing.Name == name || thing.Name.TrimEnd('0', '1', '2', '3', '4', '5', '6', '7', '8', '9') == name;
    }

    internal static Vector3 Place(JsonElement numbers) =>
        numbers.GetArrayLength() == 2 ? new(numbers[0].GetSingle(), 0, numbers[1].GetSingle()) : new(numbers[0].GetSingle(), numbers[1].GetSingle(), numbers[2].GetSingle());

    private static Vector3 Along(Vector3[] way, float progress)
    {
        float place = progress * (way.Length - 1);
        int i = Math.Min((int)place, way.Length - 2);
        return way.Length == 1 ? way[0] : Vector3.Lerp(way[i], way[i + 1], place - i);
    }

    private static void FadeOut(Span<short> samples, float seconds)
    {
        int length = Math.Min(samples.Length, (int)(seconds * AudioClock.SampleRate) * 2);
        for (int i = 0; i < length; i++) samples[^(i + 1)] = (short)(samples[^(i + 1)] * (i / (float)length));
    }

    /// <param name="paper">How much of the picture the colour of the screens before and after it takes.</param>
    private static unsafe byte[] Encode(Texture picture, int width, int height, int quality, float paper = 0)
    {
        var upright = new Color32[picture.Pixels.Length];
        for (int y = 0; y < picture.Height; y++) picture.Pixels.Slice(y * picture.Width, picture.Width).CopyTo(upright.AsSpan((picture.Height - 1 - y) * picture.Width));
        fixed (Color32* pixels = upright)
        {
            using var whole = SKImage.FromPixels(new SKImageInfo(picture.Width, picture.Height, SKColorType.Rgba8888, SKAlphaType.Opaque), (nint)pixels);
            using var surface = SKSurface.Create(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Opaque));
            surface.Canvas.DrawImage(whole, SKRect.Create(width, height), new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
            surface.Canvas.DrawColor(new SKColor(0xEF, 0xE2, 0xCB, (byte)(paper * 255)), SKBlendMode.SrcOver);
            using var small = surface.Snapshot();
            return small.Encode(SKEncodedImageFormat.Jpeg, quality).ToArray();
        }
    }

    private static Texture Decode(byte[] jpeg)
    {
        using var bitmap = SKBitmap.Decode(jpeg, new SKImageInfo { ColorType = SKColorType.Rgba8888, AlphaType = SKAlphaType.Opaque, Width = SKBitmap.DecodeBounds(jpeg).Width, Height = SKBitmap.DecodeBounds(jpeg).Height });
        var made = new Texture(bitmap.Width, bitmap.Height);
        var rows = MemoryMarshal.Cast<byte, Color32>(bitmap.GetPixelSpan());
        for (int y = 0; y < made.Height; y++) rows.Slice((made.Height - 1 - y) * made.Width, made.Width).CopyTo(made.Pixels[(y * made.Width)..]);
        return made;
    }
}

/// <summary>Somebody who runs along a way, and is heard, or something that hops along it.</summary>
internal sealed class Actor
{
    private const float Turn = 4;                           // radians a second
    private const float Step = 0.34f;                       // metres from hoof to hoof

    private readonly string name, ground;
    private readonly AudioSource voice;

    private readonly SceneObject body;
    private readonly Animator? animator;
    private readonly Vector3[] way;
    private readonly float[] dances = [];
    private readonly float speed, begin, hop, beat, radius;
    private Vector3 place;
    private float pace, heading, stride, bounce;
    private int next = 1;

    /// <param name="ground">By the name that it has among the sounds of hooves.</param>
    public Actor(JsonElement role, string ground)
    {
        (name, this.ground) = (role.GetProperty("who").GetString()!, ground);
        body = Objects.Copy(Resources.Load<SceneObject>("Models/" + name) ?? throw new FileNotFoundException(role.GetRawText()));
        voice = body.Add<AudioSource>();
        way = [.. role.GetProperty("way").EnumerateArray().Select(Reel.Place)];
        speed = Number("speed", 2.1f);
        begin = Number("begin", 0);
        hop = Number("hop", 0);
        beat = Number("beat", 0.625f);
        heading = Number("turn", way.Length > 1 ? HeadingTo(way[1], way[0]) * Maths.ToDegrees : 180) * Maths.ToRadians;
        if (begin == 0 && way.Length > 1) pace = speed;
        radius = Exhibit.BoundsOf(body).Size.Y / 2;
        place = way[0] with { Y = 0 };
        if (role.TryGetProperty("dances", out var dances)) this.dances = [.. dances.EnumerateArray().Select(time => time.GetSingle())];
        if (hop == 0)
        {
            animator = body.Add<Animator>();
            animator.Controller = Resources.Load<Controller>("Animation/Trotling");
        }
        Pose();

        float Number(string name, float otherwise) => role.TryGetProperty(name, out var value) ? value.GetSingle() : otherwise;
    }

    public void Play(float time)
    {
        const float frame = 1f / Reel.FramesPerSecond;
        foreach (float at in dances)
        {
            if (at < time || at >= time + frame) continue;
            animator?.SetTrigger("HappyDanceTrigger");
            Sound($"Laugh{char.ToUpperInvariant(name[0])}{name[1..]}", 0.7f);
        }
        bool isOnTheWay = time >= begin && next < way.Length;
        if (isOnTheWay && Vector3.Distance(place, way[next] with { Y = 0 }) < 0.35f) isOnTheWay = ++next < way.Length;
        float turn = isOnTheWay ? MathF.IEEERemainder(HeadingTo(way[next], place) - heading, MathF.Tau) : 0;
        heading += Math.Clamp(turn, -Turn * frame, Turn * frame);
        pace += Math.Clamp((isOnTheWay ? speed : 0) - pace, -5 * frame, 4 * frame);
        place += new Vector3(MathF.Sin(heading), 0, MathF.Cos(heading)) * pace * frame;
        HearSteps();
        animator?.SetFloat("RunSpeed", pace < 0.8f ? pace / 0.8f * 0.35f : pace < 1.4f ? 0.35f + (pace - 0.8f) / 0.6f * 0.25f : 0.6f + (pace - 1.4f) / 0.7f * 0.25f);
        Pose();
        if (hop == 0) return;
        float height = radius + hop * MathF.Abs(MathF.Sin(time * MathF.PI / beat)) * (way.Length == 1 ? 1 : Math.Min(1, pace / speed + 0.15f));
        body.Transform.Rotation = Quaternion.CreateFromAxisAngle(new Vector3(MathF.Cos(heading), 0, -MathF.Sin(heading)), time * 5);
        body.Transform.Position += new Vector3(0, height, 0) - body.Transform.Up * radius;       // a model stands on its origin, but a ball turns about its middle
    }

    /// <summary>Hooves that come down, and balls.</summary>
    private void HearSteps()
    {
        if (hop > 0)
        {
            float turn = MathF.Floor(bounce += 1f / Reel.FramesPerSecond / beat);
            if (turn == 0) return;
            bounce -= turn;
            Sound("PutDown", 0.5f);
        }
        else if ((stride += pace / Reel.FramesPerSecond) > Step)
        {
            stride -= Step;
            Sound($"Hoof{ground}{Dice.Range(1, 5)}", 1);
        }
    }

    private void Sound(string sound, float volume) => voice.PlayOneShot(Resources.Load<AudioClip>("Audio/SFX/" + sound), volume);

    private void Pose() => body.Transform.Place(place, Quaternion.CreateFromAxisAngle(Vector3.UnitY, heading));

    private static float HeadingTo(Vector3 to, Vector3 from) => MathF.Atan2(to.X - from.X, to.Z - from.Z);
}
